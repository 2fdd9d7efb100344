/*
 * Answers which messages carry a file, where it lies on this device, and which pushes report the
 * progress of a transfer. The two path functions differ in the kinds they accept and in their
 * fallbacks, so one cannot simply replace the other.
 */
import {
  isCaboraFileMsg,
  isCustomEmotionMsg,
  isFileMsg,
  isImageMsg,
  isVideoMsg,
  type MessageRule,
  type SomeMessage,
} from "./kinds.ts";

/** The message has a file to save or copy. Voice messages do not count. */
export const hasFile: MessageRule = (message) =>
  [isImageMsg, isCustomEmotionMsg, isFileMsg, isCaboraFileMsg, isVideoMsg].some((isKind) => isKind(message));

/** The local path of the file if it may be shown or opened, otherwise empty. */
export function getMessageFileLocalPath(message: SomeMessage): string {
  const { fileLocalPath, imageLocalPath, path } = message ?? {};
  // `||` rather than `??` lets an empty path fall through to the next field.
  if (isImageMsg(message)) return fileLocalPath || imageLocalPath || "";
  if (isFileMsg(message)) return fileLocalPath || path || "";
  return ((isVideoMsg(message) || isCaboraFileMsg(message)) && fileLocalPath) || "";
}

/**
 * Has no check for other kinds and may return undefined. A file message with only `path` gives
 * that path above, but undefined here.
 */
export function getFileLocalPathFromMsg(message: SomeMessage): string | undefined {
  const { fileLocalPath, imageLocalPath, path } = message ?? {};
  return isImageMsg(message) || isCustomEmotionMsg(message) ? fileLocalPath || imageLocalPath || path : fileLocalPath;
}

const DOWNLOADS = ["file/onDownloadProgress", "file/onDownloadStart", "file/onDownloadFinished", "file/fileCheckState"];
const UPLOADS = [
  "file/onUploadProgress",
  "file/onUploadStart",
  "file/onUploadFinished",
  "file/onCompressProgress",
  "file/onCompressFinished",
  "file/onCompressStart",
];

export const isDownloadProgressPush = ({ eventName }: { eventName: string }): boolean => DOWNLOADS.includes(eventName);
/**
 * Accepts downloads as well as uploads, including compression; names must match exactly.
 */
export const isProgressPush = (push: { eventName: string }): boolean =>
  isDownloadProgressPush(push) || UPLOADS.includes(push.eventName);
