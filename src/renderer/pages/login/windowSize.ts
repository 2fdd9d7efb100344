import type { Bounds } from "../../../bridge/geometry.ts";
import { ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";
import { SIGN_IN_SIZE } from "../../../common/layout.ts";

const SIZE = [SIGN_IN_SIZE.width, SIGN_IN_SIZE.height];

/** Small, in the middle, and nothing that could change it. */
export async function toSignInSize(): Promise<void> {
  const { width, height } = (await ipcInvokeMainWindow("getBounds")) as Bounds;
  // From one step to the next it stays where its person has put it.
  if (width !== SIGN_IN_SIZE.width || height !== SIGN_IN_SIZE.height) await shrink();
  await ipcInvokeMainWindow({ setResizable: false });
}

async function shrink(): Promise<void> {
  await ipcInvokeMainWindow({ setResizable: true, unmaximize: [], setFullScreen: false });
  // One after the other: the window manager refuses a size below the smallest that it knows of.
  await ipcInvokeMainWindow({ setMinimumSize: SIZE });
  await ipcInvokeMainWindow({ setSize: SIZE });
  await ipcInvokeMainWindow({ center: ["own"] });
}
