/*
 * Takes screenshots on request or by shortcut, and keeps the button's name in step with the
 * shortcut in force. `take` gives the box the focus before it inserts a picture meant for the
 * chat.
 */
import { computed, ref } from "vue";
import { ipcGetGlobalAttr } from "../../../../bridge/pageHelpers.ts";
import { getHotKeysDisplay } from "../../../lib/hotKeys.ts";
import { useWindowMessage } from "../../../lib/listening.ts";
import { takeScreenshot } from "../../../lib/screenshots.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { useAttachments } from "./useAttachments.ts";

/** Parts of the screen for the open conversation. */
export function useScreenshots({ insertPaths }: ReturnType<typeof useAttachments>, focus: () => void) {
  const store = useMessage();

  async function take(hidesWindow = false): Promise<void> {
    const conversation = store.currentConversation;
    const screenshot = await takeScreenshot(hidesWindow);
    // Without a screenshot the focus stays where it was.
    if (!screenshot) return;
    focus();
    if (screenshot.isForChat) insertPaths([screenshot.path], "", conversation);
  }
  // Wrapped, so that what the message carries is not taken for `hidesWindow`.
  useWindowMessage("screenshotShortCutInvoke", () => take());

  const keys = ref("");
  ipcGetGlobalAttr("key_screenshot").then((known) => {
    // The answer may come after a newly registered shortcut; `||=` then keeps the newer one.
    keys.value ||= known;
  });
  useWindowMessage("screenShortCutRegister", (chosen) => {
    keys.value = chosen;
  });
  const name = computed(() => t("截图 {a}", { a: getHotKeysDisplay(keys.value) }));

  return { take, name };
}
