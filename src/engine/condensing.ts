import type { StoredEvent } from "./data/follow.ts";
import type { Events } from "./events.ts";

export interface ReadEvent {
  kind: string;
  event: unknown;
}

const CHANGED: keyof Events = "conversationChanged";
const APPS: keyof Events = "appsChanged";
const SENT: keyof Events = "messagesSent";
/** Events that only say that something has changed. Messages may be told before them. */
const PASSABLE: readonly string[] = [CHANGED, APPS, "messagesRead"] satisfies (keyof Events)[];

/**
 * Reduces a flood of events. The record of a conversation is made when a change of it is handled, so only the last
 * change is kept. Messages in a row become one event, except those of this session, which have a push of their own.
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

/** Invalid JSON becomes `undefined`: then only the handler of this event fails. */
function read(event: string): unknown {
  try {
    return JSON.parse(event);
  } catch {
    return undefined;
  }
}

const isSent = (event: unknown): event is Events["messagesSent"] =>
  Array.isArray((event as Partial<Events["messagesSent"]> | undefined)?.ids);
