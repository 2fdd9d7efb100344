import type { Sticker } from "./commands/stickers.ts";

/** A face or an emoji, with its picture and its name or character. */
export interface FaceChoice {
  key: string;
  value: string;
  type: FaceGroup;
  groupId: FaceGroup;
}

export type FaceGroup = "pindo_emotion" | "emoji";

export interface StickerChoice extends Sticker {
  /** Paths of the full picture and of its preview on this machine. */
  srcDyna: string;
  srcCove: string;
  type: string;
  groupId: string;
}

export type EmotionChoice = FaceChoice | StickerChoice;

export const isFaceChoice = (choice: EmotionChoice): choice is FaceChoice => "value" in choice;
