import { ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";

const SIZE = [300, 420];

/** Small, in the middle, and nothing that could change it. */
export async function toSignInSize(): Promise<void> {
  await ipcInvokeMainWindow({ setResizable: true, unmaximize: [], setFullScreen: false });
  // One after the other: the window manager refuses a size below the smallest that it knows of.
  await ipcInvokeMainWindow({ setMinimumSize: SIZE });
  await ipcInvokeMainWindow({ setSize: SIZE });
  await ipcInvokeMainWindow("center");
  await ipcInvokeMainWindow({ setResizable: false });
}
