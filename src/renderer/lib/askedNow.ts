import type { AskedDialog, DialogOptions } from "../../bridge/dialog.ts";
import { hasJustWritten } from "./lastDone.ts";

/**
 * To be called where a dialog is asked for, before it goes to the window that shows it: only here is known what the
 * person has done last. To write asks for no dialog, so one that opens then comes late, or by itself.
 */
export const askedNow = <Options extends object>(
  options: Options & Pick<DialogOptions, "isExpected">,
): Options & Pick<AskedDialog, "isExpected"> => ({ ...options, isExpected: options.isExpected ?? !hasJustWritten() });
