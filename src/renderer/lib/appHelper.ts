import { ipcGetGlobalAttr, ipcSend, ipcSetGlobalAttr } from "../../bridge/pageHelpers.ts";

export interface DialogOptions {
  title?: string;
  message?: string;
  /** The last one confirms. */
  buttons?: string[];
  showClose?: boolean;
}

export type DialogResult = { index: number } | { close: true };

export interface ToastOptions {
  tips: string;
  iconSrc?: string;
}

/** What the page's root offers to code that is no component and therefore cannot import it. */
export interface AppContext {
  $dialog: {
    show(options: DialogOptions, callback?: (result: DialogResult) => void): void;
    close(): void;
  };
  $toast(options: ToastOptions): void;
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
