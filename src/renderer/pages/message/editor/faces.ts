/*
 * Turns a choice from the emotion picker into an embed piece: faces become `emotion` embeds,
 * everything else `emotionCustom` embeds with their measurements as strings.
 */
import { ContentType } from "../../../../common/codes/message.ts";
import { type EmotionChoice, isFaceChoice } from "../../../components/emotionPicker/choice.ts";
import { embed, type Piece } from "../../../lib/content/content.ts";

const UNNAMED = "customEmotion";

/** What the picker offers, as it stands in the text. */
export function pieceOf(choice: EmotionChoice): Piece {
  if (isFaceChoice(choice)) {
    const { value, key: src, type, groupId } = choice;
    return embed("emotion", { value, src, type, groupId });
  }
  const { desc, srcDyna, srcCove, fileId, type, groupId, collectionId: emotionId, width, height } = choice;
  // An empty description counts as a missing one, so `alt` and `value` always have words to show
  // when the picture can't be loaded.
  const name = desc || UNNAMED;
  return embed("emotionCustom", {
    ...{ contentType: String(ContentType.EMOTION), alt: name, value: name, src: srcDyna || srcCove },
    ...{ fileId, type, groupId, emotionId, width: String(width), height: String(height) },
  });
}
