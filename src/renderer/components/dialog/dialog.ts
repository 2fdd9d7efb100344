import { shallowReactive } from "vue";
import type { DialogOptions, DialogResult } from "../../../bridge/dialog.ts";
import type { WindowId } from "../../../bridge/ids.ts";
import type { AppContext } from "../../lib/appHelper.ts";
import { askedNow } from "../../lib/askedNow.ts";
import { answerWindows, askInWindow } from "../../lib/askingWindows.ts";
import { Event } from "../../lib/event.ts";
import { dialogBox } from "../dialogWindow/dialogBox.ts";
import { applyOptions, type DialogState, freshState, isSet } from "./dialogState.ts";

type OnResult = (result: DialogResult) => void;

export interface OpenDialog {
  id: number;
  state: DialogState;
  onResult?: OnResult;
  /** Somebody waits for the answer, also when the dialog is taken away. */
  isAwaited?: boolean;
}

/** In the order in which they lie above each other. */
export const openDialogs = shallowReactive<Set<OpenDialog>>(new Set());

let lastId = 0;

/** The page's own dialog, which is replaced by the next one that a person asks for. All others are independent. */
let own: OpenDialog | undefined;

/** Once set, it also applies to later dialogs of the page. */
let dialogWrapperClass = "";

export const $dialog: AppContext["$dialog"] = {
  async show(given = {}, callback, targetWindowId, signal) {
    if (targetWindowId) return showElsewhere(targetWindowId, given, callback);
    const options = askedNow(given);
    // An unexpected one stands above a question that somebody is about to answer, and waits until it is read itself.
    if (options.isExpected) $dialog.close();
    const answered = Promise.withResolvers<DialogResult>();
    const shown: OpenDialog = {
      id: ++lastId,
      state: applyOptions({ ...freshState(), dialogWrapperClass }, options),
      onResult(result) {
        callback?.(result);
        if (!("subMessageClick" in result)) answered.resolve(result);
      },
      isAwaited: options.needPromise,
    };
    if (options.isExpected) own = shown;
    dialogWrapperClass = shown.state.dialogWrapperClass;
    openDialogs.add(shown);
    signal?.addEventListener("abort", () => openDialogs.delete(shown));
    return options.needPromise ? answered.promise : undefined;
  },

  close() {
    if (own && openDialogs.has(own)) takeAway([own]);
  },
};

export const dialog: AppContext["dialog"] = {
  show(options = {}, callback, windowId) {
    if (options.needWin) dialogBox.show(options, callback);
    else if (!isSet(options.partMount)) $dialog.show(options, callback, windowId);
    else if (windowId) showElsewhere(windowId, options, callback);
    else
      openDialogs.add({
        id: ++lastId,
        state: applyOptions(freshState(), askedNow(options)),
        onResult: callback,
        isAwaited: true,
      });
  },

  closeAll: () => Event.$emit("closeAllDialog"),
};

Event.$on("closeAllDialog", () => takeAway([...openDialogs]));

/** For whoever waits for the answer this counts as cancelled by the person. */
function takeAway(dialogs: OpenDialog[]): void {
  for (const dialog of dialogs) openDialogs.delete(dialog);
  for (const { isAwaited, onResult } of dialogs) if (isAwaited) onResult?.({ close: true });
}

async function showElsewhere(id: WindowId, options: DialogOptions, callback?: OnResult): Promise<undefined> {
  const result = await askInWindow(id, "showDialog", askedNow(options));
  if (result || isSet(options.partMount)) callback?.(result ?? { close: true });
}

/** Shows dialogs for other windows. Each is independent, so that none replaces another. */
export function showForOthers(): void {
  answerWindows(
    "showDialog",
    (options) => new Promise((answer) => dialog.show({ ...options, partMount: true, needWin: false }, answer)),
  );
}
