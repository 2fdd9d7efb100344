import { request } from "../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { withFirstOfRecord } from "../../../common/largeRecords.ts";
import { isDriveLink } from "../../../common/serverHost.ts";
import { toast } from "../appHelper.ts";
import { isForPhones, openBrowser, tellForPhones } from "../browserWindows.ts";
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

/** The page that explains why nobody more can join an external group. */
const FULL_GROUP_PAGE = "/kelvo_admin/external_room/join/exceed";

/** Opens a file or folder in the desktop's program for it. A failure is shown to the person. */
export async function openFile(path: string): Promise<void> {
  if (!(await isFileExist(path))) return toast(t("文件不存在"));
  await pellix.openFile(path).catch((cause) => {
    error(`openFile failed, ${cause}`);
    toast(t("打开失败"));
  });
}

/** For files without a message. Rejects when no program opens the file. */
export async function openFileCom(path: string, { isImg, ...picture }: PictureHints = {}): Promise<void> {
  if (!(await isFileExist(path, false))) return error("openFile failed,filePath is empty");
  const message = { fileLocalPath: fileInLocal(path), ...picture } as PageMessage;
  if (isImg || isImage(path)) await openWindowsImg(message, false);
  else await pellix.openFile(path);
}

/** Known fields of a picture besides its path. */
interface PictureHints extends Partial<PageMessage> {
  isImg?: boolean;
}

/** Opens a picture in its window. `files`: the pictures to which the window can go on. */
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

/** A quick preview. No supported desktop has one, so this does nothing there. */
export async function quickLook(message: SomeMessage): Promise<void> {
  if (!message || message.emotionGroupId) return;
  const isOnDisk = message.fileLocalPath || isImageMsg(message) || isVideoMsg(message) || isFileMsg(message);
  if (!isOnDisk) await openOtherMsg(message);
}

/** Shows a file without downloading it, if the organisation has a page for that. */
export async function previewFileOnline({ fileId = "" }: { fileId?: string } = {}): Promise<void> {
  const { code, data } = await request("conversation/getPreviewFileUrl", { fileId });
  if (code === 0 && data.result) await openBrowser({ url: data.result });
  else toast(t("暂时无法预览该文件"));
}

/** Opens what a card is about. */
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

/** Messages in drafts and in other records are not stored in the engine. */
const isOfEngine = ({ serverId }: Partial<PageMessage>) => Boolean(Number(serverId));

/** The address of the page behind a card. */
export function addressOf(message: SomeMessage): string {
  if (isArticleMsg(message)) return withoutMark(message?.articles?.[message.articleIndex ?? 0]?.url ?? "");
  return withoutMark((isEmergencyMsg(message) ? message?.cardAction?.url : message?.url) ?? "");
}

/** Some servers add a mark to addresses that were checked. */
const withoutMark = (address: string) => address.replace(/^!=!=:/, "");

/** The sender chooses the address of a card, so local paths are not opened. */
export async function openLink(message: Partial<PageMessage>): Promise<void> {
  const { url: given = "", title, previewImageUrl = "", description, sender, conversationId } = message;
  const address = withoutMark(given);
  if (isForPhones(address)) return tellForPhones();
  if (!isLink(address)) return;
  const url = checkUrlHost(address);
  const page = {
    url,
    title,
    description,
    previewImageUrl: withoutMark(previewImageUrl),
    showFixedTitle: true,
    // With these the page can be found again in the favourites. Not for chats with people outside, from which nothing
    // is kept.
    senderUserId: sender,
    conversationId,
    isFromOutConv: isExternalConv(conversationId && conversation_cache.peekConv(conversationId)),
  };
  const show = async () => void (await openBrowser(page).catch(tellFailure));
  if (isDriveLink(url)) return openDriveLink(url).catch(tellFailure);
  if (!URL.parse(url)?.pathname.startsWith(FULL_GROUP_PAGE)) return show();
  $permission.checkPermission({ action: ACTION.externalChat, onlyAuth: true }, ({ code }) => {
    if (code === CODE.success) show();
  });
}
