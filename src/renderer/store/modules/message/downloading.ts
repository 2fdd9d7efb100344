import { request } from "../../../../bridge/ipcBridge.ts";
import type { NativeResult } from "../../../../bridge/native.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { FileStatus, MessageSource } from "../../../../common/codes/message.ts";
import { isCaboraFileHasPermission } from "../../../lib/drive/messages.ts";
import { fileInLocal, relativeToAbsolute } from "../../../lib/filePathUtil.ts";
import { isFileExist } from "../../../lib/files.ts";
import { error } from "../../../lib/log.ts";
import { isVideoMsg, isVoiceMsg } from "../../../lib/message/kinds.ts";
import { autoDownloadLimit, fileIdOf, ipcGetCachedFile } from "../../../lib/messageAccess/files.ts";
import { isHeldBack } from "../../../lib/messageAccess/heldBackFiles.ts";
import { findPicture } from "../../../lib/messageAccess/pictures.ts";
import type { TransferActions } from "./transfers.ts";
import type { UpdateActions } from "./updates.ts";

export type DownloadActions = ReturnType<typeof downloadActions>;

/** `isForwardChatPermission`: whoever gets the message can answer the application in it. */
export type PassOn = (asked: { message: PageMessage; isForwardChatPermission?: boolean }) => unknown;

/** A message, and the list that shows it. */
export interface Shown {
  message: PageMessage;
  source?: MessageSource;
  /** The pictures to which its window can go on, when these are not the conversation's. */
  pictures?: () => PageMessage[];
  /** Given where the picture's window has a way of its own to forward messages. */
  forward?: PassOn;
}

/** Downloads files and pictures of messages. */
export function downloadActions(
  { updateShown }: UpdateActions,
  { beginDownload, endDownload, cancelDownload }: TransferActions,
) {
  /** Finds the picture that a card shows. Called when the card comes into sight, and again when the file has gone. */
  async function imageCheckAndDownload({ isUnreadable, ...shown }: Shown & { isUnreadable?: boolean }) {
    const kvs = await findPicture(shown.message, isUnreadable);
    updateShown(shown, kvs);
    return kvs.imageLocalPath ?? "";
  }

  /** Finds the file of a message on this machine, and downloads it if that needs no question. */
  async function checkAutoDownload(shown: Shown): Promise<void> {
    const { message } = shown;
    const id = fileIdOf(message);
    const fileLocalPath = id ? await ipcGetCachedFile(id, isVideoMsg(message)) : fileInLocal(message.path);
    if (fileLocalPath) updateShown(shown, { fileLocalPath, ...(id && { fileStatus: FileStatus.downloadSuccess }) });
    else if (id && (await comesUnasked(message))) await ipcDownloadFile(shown);
  }

  /**
   * The local address, or an empty text. All windows are told how the download ended. `asSent`: a file of this machine
   * that the person has changed does not do.
   */
  function ipcDownloadFile(shown: Shown, asSent = false): Promise<string> {
    const { message } = shown;
    const { messageId, fileIndex = 0, name = "", size = 0 } = message;
    return follow(shown, () =>
      request("message/downloadFile", {
        messageId,
        index: fileIndex,
        fileId: fileIdOf(message),
        fileName: name,
        fileSize: size,
        fileTime: Math.ceil(Date.now() / 1000),
        asSent,
        isNeedDownloadProgress: !isVoiceMsg(message) && !isVideoMsg(message),
        fileCheckMesasgeId: message.fileCheckMesasgeId ?? messageId,
      }),
    );
  }

  /** Downloads the file although the safety check has warned of it. */
  function acceptDownload(shown: Shown): Promise<string> {
    const { messageId, fileCheckMesasgeId = messageId } = shown.message;
    return follow(shown, () => request("message/downloadDependFile", { messageId: fileCheckMesasgeId }));
  }

  async function follow(
    { message, source = MessageSource.main }: Shown,
    load: () => Promise<NativeResult<{ fileLocalPath: string }>>,
  ): Promise<string> {
    if (!fileIdOf(message)) {
      error(`[download] ${message.messageId} has no file`);
      return "";
    }
    const serial = beginDownload(message, source);
    const { code, data } = await load();
    const fileLocalPath = (code === 0 && fileInLocal(data.fileLocalPath)) || "";
    endDownload(message, serial, { fileLocalPath, code });
    return fileLocalPath;
  }

  async function ipcCancelDownloadFile({ message, source = MessageSource.main }: Shown): Promise<void> {
    if (!cancelDownload(message, source)) return;
    await request("message/cancelDownload", { messageId: message.messageId, fileId: fileIdOf(message) });
  }

  /** Stops the upload. The message can be sent again. */
  async function ipcCancelUpload({ messageId }: PageMessage): Promise<void> {
    await request("message/cancelUpload", { messageId });
  }

  async function ipcCancelCompress({ messageId }: PageMessage): Promise<void> {
    await request("message/cancelCompress", { messageId });
  }

  return {
    imageCheckAndDownload,
    checkAutoDownload,
    ipcDownloadFile,
    acceptDownload,
    ipcCancelDownloadFile,
    ipcCancelUpload,
    ipcCancelCompress,
  };
}

/**
 * Whether the file is downloaded without a click. A video from another company is: it can only be played from this
 * machine.
 */
async function comesUnasked(message: PageMessage): Promise<boolean> {
  if (message.isFileExpired) return false;
  if (isVoiceMsg(message)) return true;
  if (message.onlyOnlinePreview) return false;
  // Whoever has sent it from here and gone on working with it needs no copies of former versions.
  if (message.path && (await isFileExist(relativeToAbsolute(message.path)))) return false;
  const limit = isVideoMsg(message) && message.isSaasMessage ? Number.POSITIVE_INFINITY : await autoDownloadLimit();
  // A file of the drive is never downloaded unasked: a refusal would have to be explained to somebody who did not want
  // it.
  if (limit === undefined || (message.size ?? 0) > limit || !(await isCaboraFileHasPermission(message))) return false;
  return !(await isHeldBack(fileIdOf(message)));
}
