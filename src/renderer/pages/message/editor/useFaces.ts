import { onScopeDispose, ref, watch } from "vue";
import type { EmotionChoice } from "../../../components/emotionPicker/choice.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Box } from "./box.ts";
import { pieceOf } from "./faces.ts";

/** The picker above the box. It and its pictures are loaded when somebody wants them. */
export function useFaces(box: () => Box | undefined) {
  const store = useMessage();
  const isShown = ref(false);
  const isLoaded = ref(false);
  /** The desktop's file dialog takes the focus: that is no click elsewhere. */
  const isChoosingFiles = ref(false);

  function hide(): void {
    if (!isChoosingFiles.value) isShown.value = false;
  }

  watch(isShown, (isNow) => {
    isLoaded.value = true;
    if (isNow) addEventListener("click", hide);
    else removeEventListener("click", hide);
  });
  watch(() => store.currentConversationId, hide);
  onScopeDispose(() => removeEventListener("click", hide));

  function insert(choice: EmotionChoice): void {
    box()?.insert([pieceOf(choice)]);
    hide();
  }

  return { isShown, isLoaded, isChoosingFiles, insert };
}
