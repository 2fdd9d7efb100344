/*
 * Opens, forwards and saves the files attached to a meeting. Opening and saving first get a path
 * on this machine through `localCopy`, which falls back to `downloadFile`; an empty path ends the
 * action. Forwarding passes on the file's id and needs no local copy.
 */
import { request } from "../../../bridge/ipcBridge.ts";
import type { MeetingAttachment } from "../../../bridge/meetings.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import { toast } from "../../lib/appHelper.ts";
import { relativeToAbsolute } from "../../lib/filePathUtil.ts";
import { copyFile, isFileExist } from "../../lib/files.ts";
import { getErrMsgByErrCode, getFileFilters, isImage } from "../../lib/message/fileTexts.ts";
import { openFileCom } from "../../lib/messageAccess/opening.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { forwardFile } from "../forwarding.ts";

/** Actions for a file that is attached to a meeting. Each downloads the file first if it is not on this machine. */

const nameOf = ({ tarnfile, tarnvideo, file_name }: MeetingAttachment) =>
  tarnfile?.file_name || tarnvideo?.file_name || file_name;

/** Nothing while the file is still being uploaded. */
const idOf = ({ tarnfile, tarnvideo, image }: MeetingAttachment) => (tarnfile ?? tarnvideo)?.file_id ?? image;

/**
 * Gives an empty string without a message when the attachment has no id yet. After a failed
 * download the string is empty too, but `downloadFile` has already shown the reason, so callers
 * just stop.
 */
async function localCopy(attachment: MeetingAttachment): Promise<string> {
  const fileId = idOf(attachment);
  if (!fileId) return "";
  const cached = await requestInTime("message/getCachedFile", { fileCacheType: "file", fileId });
  const known = cached.code === 0 ? relativeToAbsolute(cached.data.fileLocalPath) : "";
  // The cache may still name a file that is gone from the disk, so a path counts only if the file
  // exists. Otherwise it is downloaded again.
  if (known && (await isFileExist(known))) return known;
  return downloadFile(fileId, nameOf(attachment), attachment.size);
}

/** The absolute path. Without one, the person has been told why. */
export async function downloadFile(fileId: string, fileName: string, fileSize: number): Promise<string> {
  // A large file may take any time.
  const answer = await request("message/downloadFile", {
    index: 0,
    fileId,
    fileTime: Math.ceil(Date.now() / 1000),
    fileName,
    fileSize,
    isNeedDownloadProgress: true,
  });
  const path = answer.code === 0 ? relativeToAbsolute(answer.data.fileLocalPath) : "";
  if (path && (await isFileExist(path))) return path;
  // Also reached when the answer's code is 0 but no file is at the path, so the general text
  // stands in if the code has none of its own.
  toast(getErrMsgByErrCode(answer.code, false) || t("下载失败，请重试"));
  return "";
}

export async function openAttachment(attachment: MeetingAttachment): Promise<void> {
  const path = await localCopy(attachment);
  if (path) await openFileCom(path, { isImg: isImage(path) }).catch(() => toast(t("打开失败")));
}

export async function forwardAttachment(attachment: MeetingAttachment): Promise<void> {
  const fileId = idOf(attachment);
  if (fileId) await forwardFile({ fileId, name: nameOf(attachment), size: attachment.size });
}

export async function saveAttachmentAs(attachment: MeetingAttachment): Promise<void> {
  const path = await localCopy(attachment);
  if (!path) return;
  // The name may contain folders with either kind of slash. Only the last part is proposed:
  // "a/b\c.txt" gives "c.txt".
  const name = nameOf(attachment).split(/[\\/]/).at(-1) ?? "";
  const { filePath } = await ipcInvoke("show_save_dailog", { defaultPath: name, filters: getFileFilters(name) });
  // Without a chosen `filePath` nothing is copied and no message appears; only a failed copy is
  // reported.
  if (filePath && !(await copyFile(path, filePath))) toast(t("保存失败，请重试"));
}
