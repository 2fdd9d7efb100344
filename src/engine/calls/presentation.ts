import type { UserId } from "../../bridge/ids.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import type { Change } from "../data/organisation.ts";
import { type CallRoom, ownRoom, tellOthers } from "./records.ts";

/** What the others of a call may fetch the pages of. */
export interface PresentedDocument {
  id: string;
  topic: string;
  pageCount: number;
  /** The one that is open. */
  page: number;
}

/** Refused to whoever is in no call in which somebody shows a document. */
export function documentShownTo(organisation: Reader, me: UserId) {
  const room = ownRoom(organisation, me);
  if (!room.presenter || !room.document) throw new Refusal(FAILED);
  const document: PresentedDocument = JSON.parse(room.document);
  return { room, presenter: room.presenter, document };
}

/** Whatever this person shows. Does nothing when it is nothing. */
export function endPresentation(change: Change, room: CallRoom, person: UserId): void {
  if (room.presenter !== person) return;
  change.run`UPDATE call_rooms SET presenter = NULL, document = NULL WHERE id = ${room.id}`;
  const eventName = room.document ? "voip/docShareStopped" : "voip/shareDesktopEnd";
  tellOthers(change, room, person, { eventName, eventData: {} });
}
