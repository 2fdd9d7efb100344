/*
 * Turns a message back into pieces for the text box, so that it can be sent again as part of a
 * draft. `piecesOfMessage` handles recalled messages, texts and records itself, since these give
 * no piece, several pieces or need an asynchronous brief. The other kinds go to `embedOf`, which
 * picks one function of `embeds.ts` or gives nothing.
 */
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { UserType } from "../../../common/codes/user.ts";
import type { Viewer } from "../conversation/userNames.ts";
import { getFileLocalPathFromMsg } from "../message/files.ts";
import * as is from "../message/kinds.ts";
import { linkBehind } from "../message/linkBehind.ts";
import { isGroupNotice, isRevoke } from "../message/state.ts";
import { buildBriefForForwardMsgs } from "../messageAccess/briefs.ts";
import { t } from "../translator.ts";
import type { Piece } from "./content.ts";
import * as as from "./embeds.ts";
import { piecesOfText } from "./richText.ts";

/** Content for the text box that equals a message. Nothing when the message cannot be passed on that way. */
export async function piecesOfMessage(message: Partial<PageMessage>, viewer: Viewer): Promise<Piece[]> {
  const { richMessage = [], senderType = UserType.kNormal, forwardMessage } = message;
  // Has to come first, because a recalled message can still have the kind and fields of one that
  // could be passed on.
  if (isRevoke(message)) return [];
  if (is.isTextMsg(message)) {
    // Only texts from senders of type `kApp` and above are read as markup; those of others stay
    // literal.
    const said = piecesOfText(richMessage, { isTagged: senderType >= UserType.kApp });
    // The empty `a` leaves just the word and its line break, and the notice follows as pieces of
    // its own.
    return isGroupNotice(message) ? [{ insert: t("群公告\n{a}", { a: "" }) }, ...said] : said;
  }
  if (is.isForwardMsg(message) && forwardMessage) {
    // One brief is enough, as the embed shows only the first message. An empty record gives an
    // empty text.
    const [first] = await buildBriefForForwardMsgs(message, viewer, { most: 1 });
    return [as.forwardPiece({ ...message, forwardMessage }, first ? `${first.from}: ${first.content}` : "")];
  }
  const piece = embedOf(message);
  return piece ? [piece] : [];
}

function embedOf(message: Partial<PageMessage>): Piece | undefined {
  const { name = "", size, fileId, messageId } = message;
  const path = getFileLocalPathFromMsg(message);
  // A picture needs its file on this machine, because sending measures it there.
  if (is.isImageMsg(message)) return path ? as.picturePiece({ path, shown: path }) : undefined;
  if (is.isFileMsg(message)) {
    const isFolder = is.isFolderMsg(message);
    // A path or an id on the server is enough. With neither, there would be nothing to send.
    return path || fileId ? as.filePiece({ name, size, path, fileId, messageId, isFolder }) : undefined;
  }
  if (is.isCaboraFileMsg(message)) return as.driveFilePiece({ name, size, fileId, storeId: message.cabora?.storeId });
  if (is.isNotaroMsg(message)) return as.documentPiece(message);
  if (is.isLinkMsg(message)) return as.linkPiece(message);
  // Asked only after the kinds above, so a message that is one of them keeps its own form.
  const link = linkBehind(message);
  if (link) return as.linkPiece({ ...link, previewImageUrl: link.imageUrl });
  if (is.isLocationMsg(message)) return as.locationPiece(message);
  if (is.isVideoMsg(message)) return as.videoPiece(message);
  if (!is.isStickerMsg(message)) return undefined;
  const { emotionUrl, emotionDescription, emotionGroupId, width, height } = message;
  // A sticker without a group counts as a collected one, which is sent by its `fileId` alone.
  const groupId = emotionGroupId || "collection";
  return as.stickerPiece({ src: path, name: emotionDescription, fileId: emotionUrl, groupId, width, height });
}
