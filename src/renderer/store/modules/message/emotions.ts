/*
 * Keeps the panels of the sticker picker and a map of local picture files in `state.emotions`, and
 * changes them by putting new objects in place of the old. `INIT_EMOTION_PANNEL_LIST` merges whole
 * panels by group id; later changes to stickers go through `changeStickers`, which passes over the
 * built-in panels. `addCollectionEmotion` is the path that reaches outside the page: it checks the
 * size, uploads the picture, looks for a local copy and hands the sticker to `ADD_EMOTION`.
 */
import type { Sticker } from "../../../../bridge/commands/stickers.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import { ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { StickerRefusal } from "../../../../common/codes/message.ts";
import { LARGEST_STICKER } from "../../../../common/limits.ts";
import { fileInLocal } from "../../../lib/filePathUtil.ts";
import type { EmotionTable } from "../../../lib/message/emotionData.ts";
import { imageLocalPath } from "../../../lib/messageAccess/pictures.ts";
import { t } from "../../../lib/translator.ts";
import type { MessageState } from "./state.ts";

interface Pannel {
  groupId: string;
  /** Its number among the tabs: 0 faces, 1 emoji, 2 collected stickers, from 3 on packages. */
  index: number;
  groupIconPath: string;
}

export interface BuiltInPannel extends Pannel {
  groupId: "pindo_emotion" | "emoji";
  status: "success";
  emotions: EmotionTable;
  /** The table in its order, by picture and name. */
  emojis: { key: string; value: string }[];
}

export interface StickerPannel extends Pannel {
  status: "normal" | "loading" | "loadend";
  emotions: (StickerItem | AddItem)[];
}

interface Item {
  index: number;
  status: StickerStatus;
}

/**
 * The optional `type` that can only be undefined lets a test of `item.type` tell a sticker from
 * the adding entry, also for the compiler.
 */
export type StickerItem = Sticker & Item & { type?: undefined };
/** The first entry of the collected stickers, which adds another one. */
export type AddItem = Item & { type: "add"; emoPath: string };

export const StickerStatus = { unknown: 0, downloading: 1, ready: 2, nothingToDownload: 3 } as const;
export type StickerStatus = (typeof StickerStatus)[keyof typeof StickerStatus];

export type EmotionPannel = BuiltInPannel | StickerPannel;

export interface Emotions {
  pannelList: readonly EmotionPannel[];
  /** Local files, by the address of each picture. */
  filePathMap: Readonly<Record<string, string>>;
}

type StatusUpdate = { pannelIndex: number } & (
  | { isPannel: true; status: StickerPannel["status"] }
  | { pannelInfo: StickerPannel }
  | { emotionIndex: number; status: StickerStatus }
);

interface Picture {
  path: string;
  size?: number;
  width: number;
  height: number;
  isStatic: boolean;
}

type Collected = { errorSize: true } | { errorSize?: undefined; code: number; result: number | ""; status: string };

const COLLECTION = "collection";

export const noEmotions = (): Emotions => ({ pannelList: [], filePathMap: {} });

/**
 * Only built-in panels have the status "success", so the status is enough to tell the kinds apart.
 * A sticker panel given that status would be passed over by `changeStickers`.
 */
export const isStickerPannel = (pannel: EmotionPannel | undefined): pannel is StickerPannel =>
  pannel !== undefined && pannel.status !== "success";

/**
 * Sets `index` to the place in the list, on copies. It has to run after each insertion or removal:
 * when the second of three entries goes, the third changes from 2 to 1.
 */
export const numbered = <Entry extends object>(emotions: Entry[]): (Entry & { index: number })[] =>
  emotions.map((emotion, index) => ({ ...emotion, index }));

/** The tabs of the picker, with their faces and stickers. */
export function emotionMutations(state: MessageState) {
  const change = (part: Partial<Emotions>) => {
    state.emotions = { ...state.emotions, ...part };
  };

  /**
   * A package that could not be read is missing from the list, so a tab is found by its number and not by its place.
   */
  function changeStickers(isMeant: (pannel: StickerPannel) => boolean, part: (of: StickerPannel) => object) {
    const pannelList = state.emotions.pannelList.map((pannel) =>
      isStickerPannel(pannel) && isMeant(pannel) ? { ...pannel, ...part(pannel) } : pannel,
    );
    change({ pannelList });
  }

  function INIT_EMOTION_PANNEL_LIST(pannels: EmotionPannel[]): void {
    const list = [...state.emotions.pannelList];
    for (const pannel of pannels) {
      // Ids are compared as text, so 7 and "7" are the same group.
      const at = list.findIndex(({ groupId }) => String(groupId) === String(pannel.groupId));
      // A panel that is already listed takes over only the new `emotions`; its number, icon and
      // status stay as they were.
      if (at < 0) list.push(pannel);
      else list[at] = { ...list[at], emotions: pannel.emotions } as EmotionPannel;
    }
    // New panels were appended, so sorting by number brings them to their place: with 2 and 4
    // listed, a new 3 ends up between them.
    change({ pannelList: list.toSorted((one, other) => one.index - other.index) });
  }

  function ADD_EMOTION({ type, emotion }: { type: string; emotion: Sticker & { srcCove: string } }): void {
    // The map's key is the picture's address, or the file id when the address is empty.
    // `addCollectionEmotion` chooses in the same way when it looks for the local copy.
    const address = emotion.emoUrl || emotion.fileId;
    if (address) change({ filePathMap: { ...state.emotions.filePathMap, [address]: emotion.srcCove } });
    const added = { ...emotion, status: StickerStatus.unknown };
    // Inserting at place 1 keeps the adding entry in front: add, a becomes add, new, a, numbered
    // 0, 1, 2. In an empty list the sticker simply becomes the first entry.
    changeStickers(
      ({ groupId }) => groupId === type,
      ({ emotions }) => ({ emotions: numbered(emotions.toSpliced(1, 0, { ...added, index: 1 })) }),
    );
  }

  function DELETE_CUSTOM_EMOTION({ pannelIndex, collectionId }: { pannelIndex: number; collectionId: string }): void {
    // The adding entry has a `type` and no collection id, so it can never be deleted here.
    const isGone = (item: StickerItem | AddItem) => !item.type && String(item.collectionId) === String(collectionId);
    changeStickers(
      ({ index }) => index === pannelIndex,
      ({ emotions }) => ({ emotions: numbered(emotions.filter((item) => !isGone(item))) }),
    );
  }

  function UPDATE_EMOTION_LOCAL_PATH({ files }: { files?: { fileId: string; path: string }[] }): void {
    const found = (files ?? []).filter(({ fileId, path }) => fileId && path);
    // Without a usable pair of id and path the state is not replaced, so nothing that watches it
    // is set off.
    if (found.length === 0) return;
    // If a file id occurs twice, the later path wins. A path for which `fileInLocal` gives null or
    // undefined is kept as it came.
    const places = Object.fromEntries(found.map(({ fileId, path }) => [fileId, fileInLocal(path) ?? path]));
    change({ filePathMap: { ...state.emotions.filePathMap, ...places } });
  }

  function UPDATE_EMOTION_STATUS(update: StatusUpdate): void {
    changeStickers(
      ({ index }) => index === update.pannelIndex,
      ({ emotions }) => {
        // This form must be told apart first, because the update of a single sticker has a
        // `status` too, with another meaning.
        if ("isPannel" in update) return { status: update.status };
        if ("pannelInfo" in update) {
          // The given list is taken over only if its length differs. With equal lengths the panel
          // keeps its own entries, and with them the download status of each sticker.
          return update.pannelInfo.emotions.length === emotions.length ? {} : { emotions: update.pannelInfo.emotions };
        }
        // `emotionIndex` is compared with the place in the list, not with the item's `index`
        // field. A place outside the list changes no sticker.
        const { emotionIndex, status } = update;
        return { emotions: emotions.map((item, at) => (at === emotionIndex ? { ...item, status } : item)) };
      },
    );
  }

  /** Adds a picture to the person's own stickers. */
  async function addCollectionEmotion({ path, size, width, height, isStatic }: Picture): Promise<Collected> {
    // The file is looked at only when the caller gives no size. If that yields nothing either, the
    // size counts as 0 and passes the check below.
    const bytes = size ?? (await ipcInvoke("look_at_files", [path]))[0]?.size ?? 0;
    if (bytes > LARGEST_STICKER) return { errorSize: true };
    const answer = await request("conversation/editEmotion", { action: "upload", width, height, path, isStatic });
    const { code, data } = answer;
    if (code !== 0) {
      // A failure may come without a reason; the empty text then leads to the general message in
      // `refusal`.
      const result = data?.result ?? "";
      return { code, result, status: refusal(result) };
    }
    // Only the first sticker of the answer is added. If there is none, the call still reports
    // success and the list stays unchanged.
    const [emotion] = data.emotions ?? [];
    if (emotion) {
      const address = emotion.emoUrl || emotion.fileId;
      // When no local copy of the uploaded sticker is found, the picture the person chose is shown
      // in its place.
      const picture = (await imageLocalPath(address, { isEmotion: true })) || (fileInLocal(path) ?? "");
      ADD_EMOTION({ type: COLLECTION, emotion: { ...emotion, srcCove: picture } });
    }
    return { code, result: "", status: t("已添加") };
  }

  return {
    INIT_EMOTION_PANNEL_LIST,
    ADD_EMOTION,
    DELETE_CUSTOM_EMOTION,
    UPDATE_EMOTION_LOCAL_PATH,
    UPDATE_EMOTION_STATUS,
    addCollectionEmotion,
  };
}

function refusal(result: number | ""): string {
  if (result === StickerRefusal.isThere) return t("此表情已存在");
  if (result === StickerRefusal.full) return t("添加表情个数达到最大值，请删除部分后重新添加");
  return t("添加表情错误");
}
