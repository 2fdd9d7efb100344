import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";
import { defaultValue } from "../../../common/layout.ts";

const { width: leastWidth, height: leastHeight } = defaultValue.mainWinSize;
const FIRST_SIZE = { width: 1000, height: 710 };

/** The size and place that the window had when it was last used like this. */
export async function initWindowSize(): Promise<void> {
  const { width = 0, height = 0, x, y } = (await ipcGetGlobalAttr("homeWinBounds")) ?? {};
  const size = {
    width: Math.min(width >= leastWidth ? width : FIRST_SIZE.width, screen.availWidth),
    height: Math.min(height >= leastHeight ? height : FIRST_SIZE.height, screen.availHeight),
  };
  await ipcInvokeMainWindow({ setResizable: true });
  if (Number.isInteger(x) && Number.isInteger(y)) {
    const bounds = { ...size, x: x!, y: y! };
    await ipcInvoke("invoke_set_bounds_on_mult_displays", bounds, { insideScreen: true });
  } else {
    await ipcInvokeMainWindow({ setSize: [size.width, size.height] });
    await ipcInvokeMainWindow("center");
  }
  await ipcInvokeMainWindow({ setMinimumSize: [leastWidth, leastHeight] });
  await ipcInvokeMainWindow("show");
}
