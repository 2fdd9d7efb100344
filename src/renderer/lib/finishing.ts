import { ref, watch } from "vue";
import { ipcInvoke, ipcSend } from "../../bridge/pageHelpers.ts";
import { appHelper, toast } from "./appHelper.ts";
import { askBeforeClosing } from "./closing.ts";

/** How many things go on that somebody has begun in this window, such as forwarding to several chats. */
const running = ref(0);
let isClosed = false;
/** Whether somebody has closed this window, or is in another one: then nobody expects a question here. */
export const hasTurnedAway = (): boolean => isClosed || globalThis.document?.hasFocus() === false;

/** What somebody has begun comes to its end, also if they close the window or quit meanwhile. */
export async function finish<Result>(begin: () => Promise<Result>): Promise<Result> {
  if (running.value++ === 0) ipcSend("isFinishing", true);
  return begin().finally(() => {
    if (--running.value === 0) ipcSend("isFinishing", false);
  });
}

/** For all windows but the main one. One that is closed too early is only hidden, until everything has ended. */
export function closeWhenFinished(): void {
  const goesOn = () => running.value > 0;
  function hide(): void {
    isClosed = true;
    appHelper.getContext().dialog.closeAll(); // nobody could answer
    ipcSend("workOnHidden");
  }
  const { close } = askBeforeClosing(goesOn, hide, { isKept: true });
  watch(goesOn, (goes) => !goes && isClosed && close());
}

/** Tells how something has ended: in the main window, if somebody has closed this one meanwhile. */
export function tellEnd(tips: string): void {
  if (isClosed) ipcInvoke("show_common_dailog_in_main", { type: "toast", tips });
  else toast(tips);
}
