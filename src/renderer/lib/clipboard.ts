import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { toast } from "./appHelper.ts";
import { error } from "./log.ts";
import { t } from "./translator.ts";

/**
 * Answers whether the text was copied. If not, the person is told, because they would paste something else. The host
 * copies it: for the browser a page needs a permission and the focus, and on a busy machine both may come too late.
 * `marks`, by type, can be read only by pages of the client.
 */
export async function copyText(text: string, marks: Record<string, string> = {}): Promise<boolean> {
  try {
    await ipcInvoke("write_clipboard", text, marks);
    return true;
  } catch (cause) {
    error(`[clipboard] ${cause}`);
    toast(t("复制失败"));
    return false;
  }
}
