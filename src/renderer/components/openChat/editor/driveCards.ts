import { documentCard, type PickedDocument } from "../../../../common/driveCard.ts";
import type { Piece } from "../../../lib/content/content.ts";
import { documentPiece, driveFilePiece } from "../../../lib/content/embeds.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { caboraIpc } from "../../../lib/drive/caboraIpc.ts";
import { getClipboardMessageFromCaboraApp } from "../../../lib/drive/clipboard.ts";
import { documentKind } from "../../../lib/drive/messages.ts";
import { useMessage } from "../../../store/modules/Message.ts";

export const pieceOfDocument = (document: PickedDocument): Piece =>
  documentPiece(documentCard(document, documentKind(document.docType)));

/**
 * Makes pieces of files and documents that were copied or dragged in the drive. Leaves out what the person may not use,
 * and everything in conversations with other companies.
 */
export async function piecesOfDriveCard(text: string): Promise<Piece[]> {
  if (isExternalConv(useMessage().currentConversation)) return [];
  const { documents = [], files = [] } = await getClipboardMessageFromCaboraApp(text);
  const known = await Promise.all(files.map(({ fileId }) => caboraIpc.fetchForwardInfo(fileId)));
  const pieces = known.flatMap(({ code, data }, at) =>
    code === 0 ? driveFilePiece({ ...data, fileId: files[at]!.fileId }) : [],
  );
  return [...documents.map(pieceOfDocument), ...pieces];
}
