import { request } from "../../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { fileInLocal } from "../filePathUtil.ts";
import { isCustomEmotionMsg, isImageMsg, isVideoMsg, type SomeMessage } from "../message/kinds.ts";
import { calculateEmotionSize } from "../message/pictureSize.ts";

const LARGEST_SIDE = 300;
const WITHOUT_THUMBNAIL = 3 * 1024 * 1024;

interface PictureKind {
  needThumbnail?: boolean;
  isEmotion?: boolean;
  isVideoPreview?: boolean;
}

/** The address of a picture on this machine, fetched when it is not there. Empty when it cannot be had. */
export async function imageLocalPath(url: string, kind: PictureKind = {}): Promise<string> {
  if (!url) return "";
  const { code, data } = await request("message/downloadFile", { fileCacheType: "image", imageUrl: url, ...kind });
  return (code === 0 && fileInLocal(data.fileLocalPath)) || "";
}

/** What a message is shown by: a picture or sticker itself, of a video its preview. */
export async function findPicture(message: PageMessage): Promise<Partial<PageMessage>> {
  const { url = "", emotionUrl, previewImgUrl = "", path = "", size = 0 } = message;
  if (isVideoMsg(message)) return { msgPreviewImg: await imageLocalPath(previewImgUrl, { isVideoPreview: true }) };
  const isSticker = isCustomEmotionMsg(message);
  const needThumbnail = !isSticker && size > WITHOUT_THUMBNAIL;
  const found = await imageLocalPath(url || emotionUrl || "", { isEmotion: isSticker, needThumbnail });
  // The sender's own picture is shown while it is on its way.
  const shown = found || fileInLocal(path) || "";
  return { imageLocalPath: shown, fileStatus: shown ? "" : "failed", ...(!needThumbnail && { fileLocalPath: shown }) };
}

/** How large a message's picture is shown, before it is there. */
export function calculateMsgItemSize(message: SomeMessage): { msgItemWidth: number; msgItemHeight: number } {
  const isVideo = isVideoMsg(message);
  const width = (isVideo && message?.videoWidth) || message?.width || 0;
  const height = (isVideo && message?.videoHeight) || message?.height || 0;
  if (isCustomEmotionMsg(message)) return calculateEmotionSize(width, height);
  if (!isVideo && !isImageMsg(message)) return { msgItemWidth: 0, msgItemHeight: 0 };
  const longer = Math.max(width, height, LARGEST_SIDE);
  const shown = (side: number) => Math.floor((side * LARGEST_SIDE) / longer) || LARGEST_SIDE;
  return { msgItemWidth: shown(width), msgItemHeight: shown(height) };
}
