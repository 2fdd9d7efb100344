import type { StoredEvent } from "./data/follow.ts";
import type { Events } from "./events.ts";

export interface ReadEvent {
  kind: string;
  event: unknown;
}

const CHANGED: keyof Events = "conversationChanged";
const APPS: keyof Events = "appsChanged";
const SENT: keyof Events = "messagesSent";
/** These tell how things are by now: a message may come before them as well. */
const PASSABLE: readonly string[] = [CHANGED, APPS, "messagesRead"] satisfies (keyof Events)[];

/**
 * The same in fewer events, for a flood of messages. The record of a conversation is made when its change is heard, so
 * the last change is enough, as it is for the workbench; and messages that follow each other are told together, but for those of this session:
 * they have a push of their own.
 */
export function condensed(stored: readonly StoredEvent[], session: string | undefined): ReadEvent[] {
  const lastPlaces = new Map(stored.map(({ kind, event }, place) => [kind + event, place]));
  const told: ReadEvent[] = [];
  let sent: Events["messagesSent"] | undefined;
  for (const [place, { kind, event }] of stored.entries()) {
    if ((kind === CHANGED || kind === APPS) && lastPlaces.get(kind + event) !== place) continue;
    const next = read(event);
    if (kind === SENT && isSent(next)) {
      if (sent && (sent.session === session) === (next.session === session)) {
        sent.ids.push(...next.ids);
        continue;
      }
      sent = next;
    } else if (!PASSABLE.includes(kind)) {
      sent = undefined;
    }
    told.push({ kind, event: next });
  }
  return told;
}

/** Any program may have written it. Whoever hears an event without content fails alone. */
function read(event: string): unknown {
  try {
    return JSON.parse(event);
  } catch {
    return undefined;
  }
}

const isSent = (event: unknown): event is Events["messagesSent"] =>
  Array.isArray((event as Partial<Events["messagesSent"]> | undefined)?.ids);
