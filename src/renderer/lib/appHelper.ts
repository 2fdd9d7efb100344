import type { DialogOptions, DialogResult } from "../../bridge/dialog.ts";
import type { WindowId } from "../../bridge/ids.ts";
import { ipcGetGlobalAttr, ipcSend, ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";
import type { UserRecord } from "../../bridge/people.ts";
import { t } from "./translator.ts";

type OnResult = (result: DialogResult) => void;

export interface ToastOptions {
  tips: string;
  iconSrc?: string;
}

/** Parts of the page's root that code outside of components needs and cannot import. */
export interface AppContext {
  /**
   * The page's own dialog. The next one that a person asks for replaces it. The earlier callback is not called then, but
   * whoever waits for a promise learns that the dialog was closed.
   */
  $dialog: {
    /**
     * With another window's id the dialog is shown there. Answers only with `needPromise`. `signal` takes the dialog
     * away without an answer.
     */
    show(
      options?: DialogOptions,
      callback?: OnResult,
      targetWindowId?: WindowId,
      signal?: AbortSignal,
    ): Promise<DialogResult | undefined>;
    close(): void;
  };
  /** Decides by the options where a dialog is shown. */
  dialog: {
    show(options?: DialogOptions, callback?: OnResult, windowId?: WindowId): void;
    closeAll(): void;
  };
  /** One dialog window for all windows that are too small. It shows one dialog after the other. */
  dialogBox: {
    show(options: DialogOptions, callback?: OnResult): void;
    /** Also closes dialogs of other windows. Nobody gets an answer. */
    hideAllWindow(): void;
  };
  $toast(options: ToastOptions): void;
  /** The text after the name of a person from another unit. */
  unitName(user: Partial<Pick<UserRecord, "unitName">>): string;
}

let context: AppContext;

export const appHelper = {
  init(root: AppContext): void {
    context = root;
  },
  getContext: (): AppContext => context,

  /** Set by the main window, read by all. */
  enterHome: (isEntered: boolean) => ipcSetGlobalAttr("isEnteredHome", isEntered),
  isEnteredHome: async () => (await ipcGetGlobalAttr("isEnteredHome")) === true,

  quit: () => ipcSend("mQuit"),

  /** Replaces "{0}", "{1}" and so on by the values. */
  stringFormat: (template: string, values: unknown[]) =>
    template.replace(/\{(\d+)\}/g, (place, at) => String(values[at] ?? place)),
};

/** Shows a dialog in this page and answers what the person has chosen. */
export const ask = (options: DialogOptions): Promise<DialogResult | undefined> =>
  context.$dialog.show({ ...options, needPromise: true });

/** For a dialog with two buttons: true for the second one. */
export async function agrees(options: DialogOptions): Promise<boolean> {
  const answer = await ask({ type: "info", title: t("提示"), buttons: [t("取消"), t("确定")], ...options });
  return answer !== undefined && "index" in answer && answer.index === 1;
}

/** Shows a line for a moment. */
export const toast = (tips: string): void => context.$toast({ tips });
export const toastFailure = (tips: string): void => context.$toast({ tips, iconSrc: "/static/image/icons/failed.svg" });
