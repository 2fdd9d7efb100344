import { nextTick, ref } from "vue";
import type { DialogResult } from "../../../bridge/dialog.ts";
import { ipcFunctionWarp, ipcInvoke } from "../../../bridge/pageHelpers.ts";
import type { AppContext } from "../../lib/appHelper.ts";
import { askedNow } from "../../lib/askedNow.ts";
import { isSet } from "../dialog/dialogState.ts";

/** The number of this page's questions in the dialog window. While there are any, the page is blocked. */
export const openQuestions = ref(0);

export const dialogBox: AppContext["dialogBox"] = {
  show(given, callback) {
    const options = askedNow(given);
    openQuestions.value++;
    const answered = async (result?: DialogResult) => {
      openQuestions.value--;
      await nextTick(); // the page is usable again after this
      if (result || isSet(options.partMount)) callback?.(result ?? { close: true });
    };
    ipcInvoke("show_dialog_win", { options, answer: ipcFunctionWarp(answered) });
  },

  hideAllWindow: () => void ipcInvoke("hide_all_dialog_wins"),
};
