export interface StickerCommands {
  "conversation/getEmotion": {
    args: { pageIndex: number } | { isCustomer: true };
    /** `groupId` is empty for the person's own stickers. */
    data: { groupId: string; groupIconUrl: string; emotions: Sticker[] };
  };
  /** When it is refused, `result` says why: 23 it is there already, 24 there are too many. */
  "conversation/editEmotion": {
    args:
      | { action: "upload"; path: string; width: number; height: number; isStatic: boolean }
      | { action: "delete"; path: string; collectionId: string };
    data: { emotions?: Sticker[]; result?: number };
  };
  /** `result` is the number of sticker packages. */
  "conversation/downloadEmotion": {
    args: { action: "updateAll" } | { action: "update"; pageIndex: number } | { isCustomer: true };
    data: { result: number };
  };
}

export interface Sticker {
  emoUrl: string;
  coverUrl: string;
  fileId: string;
  collectionId: string;
  desc: string;
  width: number;
  height: number;
}
