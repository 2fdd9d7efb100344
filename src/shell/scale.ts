import { setTimeout as sleep } from "node:timers/promises";
import type { Bounds, Display, Point, Size } from "../bridge/geometry.ts";
import type { DevTools } from "./devtools.ts";
import { scaled } from "./displays.ts";
import type { WindowSystem } from "./windowSystem.ts";

/**
 * Under X11 the browser has one scale for all displays. Pages and the host count in its units, X in pixels. Known once
 * the displays have been read.
 */
export let scaleFactor = 0;

export const toPixels = <Given extends Size | Point | Partial<Bounds>>(given: Given) => scaled(given, scaleFactor);
export const toUnits = <Given extends Point | Bounds>(given: Given) => scaled(given, 1 / scaleFactor);

/** `session` is that of a page which has time to answer. */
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

/** The first page is just being replaced when the browser starts, and the question with it. */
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
