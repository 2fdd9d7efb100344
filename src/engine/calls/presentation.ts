import type { UserId } from "../../bridge/ids.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { type CallRoom, ownRoom, tellOthers } from "./records.ts";

/** A document whose pages the others in the call can fetch. */
export interface PresentedDocument {
  id: string;
  topic: string;
  pageCount: number;
  /** Index of the page that is shown. */
  page: number;
}

/** The document that is shown in this person's call. Fails when there is none. */
export function documentShownTo(organisation: Reader, me: UserId) {
  const room = ownRoom(organisation, me);
  if (!room.presenter || !room.document) throw new Refusal(FAILED);
  const document: PresentedDocument = JSON.parse(room.document);
  return { room, presenter: room.presenter, document };
}

/** Ends this person's presentation, be it a screen or a document, if there is one. */
export function endPresentation(change: Change, room: CallRoom, person: UserId): void {
  if (room.presenter !== person) return;
  change.run`UPDATE call_rooms SET presenter = NULL, document = NULL WHERE id = ${room.id}`;
  const eventName = room.document ? "voip/docShareStopped" : "voip/shareDesktopEnd";
  tellOthers(change, room, person, { eventName, eventData: {} });
}
