import { shallowRef } from "vue";
import type { AppContext, DialogOptions, DialogResult } from "../../lib/appHelper.ts";
import { Event } from "../../lib/event.ts";
import { t } from "../../lib/translator.ts";

export interface OpenDialog extends Required<DialogOptions> {
  answer(result: DialogResult): void;
}

/** One at a time: whoever asked before the last one hears nothing any more. */
export const openDialog = shallowRef<OpenDialog>();

export const $dialog: AppContext["$dialog"] = {
  show(options, callback) {
    const { title = "", message = "", buttons = [t("取消"), t("确定")], showClose = false } = options;
    openDialog.value = {
      title,
      message,
      buttons,
      showClose,
      answer(result) {
        $dialog.close();
        callback?.(result);
      },
    };
  },

  close() {
    openDialog.value = undefined;
  },
};

Event.$on("closeAllDialog", $dialog.close);
