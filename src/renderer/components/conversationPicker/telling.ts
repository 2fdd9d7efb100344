/*
 * Asks with a preset title and buttons, waits, and drops the answer.
 */
import type { DialogOptions } from "../../../bridge/dialog.ts";
import { ask } from "../../lib/appHelper.ts";
import { t } from "../../lib/translator.ts";

/** Says why something is not possible. */
export async function tell(message: string, options: DialogOptions = {}): Promise<void> {
  // Spread last, so that callers can replace each preset.
  await ask({ type: "info", title: t("提示"), message, buttons: [t("取消"), t("确定")], ...options });
}
