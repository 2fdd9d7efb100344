import { shallowReactive } from "vue";
import type { AskedDialogs } from "../../../bridge/askedDialogs.ts";
import type { Bounds, Size } from "../../../bridge/geometry.ts";
import type { WindowId } from "../../../bridge/ids.ts";
import {
  ipcGetCurrentIsMainWin,
  ipcGetMainWinId,
  ipcInvokeCurrentWindow,
  ipcInvokeWindow,
} from "../../../bridge/pageHelpers.ts";
import { askInWindow } from "../askingWindows.ts";
import { Event } from "../event.ts";

type Kind = Exclude<keyof AskedDialogs, "showDialog">;
type Answer<Asked extends Kind> = AskedDialogs[Asked]["answer"];

export interface OpenPermissionDialog {
  id: number;
  kind: Kind;
  options: AskedDialogs[Kind]["options"];
  answer(answer?: Answer<Kind>): void;
  answered: Promise<Answer<Kind> | undefined>;
}

/** The dialogs that are open in this page. */
export const permissionDialogs = shallowReactive(new Set<OpenPermissionDialog>());

/** The space between a dialog and the window's edges. */
const MARGIN = 100;
let lastId = 0;

/**
 * Answers nothing when the dialog is closed together with all others. Whoever asks the same again, as a double click does,
 * gets the answer of the dialog that is open.
 */
export function askHere<Asked extends Kind>(
  kind: Asked,
  options: AskedDialogs[Asked]["options"],
): Promise<Answer<Asked> | undefined> {
  const dialog = openDialog(kind, options) ?? showDialog(kind, options);
  return dialog.answered as Promise<Answer<Asked> | undefined>;
}

function openDialog(kind: Kind, options: OpenPermissionDialog["options"]): OpenPermissionDialog | undefined {
  const asked = JSON.stringify(options);
  return [...permissionDialogs].find((dialog) => dialog.kind === kind && JSON.stringify(dialog.options) === asked);
}

function showDialog(kind: Kind, options: OpenPermissionDialog["options"]): OpenPermissionDialog {
  const { promise: answered, resolve } = Promise.withResolvers<Answer<Kind> | undefined>();
  const close = () => dialog.answer();
  const dialog: OpenPermissionDialog = {
    id: ++lastId,
    kind,
    options,
    answer(answer) {
      permissionDialogs.delete(dialog);
      Event.$off("closeAllDialog", close);
      resolve(answer);
    },
    answered,
  };
  Event.$on("closeAllDialog", close);
  permissionDialogs.add(dialog);
  return dialog;
}

/** The place for a dialog of this size. It always fits into the main window. */
export async function placeFor(size: Size, display = 1): Promise<"here" | "main" | "own"> {
  const { width, height } = await ipcInvokeCurrentWindow("getBounds");
  const isSmall = size.width > width - MARGIN || size.height > height - MARGIN;
  if (display === 2 || (display !== 1 && isSmall)) return "own";
  return isSmall && !(await ipcGetCurrentIsMainWin()) ? "main" : "here";
}

export async function askInMain<Asked extends Kind>(
  kind: Asked,
  options: AskedDialogs[Asked]["options"],
): Promise<Answer<Asked> | undefined> {
  const main = await ipcGetMainWinId();
  return main && askInWindow(main, kind, options);
}

/** In the middle of that window, else of this page's own, as far as that leaves it on the screen. */
export async function boundsInMiddle({ width, height }: Size, id?: WindowId): Promise<Bounds> {
  const around = (id && (await ipcInvokeWindow(id, "getBounds"))) || (await ipcInvokeCurrentWindow("getBounds"));
  return {
    x: Math.max(0, Math.round(around.x + Math.max(0, around.width - width) / 2)),
    y: Math.max(0, Math.round(around.y + Math.max(0, around.height - height) / 2)),
    width,
    height,
  };
}
