import { computed, onScopeDispose, ref, shallowRef } from "vue";
import type { Bounds } from "../../../../bridge/geometry.ts";
import { ipcGetGlobalAttr, ipcInvokeCurrentWindow, ipcOnce } from "../../../../bridge/pageHelpers.ts";
import { getHotKeysDisplay } from "../../../lib/hotKeys.ts";
import { useWindowMessage } from "../../../lib/listening.ts";
import { isMac } from "../../../lib/platform.ts";
import { setTaker, takeScreenshot } from "../../../lib/screenshots.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { useAttachments } from "./useAttachments.ts";

/** Inserts screenshots into the open conversation. */
export function useScreenshots(
  { insertPaths }: ReturnType<typeof useAttachments>,
  focus: () => void,
  isInSight: () => boolean,
) {
  const store = useMessage();
  /** The picture of the whole screen, from which a part is chosen inside this window. */
  const screen = shallowRef<{ width: number; height: number; path: string; desktop?: Bounds }>();
  useWindowMessage("SCREENSHOT::OPEN_Linux", (width, height, path, desktop) => {
    screen.value = { width, height, path, desktop };
  });

  useWindowMessage("screenShot", () => {
    screen.value = undefined;
  });

  async function take(hidesWindow = false): Promise<void> {
    const conversation = store.currentConversation;
    const manner = hidesWindow ? "withoutWindow" : (await coversScreen()) ? "insideWindow" : "usual";
    const taking = takeScreenshot(manner);
    const choosing = new Promise<true>((resolve) => ipcOnce("screenshotChosen", () => resolve(true)));
    if (!(await Promise.race([taking, choosing])) || !isInSight()) return;
    focus();
    // The picture belongs where the cursor is now: people write on while it is still being kept.
    insertPaths(async () => {
      const screenshot = await taking;
      return screenshot?.isForChat ? [screenshot.path] : [];
    }, conversation);
  }
  setTaker(() => take());
  onScopeDispose(() => setTaker(undefined));

  const keys = ref("");
  ipcGetGlobalAttr("key_screenshot").then((known) => {
    keys.value ||= known;
  });
  useWindowMessage("screenShortCutRegister", (chosen) => {
    keys.value = chosen;
  });
  const name = computed(() => t("截图 {a}", { a: getHotKeysDisplay(keys.value) }));

  return { take, name, screen };
}

/** On macOS a full-screen window has a space of its own, which no other window can cover. */
async function coversScreen(): Promise<boolean> {
  if (!isMac()) return false;
  const [isMaximized, place] = await Promise.all([
    ipcInvokeCurrentWindow("isMaximized"),
    ipcInvokeCurrentWindow("getBounds"),
  ]);
  return isMaximized === true && (place as Bounds).y === 0;
}
