import type { Size } from "../../../bridge/geometry.ts";
import { ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";
import { SIGN_IN_SIZE } from "../../../common/layout.ts";
import { pageResized } from "../../lib/drawing.ts";

/** Makes the window small, centred and of fixed size. */
export async function toSignInSize(size: Size = SIGN_IN_SIZE): Promise<void> {
  const { width, height } = await ipcInvokeMainWindow("getBounds");
  // Between steps the window stays where the person has moved it.
  if (width !== size.width || height !== size.height) await resize(size);
  await ipcInvokeMainWindow({ setResizable: false });
}

async function resize({ width, height }: Size): Promise<void> {
  const resized = pageResized();
  await ipcInvokeMainWindow({ setResizable: true, unmaximize: [], setFullScreen: false });
  // One after the other, because window managers refuse a size below the minimum that they know.
  await ipcInvokeMainWindow({ setMinimumSize: [width, height] });
  await ipcInvokeMainWindow({ setSize: [width, height] });
  await ipcInvokeMainWindow({ center: ["own"] });
  await resized;
}
