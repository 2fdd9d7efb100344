import type { CallCommands, DocumentPoint, DocumentStroke } from "../../bridge/commands/calls.ts";
import type { UserId } from "../../bridge/ids.ts";
import { DocumentShowError } from "../../common/codes/call.ts";
import { FAILED, Refusal } from "../answers.ts";
import type { Context, Handlers } from "../context.ts";
import { list, number, record, text } from "../forms.ts";
import { carryOut } from "./devices.ts";
import { mediaOf } from "./media.ts";
import { documentShownTo, endPresentation, type PresentedDocument } from "./presentation.ts";
import { type CallRoom, ownRoom, roomWith, tellOthers } from "./records.ts";
import { offerDesktop } from "./remoteHelp.ts";

type PresentingCommand =
  | "voip/startShareDesktop"
  | "voip/endShareDesktop"
  | "voip/getDesktopSharer"
  | "voip/captureScreen"
  | "voip/getDocShareInfo"
  | "voip/docShareJumpToPage"
  | "voip/docShareDrawLine";

/** One person at a time shows the others a screen or a document. */
export const presenting: Handlers<Pick<CallCommands, PresentingCommand>> = {
  "voip/startShareDesktop": (_, { organisation, me }) =>
    organisation.commit((change) => {
      const room = ownRoom(change, me);
      if (isTaken(room, me)) throw new Refusal(FAILED);
      endPresentation(change, room, me);
      change.run`UPDATE call_rooms SET presenter = ${me} WHERE id = ${room.id}`;
      tellOthers(change, room, me, { eventName: "voip/shareDesktopStart", eventData: { userId: me } });
    }),

  "voip/endShareDesktop": (_, { organisation, me }) =>
    organisation.commit((change) => {
      const room = ownRoom(change, me);
      if (!room.document) endPresentation(change, room, me);
    }),

  "voip/getDesktopSharer": (_, { organisation, me }) => {
    const room = ownRoom(organisation, me);
    if (!isTaken(room, me) || room.document) throw new Refusal(FAILED);
    return { userId: room.presenter! };
  },

  "voip/captureScreen": async ({ drawMouse, end }, context) => {
    const { organisation, me } = context;
    const room = roomWith(organisation, me);
    if (!room && end) return;
    const current = mediaOf(context);
    if (end) {
      if (!current.isScreenOpen) return;
      current.isScreenOpen = false;
      return carryOut(context, { do: "screen", isOpen: false, drawMouse });
    }
    if (current.holder !== "voip") return offerDesktop(context);
    if (room?.presenter !== me || room.document) throw new Refusal(FAILED);
    await carryOut(context, { do: "screen", isOpen: true, drawMouse });
    current.isScreenOpen = true;
  },

  "voip/getDocShareInfo": (_, { organisation, me }) => {
    const { presenter, document } = documentShownTo(organisation, me);
    if (presenter === me) throw new Refusal(FAILED);
    return { topic: document.topic, shareUserId: presenter, pageCount: document.pageCount };
  },

  "voip/docShareJumpToPage": ({ pageIndex }, { organisation, me }) =>
    organisation.commit((change) => {
      const { room, presenter, document } = documentShownTo(change, me);
      if (presenter !== me || !isPage(pageIndex, document)) throw new Refusal(FAILED);
      change.run`
        UPDATE call_rooms SET document = ${JSON.stringify({ ...document, page: pageIndex })} WHERE id = ${room.id}`;
      tellOthers(change, room, me, { eventName: "voip/docShareJumpToPage", eventData: { pageIndex } });
    }),

  "voip/docShareDrawLine": (given, { organisation, me }) =>
    organisation.commit((change) => {
      const { room } = documentShownTo(change, me);
      const stroke = strokeIn(given);
      tellOthers(change, room, me, { eventName: "voip/docShareDrawLine", eventData: { userId: me, ...stroke } });
    }),
};

const point = record<DocumentPoint>({ x: number, y: number });
const readStroke = record<DocumentStroke>({
  color: text(32),
  lines: list(record<DocumentStroke["lines"][number]>({ start: point, end: point })),
  complete: (given) => (given === true ? given : undefined),
});
const MOST_LINES = 1000;

/** Checks the form of a stroke before all others get it. */
function strokeIn(given: DocumentStroke): DocumentStroke {
  try {
    if (given.lines.length <= MOST_LINES) return readStroke(given);
  } catch {
    // It has not the form of a stroke.
  }
  throw new Refusal(FAILED);
}

const isTaken = ({ presenter }: CallRoom, me: UserId) => presenter !== null && presenter !== me;
const isPage = (index: number, { pageCount }: PresentedDocument) =>
  Number.isInteger(index) && index >= 0 && index < pageCount;

/**
 * Shows a document in place of whatever this person has presented before. Fails with a push when somebody else is
 * presenting.
 */
export function presentDocument(context: Context, document: PresentedDocument): void {
  const { organisation, me } = context;
  organisation.commit((change) => {
    const room = ownRoom(change, me);
    if (isTaken(room, me)) return tellDocumentError(context, DocumentShowError.somebodyPresents);
    endPresentation(change, room, me);
    change.run`
      UPDATE call_rooms SET presenter = ${me}, document = ${JSON.stringify(document)} WHERE id = ${room.id}`;
    const { topic, pageCount } = document;
    tellOthers(change, room, me, {
      eventName: "voip/docShareStarted",
      eventData: { topic, shareUserId: me, pageCount },
    });
  });
}

/** Pages have a text for each code. A message takes its place. */
export function tellDocumentError({ push }: Pick<Context, "push">, code: number, message = ""): void {
  push({ eventName: "voip/docShareError", eventData: { code, data: { message } } });
}
