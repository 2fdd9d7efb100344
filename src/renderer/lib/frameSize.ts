import type { Bounds } from "../../bridge/geometry.ts";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeMainWindow } from "../../bridge/pageHelpers.ts";
import type { HomeBounds } from "../../bridge/sharedData.ts";
import { defaultValue } from "../../common/layout.ts";
import { pageResized } from "./drawing.ts";

const { width: leastWidth, height: leastHeight } = defaultValue.mainWinSize;
const FIRST_SIZE = { width: 1000, height: 710 };

/** Restores the last size and position of the window after a sign-in. */
export async function toFrameSize(): Promise<void> {
  const saved = await ipcGetGlobalAttr("homeWinBounds");
  const isMaximized = saved?.unmaximized !== undefined || (saved !== null && (await fillsWorkArea(saved)));
  const { width = 0, height = 0, x, y } = placeOf(saved, isMaximized);
  const size = {
    width: Math.min(width >= leastWidth ? width : FIRST_SIZE.width, screen.availWidth),
    height: Math.min(height >= leastHeight ? height : FIRST_SIZE.height, screen.availHeight),
  };
  const bounds = Number.isInteger(x) && Number.isInteger(y) ? { ...size, x: x!, y: y! } : undefined;
  const resized = pageResized();
  await ipcInvokeMainWindow({ setResizable: true });
  if (bounds) {
    await ipcInvoke("invoke_set_bounds_on_mult_displays", bounds, { insideScreen: true });
  } else {
    await ipcInvokeMainWindow({ setSize: [size.width, size.height] });
    await ipcInvokeMainWindow({ center: ["own"] });
  }
  await ipcInvokeMainWindow({ setMinimumSize: [leastWidth, leastHeight] });
  if (isMaximized) await ipcInvokeMainWindow("maximize");
  await resized;
}

/** Old clients stored only the size of the screen for a maximised window, so its earlier size is unknown. */
function placeOf(saved: HomeBounds | null, isMaximized: boolean): Partial<Bounds> {
  return saved?.unmaximized ?? (isMaximized ? {} : (saved ?? {}));
}

/** On Windows, the bounds of a maximised window include its invisible borders. */
async function fillsWorkArea({ x, y, width, height }: Bounds): Promise<boolean> {
  const isNear = (a: number, b: number) => Math.abs(a - b) < 10;
  return (await ipcInvoke("get_screens")).some(
    ({ workArea: area }) => area.width === width && area.height === height && isNear(area.x, x) && isNear(area.y, y),
  );
}
