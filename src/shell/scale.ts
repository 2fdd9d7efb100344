import { setTimeout as sleep } from "node:timers/promises";
import type { Bounds, Display, Point, Size } from "../bridge/geometry.ts";
import type { DevTools } from "./devtools.ts";
import { scaled } from "./displays.ts";
import type { WindowSystem } from "./windowSystem.ts";

/**
 * The browser's scale factor. Under X11 it is the same for all displays. Pages and the host use the browser's units, X
 * uses pixels. It is 0 until the displays have been read.
 */
export let scaleFactor = 0;

export const toPixels = <Given extends Size | Point | Partial<Bounds>>(given: Given) => scaled(given, scaleFactor);
export const toUnits = <Given extends Point | Bounds>(given: Given) => scaled(given, 1 / scaleFactor);

/** Reads displays and scale factor. `session` must belong to a page that can answer. */
export async function readDisplays(system: WindowSystem, devtools: DevTools, session: string): Promise<Display[]> {
  const [found, pixelRatio] = await Promise.all([system.displays(), pixelRatioOf(devtools, session)]);
  scaleFactor = pixelRatio;
  return found.map(({ id, bounds, workArea }) => ({
    id,
    bounds: toUnits(bounds),
    workArea: toUnits(workArea),
    scaleFactor,
  }));
}

/**
 * Resolves when the browser has another scale than the one that was read last. Some desktops change it without a change
 * of displays or panels.
 */
export async function scaleChange(devtools: DevTools, session: string): Promise<void> {
  const expression = `new Promise((changed) => {
    if (devicePixelRatio !== ${scaleFactor}) changed();
    else matchMedia("(resolution: ${scaleFactor}dppx)").addEventListener("change", () => changed(), { once: true });
  })`;
  await devtools.send("Runtime.evaluate", { expression, awaitPromise: true }, session);
}

/**
 * The number of pixels for each unit of the browser. Asked again after a failure, because the first page is replaced
 * while the browser starts.
 */
async function pixelRatioOf(devtools: DevTools, session: string): Promise<number> {
  const expression = { expression: "devicePixelRatio", returnByValue: true };
  for (let left = 100; ; left--) {
    try {
      const { result } = await devtools.send("Runtime.evaluate", expression, session);
      return Number(result.value);
    } catch (error) {
      if (left === 0) throw error;
      await sleep(5);
    }
  }
}
