import type { CallbackObject } from "./callSpec.ts";
import type { Size } from "./geometry.ts";

/** Web apps say it in words. */
type Flag = boolean | "true";

/** What a dialog shows. All of it may cross to another window. */
export interface DialogOptions {
  /** Other than "none", the row of the check box has its place whether there is a box or not. */
  type?: "none" | "info" | "warning";
  title?: string;
  message?: string;
  /** A second line that can be clicked. */
  subMessage?: string;
  buttons?: readonly string[];
  /** The one button that stands out; else it follows from their number. */
  defaultId?: number;
  /** True disables the button of the same place. */
  buttonsOptions?: readonly boolean[];
  /** What confirming does cannot be undone. */
  isDangerous?: boolean;
  checkText?: string;
  showClose?: Flag;
  showMask?: Flag;
  /** Stays on the screen after an answer. */
  forceVisible?: Flag;
  /** A dialog of its own: no other takes its place. Gone with all others, it counts as closed by the person. */
  partMount?: Flag;
  /** Shown in the dialog window, for windows that are too small. */
  needWin?: boolean;
  isHideFooter?: boolean;
  theme?: "light" | "dark";
  dialogWrapperClass?: string;
  /** The answer comes as the outcome of `show`. */
  needPromise?: boolean;

  // Only dialogs that stand in a view's own template have a size of their own.
  width?: string;
  height?: string;
  noMargin?: boolean;
  minHeight?: string;
  maxHeight?: string;
  bdColor?: string;
  /** The usual size all the same. */
  isFileCheckInfo?: boolean;
  dialogBtnwrapStyle?: string;
}

export type DialogResult =
  | { index: number /** Only where there is a check box. */; checked?: boolean }
  | { close: true }
  | { subMessageClick: true };

/** Has the dialog window ask a person; `answer` comes without a result when nobody was asked. */
export interface DialogQuestion {
  options: DialogOptions;
  answer: CallbackObject;
}

/** What the main window says to the person on behalf of others. */
export type MainWindowDialog = { type: "toast"; tips: string } | { type?: undefined; param: DialogOptions };

/** What pages hear of dialogs. */
export interface DialogPageMessages {
  /** For the dialog window's page: the next question, with its number. */
  showDialogWin: [id: number, options: DialogOptions];
  show_common_dailog_in_main: [dialog: MainWindowDialog];
}

/** From the dialog window's page. `id` is that of the question, as "showDialogWin" has brought it. */
export interface DialogWindowMessages {
  /** The page can be told what to show. */
  dialogWinReady: [];
  /** The dialog is drawn and needs this much room. */
  dialogWinDrawn: [id: number, size: Size];
  dialogWinAnswered: [id: number, result: DialogResult];
}
