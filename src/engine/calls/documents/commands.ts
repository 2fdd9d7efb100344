import type { CallCommands } from "../../../bridge/commands/calls.ts";
import { FAILED, Refusal } from "../../answers.ts";
import type { Handlers } from "../../context.ts";
import { endPresentation, type PresentedDocument, presentDocument } from "../presenting.ts";
import { ownRoom } from "../rooms.ts";

type DocumentCommand =
  "voip/docShareFromFile" | "voip/docShareDownloadPage" | "voip/startShareDoc" | "voip/stopShareDoc";

/** The one that this client has made ready for the others. */
let converted: PresentedDocument | undefined;

export const documents: Handlers<Pick<CallCommands, DocumentCommand>> = {
  "voip/docShareFromFile": () => {
    throw new Refusal(FAILED);
  },

  "voip/startShareDoc": ({ topic }, context) => {
    if (!converted) throw new Refusal(FAILED);
    presentDocument(context, { ...converted, topic });
  },

  "voip/stopShareDoc": (_, { organisation, me }) =>
    organisation.commit((change) => {
      const room = ownRoom(change, me);
      if (room.document) endPresentation(change, room, me);
    }),

  "voip/docShareDownloadPage": () => {
    throw new Refusal(FAILED);
  },
};
