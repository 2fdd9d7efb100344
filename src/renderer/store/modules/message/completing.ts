/*
 * Fills in what listed messages lack: files, card pictures and the person on a personal card.
 * completeMessages starts one independent run for each message, and completeFromDisk does a
 * smaller job that looks for cached files and the pictures of links. Both hand each finding to
 * updateShown as soon as it is there, so a message may be updated several times.
 */
import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import type { MessageSource } from "../../../../common/codes/message.ts";
import { UserQuerySource } from "../../../../common/codes/user.ts";
import { isExternalConv } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { crosssNetworkManager } from "../../../lib/crossNetwork.ts";
import {
  isCaboraFileMsg,
  isFileMsg,
  isLinkMsg,
  isPersonalCardMsg,
  isVideoMsg,
  isVoiceMsg,
} from "../../../lib/message/kinds.ts";
import { isRevoke } from "../../../lib/message/state.ts";
import { findCardPictures } from "../../../lib/messageAccess/cardPictures.ts";
import { fileIdOf, ipcGetCachedFile } from "../../../lib/messageAccess/files.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useUser } from "../User.ts";
import type { DownloadActions, Shown } from "./downloading.ts";
import type { UpdateActions } from "./updates.ts";

/** The server may need a moment before it knows somebody from another company. */
const ASKED_AGAIN_AFTER_MS = 2000;

const hasFile = (message: PageMessage) =>
  [isFileMsg, isVoiceMsg, isVideoMsg, isCaboraFileMsg].some((is) => is(message));

/** Adds to listed messages what only the engine knows, such as where their files are. */
export function completingActions({ updateShown }: UpdateActions, { checkAutoDownload }: DownloadActions) {
  async function complete(shown: Shown): Promise<void> {
    const { message } = shown;
    // The mark is looked up first, and init is awaited only if there is none yet, so that the
    // check for limits below does not run before it.
    if (crosssNetworkManager.markOf(message) === undefined) await crosssNetworkManager.init();
    if (isRevoke(message) || crosssNetworkManager.checkIsLimited({ message })) return;
    if (hasFile(message) && !message.fileStatus) checkAutoDownload(shown);
    // Not awaited: looking up a person may take more than two seconds, and the pictures below
    // should not wait for it.
    if (isPersonalCardMsg(message) && message.vid && !message.userInfo) setPersonalMsgUserInfo(shown, message.vid);
    if (isVideoMsg(message)) return; // its card fetches its picture when it comes into sight
    const pictures = await findCardPictures(message);
    if (Object.keys(pictures).length > 0) updateShown(shown, pictures);
  }

  async function setPersonalMsgUserInfo(shown: Shown, userId: UserId): Promise<void> {
    const { isExternal, imageUrl, conversationId } = shown.message;
    const user = useUser();
    const known = userPool.getCachedByUserId(userId);
    // The picture named in the message fills the gap while the person is still being looked up.
    if (!known && isExternal && imageUrl)
      updateShown(shown, { avatarLocalPath: await user.ipcGetAavarLocal(imageUrl) });
    // Each step runs only if the one before found nobody: the pool, a request at once, and a
    // second request after 2000 ms. If that fails too, the card stays without a person.
    const userInfo = known ?? (await askFor(userId)) ?? (await askFor(userId, ASKED_AGAIN_AFTER_MS));
    if (!userInfo) return;
    updateShown(shown, { userInfo });
    // The setting is fetched only in a conversation with another company, and there only for
    // somebody external or for the signed-in person.
    const showsLess = userInfo.isExternal || userId === user.currUserInfo.userId;
    if (showsLess && isExternalConv(conversation_cache.getConv(conversationId))) {
      updateShown(shown, { externalFieldSetting: await user.getExternalFieldSetting(userId) });
    }
  }

  /** Looks only for files that are on this machine: here nothing is downloaded without being asked for. */
  async function completeFromDisk(shown: Shown): Promise<void> {
    const { message } = shown;
    // Undefined means that the limit is not known yet, and such a message is skipped just like a
    // limited one.
    if (message.isNetworkLimited !== false) return;
    // This is false when the message has no file or its path is known already, so the check below
    // covers that case as well as a file that is not cached.
    const path =
      hasFile(message) && !message.fileLocalPath && (await ipcGetCachedFile(fileIdOf(message), isVideoMsg(message)));
    if (path) updateShown(shown, { fileLocalPath: path });
    const pictures = isLinkMsg(message) ? await findCardPictures(message) : {};
    if (Object.keys(pictures).length > 0) updateShown(shown, pictures);
  }

  return {
    completeFromDisk,
    completeMessages(messages: readonly PageMessage[], source?: MessageSource): void {
      // The runs are not awaited, so a slow message does not hold up the others, and the caller
      // gets control back before they end.
      for (const message of messages) complete({ message, source });
    },
  };
}

async function askFor(userId: UserId, afterMs = 0) {
  if (afterMs) await new Promise((resolve) => setTimeout(resolve, afterMs));
  const users = await userPool.getsByUserIdArr([userId], {
    isQueryUserInfo: true,
    source: UserQuerySource.kPERSONALCARD,
  });
  return users[userId];
}
