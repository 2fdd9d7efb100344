/*
 * Keeps the state of the emotion picker and puts its choices into the box. While `isShown` is
 * true, a click or Escape that reaches the window hides the picker; so does a change of
 * conversation or a choice. `isLoaded` turns true at the first showing and stays so, which keeps
 * the picker from being loaded anew.
 */
import { ref, watch } from "vue";
import { type EmotionChoice, isFaceChoice } from "../../../components/emotionPicker/choice.ts";
import { embed, type Piece } from "../../../lib/content/content.ts";
import { stickerPiece } from "../../../lib/content/embeds.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Box } from "./box.ts";

/** The picker above the box. It and its pictures are loaded when somebody wants them. */
export function useFaces(box: () => Box | undefined) {
  const store = useMessage();
  const isShown = ref(false);
  const isLoaded = ref(false);
  /** The desktop's file dialog takes the focus: that is no click elsewhere. */
  const isChoosingFiles = ref(false);

  function hide(): void {
    // Each way of hiding comes through here, so none of them closes the picker while the file
    // dialog is open.
    if (!isChoosingFiles.value) isShown.value = false;
  }

  watch(isShown, (isNow, _, onCleanup) => {
    if (!isNow) return;
    isLoaded.value = true;
    // Passed as the listeners' options for its `signal`: one abort removes both, on hiding as well
    // as when the scope ends.
    const listening = new AbortController();
    addEventListener("click", hide, listening);
    // During composition Escape belongs to the input method.
    addEventListener("keydown", ({ key, isComposing }) => key === "Escape" && !isComposing && hide(), listening);
    onCleanup(() => listening.abort());
  });
  watch(() => store.currentConversationId, hide);

  function insert(choice: EmotionChoice): void {
    box()?.insert([pieceOf(choice)]);
    hide();
  }

  return { isShown, isLoaded, isChoosingFiles, insert };
}

function pieceOf(choice: EmotionChoice): Piece {
  if (isFaceChoice(choice)) {
    const { value, key: src, type, groupId } = choice;
    return embed("emotion", { value, src, type, groupId });
  }
  const { desc: name, srcDyna, srcCove, fileId, type, groupId, collectionId: emotionId, width, height } = choice;
  // The moving picture is preferred; the cover stands in when there is none.
  return stickerPiece({ name, src: srcDyna || srcCove, fileId, type, groupId, emotionId, width, height });
}
