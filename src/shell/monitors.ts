import type { XDisplay, Xinerama } from "x11";
import type { Bounds, Display, Size } from "../bridge/geometry.ts";
import { ask } from "./xConnection.ts";

export type Monitor = Omit<Display, "scaleFactor">;

/**
 * The monitors as set up on the desktop, the primary one first. The window manager gives one work area for all of them,
 * as four numbers.
 */
export async function readMonitors(xinerama: Xinerama | undefined, screen: Size, area: number[]): Promise<Monitor[]> {
  const whole = { x: 0, y: 0, ...screen };
  const [x = 0, y = 0, width = 0, height] = area;
  const workArea = height === undefined ? whole : { x, y, width, height };
  const found = xinerama && (await ask<Bounds[]>((reply) => xinerama.QueryScreens(reply)).catch(() => undefined));
  const monitors = found?.length ? found : [whole];
  return monitors.map((bounds, at) => ({ id: at + 1, bounds, workArea: intersection(bounds, workArea) ?? bounds }));
}

/** The monitors without a work area, for callers that do not need it. */
export async function monitorsOf({ client: x, screen }: XDisplay): Promise<Monitor[]> {
  const [{ pixel_width: width = 0, pixel_height: height = 0 } = {}] = screen;
  const xinerama = await ask<Xinerama>((reply) => x.require("xinerama", reply)).catch(() => undefined);
  return readMonitors(xinerama, { width, height }, []);
}

function intersection(a: Bounds, b: Bounds): Bounds | undefined {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : undefined;
}
