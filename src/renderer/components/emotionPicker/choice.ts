import type { BuiltInPannel, StickerItem } from "../../store/modules/message/emotions.ts";

/** A face or an emoji: its picture and its name or character. */
export interface FaceChoice {
  key: string;
  value: string;
  type: BuiltInPannel["groupId"];
  groupId: BuiltInPannel["groupId"];
}

export type StickerChoice = Omit<StickerItem, "type"> & {
  /** Where full picture and cover lie on this machine. */
  srcDyna: string;
  srcCove: string;
  type: string;
  groupId: string;
};

export type EmotionChoice = FaceChoice | StickerChoice;

export const isFaceChoice = (choice: EmotionChoice): choice is FaceChoice => "value" in choice;
