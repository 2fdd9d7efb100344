/*
 * Fills the store with emotion panels and keeps them in step with the engine. `begin` puts in the
 * built-in panels, then the collected stickers, then the sticker packages. A panel's index tells
 * its kind: 0 and 1 are built in, 2 holds the collected stickers and packages start at 3. Stickers
 * arrive without known local files; `load` looks these up for one panel and has the engine
 * download what is missing. A push about packages leads back to `fetchPackages`.
 */
import type { Sticker } from "../../../bridge/commands/stickers.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../bridge/native.ts";
import { usePushes } from "../../lib/listening.ts";
import { getEmotionData } from "../../lib/message/emotionData.ts";
import { imageLocalPath } from "../../lib/messageAccess/pictures.ts";
import { useMessage } from "../../store/modules/Message.ts";
import {
  type AddItem,
  type BuiltInPannel,
  numbered,
  type StickerPannel,
  StickerStatus,
} from "../../store/modules/message/emotions.ts";

export const COLLECTED = 2;
/**
 * Added to the engine's zero-based package number in `readPackage` and subtracted again in
 * `updateOf`, so both must use the same value.
 */
const FIRST_PACKAGE = 3;
const IMAGES = "./static/image/emotion";

/** Keeps the panels in the store as the engine has them. */
export function usePannels() {
  const store = useMessage();
  const packageCount = () => store.emotions.pannelList.filter(({ index }) => index >= FIRST_PACKAGE).length;

  /** Faces and emoji are shown at once, without waiting for the engine. */
  async function begin(): Promise<void> {
    store.INIT_EMOTION_PANNEL_LIST(builtInPannels());
    const collected = await readCollected();
    if (collected) store.INIT_EMOTION_PANNEL_LIST([collected]);
    await fetchPackages();
  }

  async function fetchPackages(): Promise<void> {
    const { code, data } = await request("conversation/downloadEmotion", { action: "updateAll" });
    // The engine answers with its number of packages. If the store already holds as many, nothing
    // is read again.
    if (code !== 0 || data.result === 0 || data.result === packageCount()) return;
    const packages = await Promise.all(Array.from({ length: data.result }, (_, index) => readPackage(index)));
    // A package that could not be read is left out. If it is not in the store either, the counts
    // still differ and the next call reads the packages again.
    store.INIT_EMOTION_PANNEL_LIST(packages.filter((pannel) => pannel !== undefined));
  }

  async function refreshCollected(): Promise<void> {
    const pannelInfo = await readCollected();
    // After a failed read the panel in the store stays as it is.
    if (pannelInfo) store.UPDATE_EMOTION_STATUS({ pannelIndex: COLLECTED, pannelInfo });
  }

  /** Finds the pictures that are on this machine. The others are fetched when they come into sight. */
  async function load(pannel: StickerPannel): Promise<void> {
    const { index: pannelIndex, emotions } = pannel;
    // Items with a `type`, such as the add tile, have no file to look up. A sticker whose cover
    // differs from its picture gives two requests.
    const files = emotions.flatMap((item) => (item.type ? [] : addressesOf(item).map(pictureRequest)));
    if (files.length === 0) return;
    const setStatus = (status: StickerPannel["status"]) =>
      store.UPDATE_EMOTION_STATUS({ pannelIndex, isPannel: true, status });
    setStatus("loading");
    let found = await request("message/getCachedFile", { files });
    // An entry with an id but no path is not on this machine yet. The engine is then told to
    // download, and the cache is asked a second time for the same files.
    if (found.code === 0 && found.data.files?.some(({ fileId, path }) => fileId && !path)) {
      const wanted = pannelIndex === COLLECTED ? { isCustomer: true as const } : updateOf(pannelIndex);
      await request("conversation/downloadEmotion", wanted);
      found = await request("message/getCachedFile", { files });
    }
    if (found.code === 0) store.UPDATE_EMOTION_LOCAL_PATH(found.data);
    // Also reached when the cache answered with an error code, so that the panel does not stay at
    // "loading".
    setStatus("loadend");
  }

  function hear({ eventName, eventData }: AnyPush): void {
    if (eventName !== "conversation/needDownloadEmotion") return;
    // The push carries its content as JSON text, which has to be parsed before the count can be
    // compared.
    const { result } = JSON.parse(eventData.data) as { result: number };
    if (result > 0 && result !== packageCount()) fetchPackages();
  }

  usePushes(hear);

  return { begin, fetchPackages, refreshCollected, load };
}

/** Cover and full picture, each once. */
export function addressesOf({ coverUrl, emoUrl }: Pick<Sticker, "coverUrl" | "emoUrl">): string[] {
  // The set drops the second address if both are equal, and the filter drops empty ones.
  return [...new Set([coverUrl, emoUrl])].filter(Boolean);
}

const pictureRequest = (imageUrl: string) =>
  ({ fileCacheType: "image", imageUrl, needThumbnail: false, isEmotion: true }) as const;

/**
 * Turns a panel index back into the engine's package number: panel 5 is package 2.
 */
const updateOf = (pannelIndex: number) => ({ action: "update", pageIndex: pannelIndex - FIRST_PACKAGE }) as const;

function builtInPannels(): BuiltInPannel[] {
  const { pindo_emotion, emoji } = getEmotionData();
  const pannel = (groupId: BuiltInPannel["groupId"], index: number, icon: string, emotions: typeof emoji) => ({
    groupId,
    index,
    status: "success" as const,
    emotions,
    groupIconPath: `${IMAGES}/${icon}@2x.png`,
    emojis: Object.entries(emotions).map(([key, value]) => ({ key, value })),
  });
  return [
    pannel("pindo_emotion", 0, "icon_system_emotion", pindo_emotion),
    pannel("emoji", 1, "icon_emoji_emotion", emoji),
  ];
}

async function readCollected(): Promise<StickerPannel | undefined> {
  const { code, data } = await request("conversation/getEmotion", { isCustomer: true });
  if (code !== 0) return undefined;
  const unknown = StickerStatus.unknown;
  // The add tile is put before the stickers as the first item of the panel, and its `type` keeps
  // it out of the lookup in `load`.
  const add: AddItem = { type: "add", emoPath: `${IMAGES}/icon_collection_emotion_add.png`, index: 0, status: unknown };
  const emotions = data.emotions.map((sticker) => ({ ...sticker, status: unknown, index: 0 }));
  return {
    groupId: "collection",
    index: COLLECTED,
    status: "normal",
    groupIconPath: `${IMAGES}/icon_collection_emotion@2x.png`,
    emotions: numbered([add, ...emotions]),
  };
}

/**
 * Package 0 becomes panel 3. Gives undefined if the engine refuses, and `fetchPackages` filters
 * that out.
 */
async function readPackage(pageIndex: number): Promise<StickerPannel | undefined> {
  const { code, data } = await request("conversation/getEmotion", { pageIndex });
  if (code !== 0) return undefined;
  return {
    groupId: data.groupId,
    index: FIRST_PACKAGE + pageIndex,
    status: "normal",
    groupIconPath: await imageLocalPath(data.groupIconUrl, { isEmotion: true }),
    emotions: numbered(data.emotions.map((sticker) => ({ ...sticker, status: StickerStatus.unknown }))),
  };
}
