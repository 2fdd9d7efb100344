import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { FileStatus, FileVerdict, MessageSource } from "../../../../common/codes/message.ts";
import { readablizeBytes } from "../../../../common/fileSize.ts";
import { isP2pFile } from "../../../lib/message/kinds.ts";
import { isUnsent } from "../../../lib/message/state.ts";
import type { FileLoad } from "../../../lib/message/transferTasks.ts";
import { t } from "../../../lib/translator.ts";

/** The state of a message's file on this computer. Empty until it is known. */
export interface OnDisk {
  isThere?: boolean;
  isEmpty?: boolean;
}

export type FileButton = "cancel" | "download" | "retry";

/** Ids of files that are still on the sender's device and not on the server begin with this. */
const NOT_UPLOADED = "FileP2pPrefixKey";

export const isNotUploaded = (message: PageMessage) =>
  isP2pFile(message) && (message.fileId?.startsWith(NOT_UPLOADED) ?? false);

/** The button beside the card of a file. Files that could not be sent have theirs in the row of the message. */
export function fileButtonOf(
  message: PageMessage,
  task: FileLoad | undefined,
  { isThere, isEmpty }: OnDisk,
  source: MessageSource,
): FileButton | undefined {
  if (task) return source === MessageSource.favorite && task.type === "upload" ? undefined : "cancel";
  const { fileStatus, checkFileResultType } = message;
  if (message.isFileExpired || isUnsent(message)) return undefined;
  const isFlagged = Boolean(checkFileResultType);
  if (!(isFlagged && source === MessageSource.main) && (isEmpty || fileStatus === FileStatus.downloadFailed)) {
    return "retry";
  }
  const isWanted = !fileStatus || fileStatus === FileStatus.downloadSuccess || fileStatus === FileStatus.downloadCancel;
  const isBarred = isFlagged || message.isNetworkLimited || message.onlyOnlinePreview || isNotUploaded(message);
  return isWanted && !isBarred && isThere === false ? "download" : undefined;
}

export interface FileWords {
  texts: string[];
  isBad?: boolean;
}

/** The line below a file's name: its size, its progress, or why it is not available. */
export function fileWordsOf(
  message: PageMessage,
  task: FileLoad | undefined,
  { isThere }: OnDisk,
  source: MessageSource,
): FileWords {
  if (task) return { texts: progressOf(task, source) };
  const verdict = verdictOf(message);
  const problem = verdict || problemOf(message) || (isP2pFile(message) && !isThere && missingOf(message, source));
  if (problem) return { texts: [problem], isBad: !message.isFileExpired };
  return { texts: [message.fileSizeStr || readablizeBytes(message.size ?? 0)] };
}

function progressOf({ type, speed, remainTime, persent, isP2p }: FileLoad, source: MessageSource): string[] {
  const isKept = source === MessageSource.favorite && type === "upload";
  const isTimed = Boolean(remainTime) && remainTime !== "0";
  if (type === "upload" && !isTimed) return [isKept ? t("上传中（{a}%）", { a: persent }) : `${persent}%`];
  if (isP2p) return [t("局域网加速（{a}）", { a: speed })];
  const left = isTimed && type !== "compress" ? [t("剩余 {a}", { a: remainTime })] : [];
  return [isKept ? t("上传中（{a}）", { a: speed }) : speed, ...left];
}

/** What was sent is checked again when it is downloaded. */
function verdictOf(message: PageMessage): string {
  const { checkFileResultType, checkFileFailed } = message;
  if (checkFileResultType === FileVerdict.warning) return isUnsent(message) ? t("发送已停止") : t("下载已停止");
  if (!checkFileResultType && !checkFileFailed) return "";
  return isUnsent(message) ? t("发送失败") : t("下载失败");
}

function problemOf({ sendStatus, fileStatus, msgErrorStr, isFileExpired }: PageMessage): string {
  if (isFileExpired) return t("文件已过期或已被清理");
  const hasFailed = sendStatus === "sendFail" || fileStatus === FileStatus.downloadFailed;
  return hasFailed ? msgErrorStr || t("下载失败") : "";
}

/** A file that was transferred directly only exists on the two devices involved. */
function missingOf(message: PageMessage, source: MessageSource): string {
  const { isSelf, selfDeviceId, sendDeviceId, recieveDeviceId } = message;
  const isElsewhere = (isSelf ? sendDeviceId : recieveDeviceId) !== selfDeviceId;
  if (isElsewhere && source !== MessageSource.favorite) return t("已在其他设备接收");
  return isNotUploaded(message) || !message.fileId ? t("文件不存在") : "";
}
