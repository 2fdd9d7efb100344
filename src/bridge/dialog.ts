import type { CallbackObject } from "./callSpec.ts";
import type { Size } from "./geometry.ts";

/** Web applications pass a text instead of a boolean. */
type Flag = boolean | "true";

/** The content of a dialog. It can be sent to another window. */
export interface DialogOptions {
  /** With any type but "none" there is room for a check box, even if there is no box. */
  type?: "none" | "info" | "warning";
  title?: string;
  message?: string;
  /** A second line, which can be clicked. */
  subMessage?: string;
  buttons?: readonly string[];
  /** The number of the highlighted button. Without it the number of buttons decides. */
  defaultId?: number;
  /** True disables the button at the same place. */
  buttonsOptions?: readonly boolean[];
  /** The action behind the dialog cannot be undone. */
  isDangerous?: boolean;
  checkText?: string;
  showClose?: Flag;
  showMask?: Flag;
  /**
   * Somebody has just asked for the dialog. So Enter answers it, its window comes to the front, and the dialog before
   * goes away. One that comes late or by itself does none of this, because they may be writing. To be given only where
   * it is known: otherwise `askedNow` decides.
   */
  isExpected?: boolean;
  /** The dialog stays open after an answer. */
  forceVisible?: Flag;
  /**
   * The dialog is not replaced by the next one. When all dialogs are closed together, this counts as cancelled by the
   * person.
   */
  partMount?: Flag;
  /** Shown in the dialog window, because the asking window is too small. */
  needWin?: boolean;
  /** In the dialog window: the asking window is not brought to the front, because the dialog is about another one. */
  isAboutOther?: boolean;
  isHideFooter?: boolean;
  theme?: "light" | "dark";
  dialogWrapperClass?: string;
  /** `show` returns a promise of the answer. */
  needPromise?: boolean;

  // Only for dialogs in a view's own template.
  width?: string;
  height?: string;
  noMargin?: boolean;
  minHeight?: string;
  maxHeight?: string;
  bdColor?: string;
  /** The dialog keeps the usual size. */
  isFileCheckInfo?: boolean;
  dialogBtnwrapStyle?: string;
}

/** A dialog on its way to the window that shows it. */
export type AskedDialog = DialogOptions & { isExpected: boolean };

export type DialogResult =
  | { index: number /** Only where there is a check box. */; checked?: boolean }
  | { close: true }
  | { subMessageClick: true };

/** A question for the dialog window. `answer` is called without a result when nobody was asked. */
export interface DialogQuestion {
  options: AskedDialog;
  answer: CallbackObject;
}

/** What the main window shows on behalf of other windows. */
export type MainWindowDialog = { type: "toast"; tips: string } | { type?: undefined; param: AskedDialog };

/** What pages hear of dialogs. */
export interface DialogPageMessages {
  /** For the page of the dialog window: the next question, with its number. */
  showDialogWin: [id: number, options: AskedDialog];
  show_common_dailog_in_main: [dialog: MainWindowDialog];
}

/** From the page of the dialog window. `id` is the number that "showDialogWin" has given. */
export interface DialogWindowMessages {
  /** The page is loaded and can show a question. */
  dialogWinReady: [];
  /** The dialog is drawn and needs this much room. */
  dialogWinDrawn: [id: number, size: Size];
  dialogWinAnswered: [id: number, result: DialogResult];
}
