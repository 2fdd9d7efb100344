/*
 * Lets a member of a call present a document and the others fetch its pages. A file is first made
 * into this client's own document, which must exist before it can be presented to the room. Pages
 * are then fetched by their index and handed over in a push, not in the answer.
 */
import type { CallCommands } from "../../../bridge/commands/calls.ts";
import { FAILED, Refusal } from "../../answers.ts";
import type { Context, Handlers } from "../../context.ts";
import { documentShownTo, endPresentation } from "../presentation.ts";
import { presentDocument } from "../presenting.ts";
import { ownRoom } from "../records.ts";
import { fetchPage } from "./keeping.ts";
import { dropOwnDocument, makeDocument, ownDocument } from "./making.ts";

type DocumentCommand =
  "voip/docShareFromFile" | "voip/docShareDownloadPage" | "voip/startShareDoc" | "voip/stopShareDoc";

export const documents: Handlers<Pick<CallCommands, DocumentCommand>> = {
  "voip/docShareFromFile": ({ filePath }, context) => {
    makeDocument(context, ownRoom(context.organisation, context.me), filePath); // its progress is told by pushes
  },

  "voip/startShareDoc": ({ topic }, context) => {
    const document = ownDocument(context);
    if (!document) throw new Refusal(FAILED);
    presentDocument(context, { ...document, topic });
  },

  "voip/stopShareDoc": (_, context) => {
    // Dropped whether or not the room presents anything, so that a document whose pages are still
    // being made is cancelled too.
    dropOwnDocument(context);
    const { organisation, me } = context;
    organisation.commit((change) => {
      const room = ownRoom(change, me);
      if (room.document) endPresentation(change, room, me);
    });
  },

  "voip/docShareDownloadPage": async ({ startIndex, endIndex }, context) => {
    const { organisation, me, push } = context;
    const { presenter, document } = documentFor(context);
    const images: { pageIndex: number; path: string }[] = [];
    // `endIndex` is included, and the range is cut to the pages that exist: 0 to 9 of a document
    // with 3 pages fetches 0, 1 and 2. A range outside the document gives an empty list, which is
    // pushed as well.
    for (
      let pageIndex = Math.max(startIndex, 0);
      pageIndex <= endIndex && pageIndex < document.pageCount;
      pageIndex++
    ) {
      images.push({ pageIndex, path: await fetchPage(context, document.id, pageIndex) });
    }
    if (documentFor(context).document.id !== document.id) return; // another document is presented by now
    push({ eventName: "voip/docSharePageDownloadFinished", eventData: { images } });
    // Whoever enters the call later starts with the page that is shown at the moment.
    if (presenter === me) return;
    // Read again after the fetching, so that it is the page that is open now. For page 0 nothing
    // is pushed. The presenter has returned before this, since their document may not be shown in
    // the room yet.
    const { page } = documentShownTo(organisation, me).document;
    if (page > 0) push({ eventName: "voip/docShareJumpToPage", eventData: { pageIndex: page } });
  },
};

/** The document that is presented in the room, or else the one that this client is preparing. */
function documentFor(context: Context) {
  const { organisation, me } = context;
  const room = ownRoom(organisation, me);
  const own = ownDocument(context);
  // What the room presents comes first, so a client that is preparing its next document still gets
  // the pages of the current one.
  if (own && !room.document) return { presenter: me, document: own };
  return documentShownTo(organisation, me);
}
