/*
 * Lets the person choose picture files in a system dialog and hands them one after another to the
 * store as stickers. The outcome of each picture goes to the caller's `tell`, except that a file
 * over the size limit opens a dialog.
 */
import { ref } from "vue";
import { ipcInvoke } from "../../../bridge/pageHelpers.ts";
import { LARGEST_STICKER, MB } from "../../../common/limits.ts";
import { appHelper } from "../../lib/appHelper.ts";
import { t } from "../../lib/translator.ts";
import { useMessage } from "../../store/modules/Message.ts";

const LONGEST_SIDE = 300;
const PICTURES = { name: "Images", extensions: ["jpg", "jpeg", "png", "gif", "bmp"] };

/** Adds pictures from this computer to the person's stickers. */
export function useCollecting(tell: (notice: string) => void) {
  const store = useMessage();
  const isChoosing = ref(false);

  async function collect(): Promise<void> {
    isChoosing.value = true;
    // Cleared as soon as the dialog is closed, also when the call fails, so the flag does not
    // cover the adding that follows.
    const chosen = await choose().finally(() => {
      isChoosing.value = false;
    });
    for (const path of chosen) await add(path);
  }

  async function add(path: string): Promise<void> {
    const { width, height } = await ipcInvoke("parseImageWH", path);
    if (width <= 0 || height <= 0) return tell(t("添加表情错误"));
    // Only shrinks: 600 by 400 gives the scale 0.5 and thus 300 by 200, while smaller pictures
    // keep their size.
    const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
    const answer = await store.addCollectionEmotion({
      path,
      width: Math.round(width * scale),
      height: Math.round(height * scale),
      isStatic: !path.toLowerCase().endsWith(".gif"),
    });
    if (!answer.errorSize) return tell(answer.code === 0 ? t("添加成功") : answer.status);
    const message = t("图片大小超过{a}M限制", { a: LARGEST_STICKER / MB });
    appHelper.getContext().dialog.show({ title: t("提示"), message, buttons: [t("确定")] });
  }

  return { isChoosing, collect };
}

async function choose(): Promise<string[]> {
  const param = { properties: ["openFile" as const, "multiSelections" as const], filters: [PICTURES] };
  const answer = await ipcInvoke("invoke_dailog", { mothed: "showOpenDialog", param });
  // An answer without `filePaths` counts as an empty choice, so `collect` adds nothing.
  return answer && "filePaths" in answer ? answer.filePaths : [];
}
