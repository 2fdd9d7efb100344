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

/** What the page's root offers to code that is no component and therefore cannot import it. */
export interface AppContext {
  /** The page's own dialog. The next one takes its place, and whoever asked before hears nothing any more. */
  $dialog: {
    /** With another window's id the dialog shows there. Has an outcome only with `needPromise`. */
    show(options?: DialogOptions, callback?: OnResult, targetWindowId?: WindowId): Promise<DialogResult | undefined>;
    close(): void;
  };
  /** Chooses where a dialog shows by its options. */
  dialog: {
    show(options?: DialogOptions, callback?: OnResult, windowId?: WindowId): void;
    closeAll(): void;
  };
  /** For windows too small for a dialog: one window shows the dialogs of all, one after the other. */
  dialogBox: {
    show(options: DialogOptions, callback?: OnResult): void;
    /** Also those that other windows wait for. Nobody gets an answer. */
    hideAllWindow(): void;
  };
  $toast(options: ToastOptions): void;
  /** What follows the name of somebody from another unit. */
  unitName(user: Partial<Pick<UserRecord, "unitName">>): string;
}

let context: AppContext;

export const appHelper = {
  init(root: AppContext): void {
    context = root;
  },
  getContext: (): AppContext => context,

  /** Told by the main window, asked by any. */
  enterHome: (isEntered: boolean) => ipcSetGlobalAttr("isEnteredHome", isEntered),
  isEnteredHome: async () => (await ipcGetGlobalAttr("isEnteredHome")) === true,

  quit: () => ipcSend("mQuit"),

  /** Puts the values in the places of "{0}", "{1}" … */
  stringFormat: (template: string, values: unknown[]) =>
    template.replace(/\{(\d+)\}/g, (place, at) => String(values[at] ?? place)),
};

/** A dialog of this page, with what the person answers. */
export const ask = (options: DialogOptions): Promise<DialogResult | undefined> =>
  context.$dialog.show({ ...options, needPromise: true });

/** For two buttons, of which the second goes on. */
export async function agrees(options: DialogOptions): Promise<boolean> {
  const answer = await ask({ type: "info", title: t("提示"), buttons: [t("取消"), t("确定")], ...options });
  return answer !== undefined && "index" in answer && answer.index === 1;
}

/** A line that shows for a moment and asks nothing. */
export const toast = (tips: string): void => context.$toast({ tips });
export const toastFailure = (tips: string): void => context.$toast({ tips, iconSrc: "/static/image/icons/failed.svg" });
