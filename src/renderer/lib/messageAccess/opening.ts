import { request } from "../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { withFirstOfRecord } from "../../../common/largeRecords.ts";
import { isDriveLink } from "../../../common/serverHost.ts";
import { toast } from "../appHelper.ts";
import { openBrowser } from "../browserWindows.ts";
import { isExternalConv } from "../conversation/rules.ts";
import { conversation_cache } from "../conversationCache.ts";
import { openNotaroMsg } from "../drive/messages.ts";
import { fileInLocal, relativeToAbsolute } from "../filePathUtil.ts";
import { isFileExist } from "../files.ts";
import { openDriveLink, tellFailure } from "../links/clicks.ts";
import { openLocationMessage } from "../links/location.ts";
import { checkUrlHost, isLink } from "../links/rules.ts";
import { error } from "../log.ts";
import { isImage } from "../message/fileTexts.ts";
import {
  isAppTextCardMsg,
  isArticleMsg,
  isEmergencyMsg,
  isFileMsg,
  isForwardMsg,
  isImageMsg,
  isLinkMsg,
  isLocationMsg,
  isNotaroMsg,
  isVideoMsg,
  type SomeMessage,
} from "../message/kinds.ts";
import { linkBehind } from "../message/linkBehind.ts";
import { pellix } from "../pellix.ts";
import { ACTION, CODE } from "../permission/constant.ts";
import { $permission } from "../permission/permission.ts";
import { t } from "../translator.ts";
import { windowManager } from "../windowManager.ts";

/** Explains why nobody more can join an external group. */
const FULL_GROUP_PAGE = "/kelvo_admin/external_room/join/exceed";

/** Hands a file or folder to the program that the desktop has for it. The person is told when that fails. */
export async function openFile(path: string): Promise<void> {
  if (!(await isFileExist(path))) return toast(t("文件不存在"));
  await pellix.openFile(path).catch((cause) => {
    error(`openFile failed, ${cause}`);
    toast(t("打开失败"));
  });
}

/** For files that belong to no message. Fails when no program takes the file. */
export async function openFileCom(path: string, { isImg, ...picture }: PictureHints = {}): Promise<void> {
  if (!(await isFileExist(path, false))) return error("openFile failed,filePath is empty");
  const message = { fileLocalPath: fileInLocal(path), ...picture } as PageMessage;
  if (isImg || isImage(path)) await openWindowsImg(message, false);
  else await pellix.openFile(path);
}

/** What is known of a picture besides its path. */
interface PictureHints extends Partial<PageMessage> {
  isImg?: boolean;
}

/** The viewer takes its size from the picture. `files`: those that it can go through. */
export async function openWindowsImg(
  message: PageMessage,
  isCoversation: boolean,
  files: PageMessage[] = [message],
): Promise<void> {
  const { width, height, fileLocalPath } = message;
  const measured =
    !(width && height) && fileLocalPath && (await ipcInvoke("parseImageWH", relativeToAbsolute(fileLocalPath)));
  const msg = measured && measured.width > 0 ? { ...message, ...measured } : message;
  await windowManager.showImgPreviewWin({ msg, isCoversation, files });
}

/** A look without opening anything for good. Our desktops have no such view of files. */
export async function quickLook(message: SomeMessage): Promise<void> {
  if (!message || message.emotionGroupId) return;
  const isOnDisk = message.fileLocalPath || isImageMsg(message) || isVideoMsg(message) || isFileMsg(message);
  if (!isOnDisk) await openOtherMsg(message);
}

/** Shows a file without downloading it, where the organisation offers that. */
export async function previewFileOnline({ fileId = "" }: { fileId?: string } = {}): Promise<void> {
  const { code, data } = await request("conversation/getPreviewFileUrl", { fileId });
  if (code === 0 && data.result) await openBrowser({ url: data.result });
  else toast(t("暂时无法预览该文件"));
}

/** What stands behind a card. */
export async function openOtherMsg(message: SomeMessage): Promise<void> {
  if (!message) return;
  if (isForwardMsg(message))
    await windowManager.showForwardMsgWin(isOfEngine(message) ? withFirstOfRecord(message) : message);
  else if (isLocationMsg(message)) await openLocationMessage(message);
  else if (isNotaroMsg(message)) await openNotaroMsg(message);
  else if (isLinkMsg(message)) await openLink(message);
  else if (isArticleMsg(message) || isEmergencyMsg(message) || isAppTextCardMsg(message)) {
    const { title, imageUrl: previewImageUrl, description } = linkBehind(message) ?? {};
    const { sender, conversationId } = message;
    await openLink({ url: addressOf(message), title, previewImageUrl, description, sender, conversationId });
  } else if ((isFileMsg(message) || isVideoMsg(message)) && message.fileLocalPath)
    await openFile(message.fileLocalPath);
}

/** What stands in a draft, or in another record, can be had nowhere else. */
const isOfEngine = ({ serverId }: Partial<PageMessage>) => Boolean(Number(serverId));

/** Of the page behind a card. */
export function addressOf(message: SomeMessage): string {
  if (isArticleMsg(message)) return withoutMark(message?.articles?.[message.articleIndex ?? 0]?.url ?? "");
  return withoutMark((isEmergencyMsg(message) ? message?.cardAction?.url : message?.url) ?? "");
}

/** Some servers mark the addresses that have passed their check. */
const withoutMark = (address: string) => address.replace(/^!=!=:/, "");

/** Whoever sends a card chooses its address: paths of this machine are none. */
export async function openLink(message: Partial<PageMessage>): Promise<void> {
  const { url: given = "", title, previewImageUrl = "", description, sender, conversationId } = message;
  const address = withoutMark(given);
  if (!isLink(address)) return;
  const url = checkUrlHost(address);
  const page = {
    ...{ url, title, description, previewImageUrl: withoutMark(previewImageUrl), showFixedTitle: true },
    // Whoever keeps the page finds it again by these. From chats with people outside nothing is kept.
    ...{ senderUserId: sender, conversationId },
    isFromOutConv: isExternalConv(conversationId && conversation_cache.peekConv(conversationId)),
  };
  const show = async () => void (await openBrowser(page).catch(tellFailure));
  if (isDriveLink(url)) return openDriveLink(url).catch(tellFailure);
  if (!URL.parse(url)?.pathname.startsWith(FULL_GROUP_PAGE)) return show();
  $permission.checkPermission({ action: ACTION.externalChat, onlyAuth: true }, ({ code }) => {
    if (code === CODE.success) show();
  });
}
