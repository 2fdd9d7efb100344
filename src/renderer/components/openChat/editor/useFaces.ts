import { ref, shallowRef, watch } from "vue";
import { type EmotionChoice, isFaceChoice } from "../../../../bridge/emotions.ts";
import { embed, type Piece } from "../../../lib/content/content.ts";
import { stickerPiece } from "../../../lib/content/embeds.ts";
import { isForInputMethod } from "../../../lib/keyboard.ts";
import { useWindowMessage } from "../../../lib/listening.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Box } from "./box.ts";

/** The picker for emoji and stickers above the text box. It is loaded when it is first opened. */
export function useFaces(box: () => Box | undefined, isInSight: () => boolean) {
  const store = useMessage();
  const isShown = ref(false);
  const isLoaded = ref(false);
  /** The desktop's file dialog takes the focus, which must not close the picker. */
  const isChoosingFiles = ref(false);

  /** The button that has opened the picker by a key, and gets the focus back. A click leaves the focus in the text. */
  const opener = shallowRef<HTMLElement>();

  function toggle(): void {
    opener.value = document.querySelector<HTMLElement>("button:focus") ?? undefined;
    isShown.value = !isShown.value;
  }

  function hide(): void {
    if (!isChoosingFiles.value) isShown.value = false;
  }

  function dismiss(event: KeyboardEvent): void {
    if (event.key !== "Escape" || isForInputMethod(event)) return;
    opener.value?.focus();
    hide();
  }

  watch(isShown, (isNow, _, onCleanup) => {
    if (!isNow) return;
    isLoaded.value = true;
    const listening = new AbortController();
    addEventListener("click", hide, listening);
    addEventListener("keydown", dismiss, listening);
    onCleanup(() => listening.abort());
  });
  watch(() => store.currentConversationId, hide);

  function insert(choice: EmotionChoice): void {
    box()?.insert([pieceOf(choice)]);
    hide();
  }
  /** A choice made in the picker's own window, which this window has opened. */
  useWindowMessage("emojiSelect", (choice) => isInSight() && insert(choice));

  return { isShown, isLoaded, isChoosingFiles, opener, toggle, insert };
}

function pieceOf(choice: EmotionChoice): Piece {
  if (isFaceChoice(choice)) {
    const { value, key: src, type, groupId } = choice;
    return embed("emotion", { value, src, type, groupId });
  }
  const { desc: name, srcDyna, srcCove, fileId, type, groupId, collectionId: emotionId, width, height } = choice;
  return stickerPiece({ name, src: srcDyna || srcCove, fileId, type, groupId, emotionId, width, height });
}
