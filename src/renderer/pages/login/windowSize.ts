import type { Size } from "../../../bridge/geometry.ts";
import { ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";
import { SIGN_IN_SIZE } from "../../../common/layout.ts";

/** Small, in the middle, and nothing that could change it. */
export async function toSignInSize(size: Size = SIGN_IN_SIZE): Promise<void> {
  const { width, height } = await ipcInvokeMainWindow("getBounds");
  // From one step to the next it stays where its person has put it.
  if (width !== size.width || height !== size.height) await resize(size);
  await ipcInvokeMainWindow({ setResizable: false });
}

async function resize({ width, height }: Size): Promise<void> {
  await ipcInvokeMainWindow({ setResizable: true, unmaximize: [], setFullScreen: false });
  // One after the other: the window manager refuses a size below the smallest that it knows of.
  await ipcInvokeMainWindow({ setMinimumSize: [width, height] });
  await ipcInvokeMainWindow({ setSize: [width, height] });
  await ipcInvokeMainWindow({ center: ["own"] });
}
