import { setTimeout as sleep } from "node:timers/promises";
import type { Composite, Render, XClient, XDisplay } from "x11";
import type { CaptureSource } from "../bridge/captureSources.ts";
import type { Bounds, Size } from "../bridge/geometry.ts";
import { isWayland } from "./desktopScreen.ts";
import { monitorsOf } from "./monitors.ts";
import { pictureOfPixels, pngOf } from "./screenPicture.ts";
import { ALL_PLANES, ATOM, Z_PIXMAP } from "./x11Codes.ts";
import { ask, connectToDisplay, internAtoms, readNumbers, readText, type XWindow } from "./xConnection.ts";

/** Twice the size in which lists show the pictures, so that they are sharp on displays with a high resolution. */
const LARGEST_PICTURE: Size = { width: 320, height: 180 };
/** The time for a program to draw the parts of its window that were covered by others. */
const PAINTED_AFTER_MS = 80;

const VIEWABLE = 2;
const AUTOMATIC = 0;
const WITH_CHILDREN = 1;
const COPY = 1;
const OVER = 3;
const DEPTH = 24;
const COLOURS = { red_mask: 0xff0000, green_mask: 0xff00, blue_mask: 0xff };

const ICON_SIDE = 96;
/** The largest number of points that is read for all sizes of a program's icon together. */
const LARGEST_ICONS = 1024 * 1024;

/** Something that the display has drawn, and the part of it that becomes the picture. */
interface Drawn {
  drawable: number;
  visual: number;
  area: Bounds;
}

/** Lists all screens, then the windows of all other programs. Pictures are made separately by `drawCaptureSource`. */
export function listCaptureSources(asker: XWindow): Promise<CaptureSource[]> {
  return onOwnConnection(async (display) => {
    const { client: x } = display;
    const root = rootOf(display);
    const [monitors, atoms] = await Promise.all([monitorsOf(display), internAtoms(x)]);
    const screens = monitors.map(({ id }, index) => ({
      id: `screen:${id}:0`,
      display_id: String(id),
      name: `Screen ${id}`,
      type: "screen" as const,
      index,
      imgUrl: "",
    }));
    const windows = (await readNumbers(x, root, atoms._NET_CLIENT_LIST)).filter((window) => window !== asker);
    const found = await Promise.all(
      windows.map(async (window) => {
        const kinds = await readNumbers(x, window, atoms._NET_WM_WINDOW_TYPE);
        const { _NET_WM_WINDOW_TYPE_DESKTOP, _NET_WM_WINDOW_TYPE_DOCK } = atoms;
        if (kinds.includes(_NET_WM_WINDOW_TYPE_DESKTOP) || kinds.includes(_NET_WM_WINDOW_TYPE_DOCK)) return [];
        const name =
          (await readText(x, window, atoms._NET_WM_NAME)) ||
          (await readText(x, window, ATOM.WM_NAME)) ||
          // A window without a title is named after its program, because its picture alone may not tell it from others.
          (await readText(x, window, atoms.WM_CLASS)).split("\0").findLast(Boolean) ||
          "";
        return [{ id: `window:${window}:0`, display_id: "", name, type: "window" as const, imgUrl: "" }];
      }),
    );
    return [...screens, ...found.flat()];
  });
}

/** The picture of a screen or window as PNG, or nothing if it no longer exists or cannot be drawn. */
export async function drawCaptureSource(id: string): Promise<Buffer | undefined> {
  const [type, number] = id.split(":");
  return onOwnConnection(async (display) => {
    // After a failed request the display goes on with the next ones, and the picture would be empty.
    const failed = new Promise<undefined>((resolve) => display.client.on("error", () => resolve(undefined)));
    const draw = type === "screen" ? drawScreen(display, Number(number)) : drawWindow(display, Number(number));
    return Promise.race([draw, failed]);
  }).catch(() => undefined);
}

async function drawScreen(display: XDisplay, id: number): Promise<Buffer | undefined> {
  const monitor = (await monitorsOf(display)).find((monitor) => monitor.id === id);
  if (!monitor || isWayland()) return undefined;
  const drawable = rootOf(display);
  const { visual } = await attributesOf(display.client, drawable);
  return drawSmall(display, { drawable, visual, area: monitor.bounds });
}

async function drawWindow(display: XDisplay, window: XWindow): Promise<Buffer | undefined> {
  const { client: x } = display;
  const { visual, mapState } = await attributesOf(x, window);
  if (mapState !== VIEWABLE) return drawIcon(x, window);
  const composite = await ask<Composite>((reply) => x.require("composite", reply));
  // The display keeps the whole window in memory until this connection ends, also the parts that other windows cover.
  composite.RedirectWindow(window, AUTOMATIC);
  await sleep(PAINTED_AFTER_MS);
  const drawable = x.AllocID();
  composite.NameWindowPixmap(window, drawable);
  const { width, height } = await ask<Size>((reply) => x.GetGeometry(drawable, reply));
  return drawSmall(display, { drawable, visual, area: { x: 0, y: 0, width, height } });
}

/** Has the display reduce the picture, because a full one would take long to transfer and to convert. */
async function drawSmall(display: XDisplay, { drawable, visual, area }: Drawn): Promise<Buffer> {
  const { client: x } = display;
  const render = await ask<Render>((reply) => x.require("render", reply));
  const by = Math.max(1, area.width / LARGEST_PICTURE.width, area.height / LARGEST_PICTURE.height);
  const size = { width: Math.max(1, Math.round(area.width / by)), height: Math.max(1, Math.round(area.height / by)) };
  const [whole, small, pixels] = [x.AllocID(), x.AllocID(), x.AllocID()];
  render.CreatePicture(whole, drawable, render.findVisualFormat(visual) ?? render.rgb24, {
    subwindowMode: WITH_CHILDREN,
  });
  render.SetPictureTransform(whole, [by, 0, area.x, 0, by, area.y, 0, 0, 1]);
  // Each point of the small picture is the average of a square of the large one.
  const side = Math.round(by);
  render.SetPictureFilter(whole, "convolution", [side, side, ...Array(side * side).fill(1 / side ** 2)]);
  x.CreatePixmap(pixels, rootOf(display), DEPTH, size.width, size.height);
  render.CreatePicture(small, pixels, render.rgb24);
  // The background for windows with transparent edges.
  render.FillRectangles(COPY, small, [1, 1, 1, 1], [0, 0, size.width, size.height]);
  render.Composite(OVER, whole, 0, small, 0, 0, 0, 0, 0, 0, size.width, size.height);
  const { data } = await ask<{ data: Buffer }>((reply) =>
    x.GetImage(Z_PIXMAP, pixels, 0, 0, size.width, size.height, ALL_PLANES, reply),
  );
  return pictureOfPixels(data, size, COLOURS);
}

/** The icon of a minimised window, because most desktops do not draw such a window at all. */
async function drawIcon(x: XClient, window: XWindow): Promise<Buffer | undefined> {
  const { _NET_WM_ICON } = await internAtoms(x);
  const icons = iconsIn(await readNumbers(x, window, _NET_WM_ICON, LARGEST_ICONS));
  const [icon] = icons.sort((a, b) => Math.abs(a.width - ICON_SIDE) - Math.abs(b.width - ICON_SIDE));
  if (!icon) return undefined;
  const { width, height, points } = icon;
  const rows = Buffer.alloc((width * 3 + 1) * height);
  points.forEach((point, at) => {
    const opacity = (point >>> 24) / 255;
    const onWhite = (shift: number) => Math.round(((point >>> shift) & 255) * opacity + 255 * (1 - opacity));
    rows.set([16, 8, 0].map(onWhite), at * 3 + Math.floor(at / width) + 1);
  });
  return pngOf(rows, icon);
}

/** The icons in a window's property: for each size its width, its height and the points. */
function iconsIn(numbers: number[]): (Size & { points: number[] })[] {
  const icons = [];
  for (let at = 0; at + 2 < numbers.length; ) {
    const [width = 0, height = 0] = numbers.slice(at, at + 2);
    const end = at + 2 + width * height;
    if (width === 0 || height === 0 || end > numbers.length) break;
    icons.push({ width, height, points: numbers.slice(at + 2, end) });
    at = end;
  }
  return icons;
}

const rootOf = ({ screen }: XDisplay): XWindow => screen[0]?.root ?? 0;

const attributesOf = (x: XClient, window: XWindow) =>
  ask<{ visual: number; mapState: number }>((reply) => x.GetWindowAttributes(window, reply));

async function onOwnConnection<T>(use: (display: XDisplay) => Promise<T>): Promise<T> {
  const display = await connectToDisplay();
  try {
    return await use(display);
  } finally {
    display.client.terminate();
  }
}
