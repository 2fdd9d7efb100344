import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../bridge/pageMessage.ts";
import { ContentType, MessageSource } from "../../common/codes/message.ts";
import type { ValueOf } from "../../common/valueOf.ts";
import { ask, toast } from "../lib/appHelper.ts";
import { crosssNetworkManager } from "../lib/crossNetwork.ts";
import { judgePermissionAndJumpToPermission } from "../lib/drive/messages.ts";
import { isAvailable, selector } from "../lib/filedialog.ts";
import { relativeToAbsolute } from "../lib/filePathUtil.ts";
import { copyFile } from "../lib/files.ts";
import { finish, tellEnd } from "../lib/finishing.ts";
import { error } from "../lib/log.ts";
import { getMessageFileLocalPath } from "../lib/message/files.ts";
import { getFileFilters } from "../lib/message/fileTexts.ts";
import { isImageMsg, isStickerMsg } from "../lib/message/kinds.ts";
import { isSendFail } from "../lib/message/state.ts";
import { isOfConversation, type TransferKind } from "../lib/message/transferTasks.ts";
import { presentFile } from "../lib/messageAccess/files.ts";
import { openFile, openWindowsImg, previewFileOnline } from "../lib/messageAccess/opening.ts";
import { findPicture } from "../lib/messageAccess/pictures.ts";
import { pellix } from "../lib/pellix.ts";
import { t } from "../lib/translator.ts";
import { copiedMessage, copyAhead, markOf } from "./copying.ts";
import { handleCheckFile } from "./fileVerdicts.ts";
import { useMessage } from "./modules/Message.ts";
import type { Shown } from "./modules/message/downloading.ts";
import { stopVoice } from "./voicePlayer.ts";

/*
 * Actions for the file of a message, such as a document, picture or video, wherever the message is shown. All access to
 * such files goes through here, because rules between networks, permissions and the safety check have to be asked
 * first. If the file is not available, the person is told why.
 */

const { ACTION } = crosssNetworkManager;
const PACKED = ".zip";

/**
 * Shows a picture in the picture viewer and opens other files with their program. A missing file is downloaded first.
 */
export async function openMsg(shown: Shown): Promise<void> {
  const { message, source = MessageSource.main } = shown;
  if (isStickerMsg(message) || !(await mayBeHad(shown))) return;
  stopVoice();
  if (isImageMsg(message)) return openWindowsImg(message, isOfConversation(source), shown.pictures?.());
  const present = await presentFile(message);
  if (!present && message.onlyOnlinePreview) return previewFileOnline(message);
  const path = present || (isSendFail(message) ? "" : await useMessage().ipcDownloadFile(shown));
  if (path) await openFile(path);
}

/**
 * Answers the path of the file, or "" if it was refused or could not be downloaded. The card of the message shows a
 * failed download.
 */
export async function downloadMsg(shown: Shown): Promise<string> {
  return (await mayBeHad(shown)) ? useMessage().ipcDownloadFile(shown) : "";
}

/**
 * Sends a failed message again. If the safety check has stopped its file, on the way there or back, the person is asked
 * first.
 */
export function resendMsg(shown: Shown): void {
  if (!isStopped(shown)) void useMessage().resendMessage(shown.message);
}

export async function cancelTransfer(shown: Shown, kind: TransferKind): Promise<void> {
  const store = useMessage();
  if (kind === "download") await store.ipcCancelDownloadFile(shown);
  if (kind === "upload") await store.ipcCancelUpload(shown.message);
  if (kind === "compress") await store.ipcCancelCompress(shown.message);
}

/** Saves a copy of the file, as it was sent, at a place that the person chooses. */
export async function saveMsgAs(shown: Shown): Promise<void> {
  if (await mayBeHad(shown)) await finish(() => saveCopyOf(shown));
}

/** The window may be closed while the desktop's dialog is open, and that stays. */
async function saveCopyOf(shown: Shown): Promise<void> {
  const present = await presentFile(shown.message, true);
  const name = savedNameOf(shown.message, present);
  // The save dialog asks before it replaces a file. If only a folder was chosen, the copy gets a free name instead.
  const isFolderChosen = isAvailable();
  const place = isFolderChosen ? await askForFolder(name) : await askForPlace(name);
  if (!place) return;
  const path = present || (await fetchFile(shown));
  if (!path || !(await copyFile(path, place, isFolderChosen))) tellEnd(t("保存失败，请重试"));
}

/** Copies a picture as an image, and any other file, as it was sent, as file managers do. */
export async function copyMsgFile(shown: Shown): Promise<void> {
  if (await mayBeHad(shown, ACTION.copy)) await finish(() => copyFileOf(shown));
}

async function copyFileOf(shown: Shown): Promise<void> {
  const present = await presentFile(shown.message, true);
  const name = nameOf(shown.message);
  const key = present ? undefined : await copyAhead(shown.message, name);
  const path = present || (await fetchFile(shown));
  if (key && !(await copiedMessage(key))) return; // another message was copied meanwhile, maybe one with the same name
  const isPicture = isImageMsg(shown.message);
  if (!path) {
    if (isPicture) tellEnd(t("复制失败")); // the cards of other files say why one is missing
    return;
  }
  const copying = ipcInvoke("copy_file_to_clipboard", {
    file: relativeToAbsolute(path),
    marks: markOf({ ...shown.message, fileLocalPath: path }, key),
    isPicture,
    after: key && name,
  });
  await copying.catch((cause) => {
    error(`copying the file of ${shown.message.messageId} failed, ${cause}`);
    tellEnd(t("复制失败"));
  });
}

export async function showMsgInFolder({ message }: Shown): Promise<void> {
  if (!(await judgePermissionAndJumpToPermission(message))) return;
  const path = await presentFile(message);
  if (path) await pellix.showItemInFolder(path).catch(() => toast(t("打开失败")));
  else toast(t("文件不存在"));
}

export function tellExpired(): void {
  ask({ title: t("提示"), message: t("文件已过期或已被清理"), buttons: [t("我知道了")] });
}

async function mayBeHad(shown: Shown, action: ValueOf<typeof ACTION> = ACTION.open): Promise<boolean> {
  const { message } = shown;
  if (crosssNetworkManager.checkIsLimitedInCache({ message, action })) return false;
  return !isStopped(shown) && judgePermissionAndJumpToPermission(message);
}

/** Whether the safety check has stopped the file. If so, the person is asked, and what they choose happens. */
function isStopped(shown: Shown): boolean {
  const store = useMessage();
  return handleCheckFile(shown.message, {
    resend: () => store.resendMessage(shown.message),
    download: () => store.ipcDownloadFile(shown),
    acceptDownload: () => store.acceptDownload(shown),
  });
}

async function fetchFile(shown: Shown): Promise<string> {
  if (!isImageMsg(shown.message) && !isStickerMsg(shown.message)) return useMessage().ipcDownloadFile(shown, true);
  return (await findPicture(shown.message)).fileLocalPath ?? "";
}

/** Only the last part, because names come from other people and could contain a path to another folder. */
function nameOf(message: PageMessage): string {
  const name = message.name || getMessageFileLocalPath(message);
  return name.slice(name.lastIndexOf("/") + 1) || t("图片");
}

/** Folders are sent as archives, so only the sender has the folder itself. */
function savedNameOf(message: PageMessage, present: string): string {
  const name = nameOf(message);
  const isPacked = message.contentType === ContentType.CONTENT_FLODER && (!present || present.endsWith(PACKED));
  return isPacked && !name.endsWith(PACKED) ? name + PACKED : name;
}

// Both functions return "" if the dialog is cancelled.

async function askForPlace(name: string): Promise<string> {
  return (await ipcInvoke("show_save_dailog", { defaultPath: name, filters: getFileFilters(name) })).filePath;
}

async function askForFolder(name: string): Promise<string> {
  const [folder] = await selector(false, true).catch(() => []);
  return folder ? `${folder}/${name}` : "";
}
