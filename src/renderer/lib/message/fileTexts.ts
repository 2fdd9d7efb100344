/*
 * Derives texts and dialog filters from file names and failure codes. The extension is the common
 * base: it decides what counts as an image and which filter the save dialog adds.
 */
import type { FileFilter } from "../../../bridge/fileDialogs.ts";
import { TransferFailure } from "../../../common/codes/message.ts";
import { UNREACHABLE } from "../../../common/codes/serverError.ts";
import { t } from "../translator.ts";

export function getFileExtFromFilePath(path: string): string {
  // Takes what follows the last dot, in lower case, provided no slash or backslash comes after it:
  // "a.tar.GZ" gives "gz", "/a.png/README" gives an empty string.
  return /\.([^./\\]*)$/.exec(path)?.[1]?.toLowerCase() ?? "";
}

/** Decided by the extension. */
export function isImage(path: string): boolean {
  return ["png", "jpg", "jpeg", "gif", "tiff", "tif"].includes(getFileExtFromFilePath(path));
}

/** What the dialog for saving this file offers. */
export function getFileFilters(path: string): FileFilter[] {
  const extension = getFileExtFromFilePath(path);
  const own = { name: t("{a}文件", { a: extension }), extensions: [extension] };
  // Without an extension `own` would be a filter with an empty ending, so it is left out.
  return [{ name: "ALL", extensions: ["*"] }, ...(extension ? [own] : [])];
}

/** Texts for the engine's codes. A single text is used for uploads and downloads. */
const FAILURES: Record<number, string | [upload: string, download: string]> = {
  [TransferFailure.failed]: ["上传失败", "下载失败，请重试"],
  [TransferFailure.cancelled]: ["已取消上传", ""],
  [TransferFailure.unsupported]: "不支持该操作",
  [UNREACHABLE]: ["网络错误", "下载失败，请重试"],
  [TransferFailure.missing]: "文件不存在",
  10: "已被打开",
  [TransferFailure.tooLarge]: "超过限制大小",
  12: "打开失败",
  13: "计算MD5失败",
  14: "计算SHA1失败",
  [TransferFailure.expired]: ["过期文件", "文件已过期"],
  81: "不支持空文件",
};

export function getErrMsgByErrCode(code: number, isUpload = true): string {
  // Unknown codes give an empty text, so callers must be ready to show nothing.
  const failure = FAILURES[code] ?? "";
  const text = typeof failure === "string" ? failure : failure[isUpload ? 0 : 1];
  // An empty text is returned as it is and never looked up in the translations.
  return text && t(text);
}
