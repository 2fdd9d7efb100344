import type { PictureRequest } from "../../../bridge/commands/message.ts";
import type { Size } from "../../../bridge/geometry.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { fileCache } from "../fileCache.ts";
import { fileInLocal } from "../filePathUtil.ts";
import { isCustomEmotionMsg, isImageMsg, isVideoMsg, type SomeMessage } from "../message/kinds.ts";
import { calculateEmotionSize } from "../message/pictureSize.ts";
import { RecentMap } from "../recentMap.ts";

const LARGEST_SIDE = 300;
const WITHOUT_THUMBNAIL = 3 * 1024 * 1024;
/** A larger picture would need too much memory. */
const MOST_PIXELS = 1e8;

type PictureKind = Omit<PictureRequest, "fileCacheType" | "imageUrl">;
type Picture = Partial<Pick<PageMessage, "contentType" | "url" | "emotionUrl" | "path" | "name" | "size" | keyof Size>>;
type Paths = Pick<PageMessage, "imageLocalPath" | "fileLocalPath" | "fileStatus">;

const naturalSizes = new RecentMap<string, Size>(5000);

/** The local address of a picture, which is downloaded if necessary. Empty when that fails. */
export function imageLocalPath(url: string, kind: PictureKind = {}): Promise<string> {
  return askFor("message/downloadFile", url, kind);
}

/** Does not download anything. */
export function ipcGetCachedImage(url: string, kind: PictureKind = {}): Promise<string> {
  return askFor("message/getCachedFile", url, kind);
}

/** The engine is asked even for known pictures, because only it can tell whether the file still exists. */
async function askFor(command: "message/downloadFile" | "message/getCachedFile", url: string, kind: PictureKind) {
  if (!url) return "";
  const { code, data } = await request(command, { fileCacheType: "image", imageUrl: url, ...kind });
  const found = (code === 0 && fileInLocal(data.fileLocalPath)) || "";
  fileCache.setImage(url, kind.needThumbnail, found);
  return found;
}

/** The browser cannot show TIFF. */
function isFitToShow({ name = "", width = 0, height = 0 }: Picture): boolean {
  return !/\.tiff?$/i.test(name) && width * height <= MOST_PIXELS;
}

function needsThumbnail(message: Picture): boolean {
  return !isFitToShow(message) || (!isCustomEmotionMsg(message) && (message.size ?? 0) > WITHOUT_THUMBNAIL);
}

/** Empty while the picture is being uploaded. */
export const addressOfPicture = ({ url, emotionUrl }: Picture): string => url || emotionUrl || "";

/** What can be shown at once: a picture that was shown before, or the sender's own file during the upload. */
export function knownPicture(message: Picture): Paths {
  const address = addressOfPicture(message);
  const own = address ? undefined : fileInLocal(message.path);
  const full = own ?? fileCache.getImage(address);
  // A smaller copy may also have been made because the browser could not show the picture itself.
  const small = fileCache.getImage(address, true) ?? (needsThumbnail(message) ? undefined : full);
  const shown = small ?? (isFitToShow(message) ? own : undefined);
  return { ...(shown && { imageLocalPath: shown }), ...(full && { fileLocalPath: full }) };
}

/** Downloads a picture or sticker. `isUnreadable`: the browser could not show the file itself. */
export async function findPicture(message: Picture, isUnreadable = false): Promise<Paths> {
  const address = addressOfPicture(message);
  if (!address) return knownPicture(message);
  const isEmotion = isCustomEmotionMsg(message);
  const wantsSmall = isUnreadable || needsThumbnail(message);
  const small = wantsSmall ? await imageLocalPath(address, { isEmotion, needThumbnail: true }) : "";
  const full = await imageLocalPath(address, { isEmotion });
  const shown = small || (isFitToShow(message) && !isUnreadable ? full : "");
  return { imageLocalPath: shown, fileLocalPath: full, fileStatus: shown ? "" : "failed" };
}

/** The path of the full picture, which is downloaded if necessary. Empty when that fails. */
export async function fullPicture(message: Picture & Pick<PageMessage, "fileLocalPath">): Promise<string> {
  const found = await imageLocalPath(addressOfPicture(message), { isEmotion: isCustomEmotionMsg(message) });
  return found || fileInLocal(message.path) || message.fileLocalPath || "";
}

/** Notes the size of a picture whose sender has not told it, so that its room is reserved the next time. */
export function setImageNaturalSize(address: string, size: Size): void {
  if (address && size.width && size.height) naturalSizes.set(address, size);
}

export const getImageNaturalSize = (address: string): Size | undefined => naturalSizes.get(address);

/** The size in which a message's picture is shown. Known before the picture is loaded. */
export function calculateMsgItemSize(message: SomeMessage): { msgItemWidth: number; msgItemHeight: number } {
  const isVideo = isVideoMsg(message);
  const width = (isVideo && message?.videoWidth) || message?.width || 0;
  const height = (isVideo && message?.videoHeight) || message?.height || 0;
  if (isCustomEmotionMsg(message)) return calculateEmotionSize(width, height);
  if (!isVideo && !isImageMsg(message)) return { msgItemWidth: 0, msgItemHeight: 0 };
  const longer = Math.max(width, height, LARGEST_SIDE);
  const shown = (side: number) => (side ? Math.max(1, Math.floor((side * LARGEST_SIDE) / longer)) : LARGEST_SIDE);
  return { msgItemWidth: shown(width), msgItemHeight: shown(height) };
}
