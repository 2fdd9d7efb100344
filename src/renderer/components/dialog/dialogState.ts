import type { DialogOptions } from "../../../bridge/dialog.ts";
import { t } from "../../lib/translator.ts";

/** The state from which a dialog is drawn. */
export interface DialogState
  extends Required<Omit<DialogOptions, "defaultId" | "isExpected" | "needPromise" | "needWin" | "isAboutOther">> {
  defaultId: number | undefined;
  isExpected: boolean | undefined;
}

export const freshState = (): DialogState => ({
  type: "none",
  title: "",
  message: "",
  subMessage: "",
  buttons: [t("取消"), t("确定")],
  defaultId: undefined,
  buttonsOptions: [],
  isDangerous: false,
  isExpected: undefined,
  checkText: "",
  showClose: false,
  showMask: false,
  forceVisible: false,
  partMount: false,
  isHideFooter: false,
  theme: "light",
  dialogWrapperClass: "",
  width: "380px",
  height: "160px",
  noMargin: false,
  minHeight: "",
  maxHeight: "",
  bdColor: "",
  isFileCheckInfo: false,
  dialogBtnwrapStyle: "",
});

/** Changes the options of an open dialog. Some options that are not given keep their value. */
export function applyOptions(state: DialogState, options: DialogOptions): DialogState {
  return {
    title: options.title ?? "",
    checkText: options.checkText ?? "",
    isDangerous: options.isDangerous ?? false,
    isExpected: options.isExpected,
    noMargin: options.noMargin ?? false,
    minHeight: options.minHeight ?? "",
    maxHeight: options.maxHeight ?? "",
    isHideFooter: options.isHideFooter ?? false,
    theme: options.theme ?? "light",
    dialogBtnwrapStyle: options.dialogBtnwrapStyle ?? "",
    showClose: isSet(options.showClose),
    showMask: isSet(options.showMask),
    forceVisible: isSet(options.forceVisible),
    partMount: isSet(options.partMount),

    type: options.type || state.type,
    width: options.width || state.width,
    height: options.height || state.height,
    message: options.message || state.message,
    subMessage: options.subMessage || state.subMessage,
    isFileCheckInfo: options.isFileCheckInfo || state.isFileCheckInfo,
    buttons: options.buttons || state.buttons,
    dialogWrapperClass: options.dialogWrapperClass || state.dialogWrapperClass,
    bdColor: options.bdColor || state.bdColor,

    defaultId: options.defaultId ?? state.defaultId,
    buttonsOptions: options.buttonsOptions ?? state.buttonsOptions,
  };
}

export const isSet = (flag: DialogOptions["showClose"]): boolean => flag === true || flag === "true";

export interface DialogButton {
  index: number;
  label: string;
  type: "primary" | "normal" | "danger";
  disabled: boolean;
}

export function buttonsOf({ buttons, defaultId, buttonsOptions, isDangerous }: DialogState): DialogButton[] {
  const standsOut = (index: number) => {
    if (defaultId !== undefined) return index === defaultId;
    return buttons.length > 2 ? index < buttons.length - 1 : index === buttons.length - 1;
  };
  return buttons.map((label, index) => ({
    index,
    label,
    type: standsOut(index) ? (isDangerous ? "danger" : "primary") : "normal",
    disabled: Boolean(buttonsOptions[index]),
  }));
}

/** The button that Enter presses. None if there are more than two. */
export function enterButton(buttons: DialogButton[]): DialogButton | undefined {
  const button = buttons.length <= 2 ? buttons.at(-1) : undefined;
  return button?.disabled ? undefined : button;
}
