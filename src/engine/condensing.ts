import type { StoredEvent } from "./data/follow.ts";
import type { Events } from "./events.ts";

export interface ReadEvent {
  kind: string;
  event: unknown;
}

const CHANGED: keyof Events = "conversationChanged";
const SENT: keyof Events = "messagesSent";

/**
 * The same in fewer events, for a flood of messages. The record of a conversation is made when its change is heard, so
 * the last change is enough; and messages that follow each other are told together.
 */
export function condensed(stored: readonly StoredEvent[]): ReadEvent[] {
  const lastPlaces = new Map(stored.map(({ kind, event }, place) => [kind + event, place]));
  const told: ReadEvent[] = [];
  for (const [place, { kind, event }] of stored.entries()) {
    if (kind === CHANGED && lastPlaces.get(kind + event) !== place) continue;
    const next = { kind, event: read(event) };
    if (!joins(told.at(-1), next)) told.push(next);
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

/** Whether the messages of one event now stand with those of the one before. */
function joins(before: ReadEvent | undefined, next: ReadEvent): boolean {
  if (before?.kind !== SENT || next.kind !== SENT) return false;
  const [known, added] = [before.event, next.event] as Partial<Events["messagesSent"]>[];
  if (!Array.isArray(known?.ids) || !Array.isArray(added?.ids) || known.session !== added.session) return false;
  known.ids.push(...added.ids);
  return true;
}
