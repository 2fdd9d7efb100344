/** Looks at the display as a person does: its windows, their close buttons and their content. */
import { writeFileSync } from "node:fs";
import { promisify } from "node:util";
import { crc32, deflateSync } from "node:zlib";
import type { XClient } from "x11";
import type { Bounds, Point } from "../src/bridge/geometry.ts";
import { commandOf } from "./app.ts";
import { connect } from "./display.ts";

const ANY_BUTTON = 0x1f00;

export interface DesktopWindow {
  id: number;
  title: string;
  bounds: Bounds;
}

/** The windows that a task bar would list. Hidden windows are not included. */
export function listWindows(): Promise<DesktopWindow[]> {
  return onDisplay(async ({ client, root }) => {
    const ids = numbersIn(await property(client, root, "_NET_CLIENT_LIST"));
    return Promise.all(
      ids.map(async (id) => ({
        id,
        title: String(await property(client, id, "_NET_WM_NAME")),
        bounds: await boundsOf(client, root, id),
      })),
    );
  });
}

/** The program to which a window belongs, for the messages of failed tests. */
export function programOf(window: number): Promise<{ pid: number; command: string }> {
  return onDisplay(async ({ client }) => {
    const pid = numbersIn(await property(client, window, "_NET_WM_PID"))[0] ?? 0;
    return { pid, command: commandOf(pid) };
  });
}

/** All windows, from the lowest to the highest. */
export function windowsByHeight(): Promise<number[]> {
  return onDisplay(async ({ client, root }) => numbersIn(await property(client, root, "_NET_CLIENT_LIST_STACKING")));
}

/** The titles of all windows, from the lowest to the highest. */
export async function titlesByHeight(): Promise<string[]> {
  const ids = await windowsByHeight();
  return onDisplay(({ client }) =>
    Promise.all(ids.map(async (id) => String(await property(client, id, "_NET_WM_NAME")))),
  );
}

/** Whether the window is minimised, by itself or together with another one. */
export function isIconic(window: number): Promise<boolean> {
  const iconic = 3;
  return onDisplay(async ({ client }) => numbersIn(await property(client, window, "WM_STATE"))[0] === iconic);
}

/** Asks a window to close, as the close button of a frame or a task bar does. The program may refuse. */
export function askToClose(window: number): Promise<void> {
  return onDisplay(async ({ client, root }) => {
    client.SendClientMessage(root, window, await atom(client, "_NET_CLOSE_WINDOW"), 32, [0, 2, 0, 0, 0]);
  });
}

/** Removes the hints about size and place, as the browser does while it makes a window. */
export function forgetSizeHints(window: number): Promise<void> {
  return onDisplay(async ({ client }) => {
    const [hints, sizeHints] = [await atom(client, "WM_NORMAL_HINTS"), await atom(client, "WM_SIZE_HINTS")];
    client.ChangeProperty(0, window, hints, sizeHints, 32, new Array(18).fill(0));
    await property(client, window, "WM_NORMAL_HINTS"); // answered after the change
  });
}

/**
 * Has a window ask for a frame of the window manager, as the browser sometimes does. Returns a function that tells
 * whether it still asks for one.
 */
export async function askForFrame(window: number): Promise<() => Promise<boolean>> {
  const name = "_MOTIF_WM_HINTS";
  await onDisplay(async ({ client }) => {
    const hints = await atom(client, name);
    client.ChangeProperty(0, window, hints, hints, 32, [2, 0, 1, 0, 0]);
    await property(client, window, name); // answered after the change
  });
  return () => onDisplay(async ({ client }) => (await property(client, window, name)).readUInt32LE(8) === 1);
}

/** Runs `action` while tooltips of the program that owns this window keep appearing. */
export function whileTooltipsAppear(window: number, action: () => Promise<unknown>): Promise<void> {
  return onDisplay(async ({ client, root }) => {
    const [hints, pid] = await Promise.all([atom(client, "_MOTIF_WM_HINTS"), atom(client, "_NET_WM_PID")]);
    const owner = (await property(client, window, "_NET_WM_PID")).readUInt32LE();
    const cardinal = 6;
    const appearing = setInterval(() => {
      const tooltip = client.AllocID();
      client.CreateWindow(tooltip, root, 0, 0, 48, 26, 0, 0, 0, 0, { overrideRedirect: 1 });
      client.ChangeProperty(0, tooltip, pid, cardinal, 32, [owner]);
      client.ChangeProperty(0, tooltip, hints, hints, 32, [2, 0, 0, 0, 0]);
    }, 10);
    await action().finally(() => clearInterval(appearing));
  });
}

/**
 * Gives the hidden windows of the client to the window manager. Returns a function that tells how many have not been
 * taken back yet.
 */
export async function handOutHiddenWindows(): Promise<() => Promise<number>> {
  const treeOf = (client: XClient, window: number) => promisify(client.QueryTree).call(client, window);
  const escaped = await onDisplay(async ({ client, root }) => {
    const hidden: { window: number; home: number }[] = [];
    const unmapped = 0;
    for (const home of (await treeOf(client, root)).children) {
      if ((await promisify(client.GetWindowAttributes).call(client, home)).mapState !== unmapped) continue;
      for (const window of (await treeOf(client, home)).children) {
        // Other programs have hidden windows too.
        if (String(await property(client, window, "WM_CLASS")).includes("Kelvo")) hidden.push({ window, home });
      }
    }
    if (hidden.length === 0) throw new Error("No window is hidden");
    for (const { window } of hidden) client.ReparentWindow(window, root, 0, 0);
    await treeOf(client, root); // answered after all changes
    return hidden;
  });
  return () =>
    onDisplay(async ({ client }) => {
      const trees = await Promise.all(escaped.map(({ window }) => treeOf(client, window)));
      return trees.filter(({ parent }, at) => parent !== escaped[at]!.home).length;
    });
}

/** The browser's own box that is shown while the screen is shared, with a button that ends this. */
export function screenNotice(): Promise<{ isSeen: boolean; end(): Promise<void> }> {
  return onDisplay(async ({ client, root }) => {
    const treeOf = (window: number) => promisify(client.QueryTree).call(client, window);
    const viewable = 2;
    for (const outer of [root, ...(await treeOf(root)).children]) {
      for (const window of (await treeOf(outer)).children) {
        if (!String(await property(client, window, "_NET_WM_NAME")).includes("sharing your screen")) continue;
        const { mapState } = await promisify(client.GetWindowAttributes).call(client, window);
        return { isSeen: mapState === viewable, end: () => pressClose(window) };
      }
    }
    throw new Error("The browser says nothing");
  });
}

const pressClose = (window: number) =>
  onDisplay(async ({ client, root }) => {
    const [protocols, deletion] = await Promise.all([atom(client, "WM_PROTOCOLS"), atom(client, "WM_DELETE_WINDOW")]);
    client.SendClientMessage(window, window, protocols, 32, [deletion, 0, 0, 0, 0], 0);
    await property(client, root, "WM_PROTOCOLS"); // answered after the click, even if the window has closed with it
  });

/** The window that has the keyboard focus according to the window manager. */
export function focusedWindow(): Promise<number> {
  return onDisplay(async ({ client, root }) => (await property(client, root, "_NET_ACTIVE_WINDOW")).readUInt32LE());
}

/**
 * The window that has the keyboard focus according to the display. It may be that of a foreign page inside one of ours.
 */
export function typedInto(): Promise<number> {
  return onDisplay(async ({ client }) => (await promisify(client.GetInputFocus).call(client)).focus);
}

export function isOnAllWorkspaces(window: number): Promise<boolean> {
  return onDisplay(
    async ({ client }) => (await property(client, window, "_NET_WM_DESKTOP")).readUInt32LE() === 2 ** 32 - 1,
  );
}

/** Whether task bars mark the window because it wants attention. */
export function isUrgent(window: number): Promise<boolean> {
  return onDisplay(async ({ client }) => {
    const state = await property(client, window, "_NET_WM_STATE");
    const mark = await atom(client, "_NET_WM_STATE_DEMANDS_ATTENTION");
    return numbersIn(state).includes(mark);
  });
}

export function currentWorkspace(): Promise<number> {
  return onDisplay(async ({ client, root }) => (await property(client, root, "_NET_CURRENT_DESKTOP")).readUInt32LE());
}

/** Changes the workspace, as the desktop's own switch does. */
export function goToWorkspace(workspace: number): Promise<void> {
  return onDisplay(async ({ client, root }) => {
    client.SendClientMessage(root, root, await atom(client, "_NET_CURRENT_DESKTOP"), 32, [workspace, 0]);
  });
}

/** Changes the name of the window manager and returns the old one. */
export function renameWindowManager(name: string): Promise<string> {
  return onDisplay(async ({ client, root }) => {
    const [title, text] = await Promise.all([atom(client, "_NET_WM_NAME"), atom(client, "UTF8_STRING")]);
    const manager = (await property(client, root, "_NET_SUPPORTING_WM_CHECK")).readUInt32LE();
    const before = String(await property(client, manager, "_NET_WM_NAME"));
    client.ChangeProperty(0, manager, title, text, 8, name);
    await property(client, manager, "_NET_WM_NAME"); // answered after the change
    return before;
  });
}

/** Whether a click at this point would reach a menu. */
export function isMenuAt({ x, y }: Point): Promise<boolean> {
  return onDisplay(async ({ client, root }) => {
    const { child } = await promisify(client.TranslateCoordinates).call(
      client,
      root,
      root,
      Math.round(x),
      Math.round(y),
    );
    return child !== 0 && isMenu(client, child);
  });
}

/** Whether a menu is open. Only then it gets the keys. */
export function isMenuShown(): Promise<boolean> {
  return onDisplay(async ({ client, root }) => {
    const viewable = 2;
    for (const window of (await promisify(client.QueryTree).call(client, root)).children) {
      if (!(await isMenu(client, window))) continue;
      if ((await promisify(client.GetWindowAttributes).call(client, window)).mapState === viewable) return true;
    }
    return false;
  });
}

async function isMenu(client: XClient, window: number): Promise<boolean> {
  const type = await property(client, window, "_NET_WM_WINDOW_TYPE");
  return type.length === 4 && type.readUInt32LE() === (await atom(client, "_NET_WM_WINDOW_TYPE_POPUP_MENU"));
}

/** Whether any key or pointer button is pressed. */
export function isAnythingHeld(): Promise<boolean> {
  return onDisplay(async ({ client, root }) => {
    const keys = await promisify(client.QueryKeymap).call(client);
    const { keyMask } = await promisify(client.QueryPointer).call(client, root);
    return keys.some(Boolean) || (keyMask & ANY_BUTTON) !== 0;
  });
}

/** The colour of a pixel, such as "#00ff00". */
export function colourAt({ x, y }: Point): Promise<string> {
  return onDisplay(async ({ client, root }) => {
    const { data } = await promisify(client.GetImage).call(client, 2, root, x, y, 1, 1, 0xffffffff);
    return `#${data.readUIntLE(0, 3).toString(16).padStart(6, "0")}`;
  });
}

/** Writes a picture of the whole display to a PNG file. */
export function takeScreenshot(file: string): Promise<void> {
  return onDisplay(async ({ client, root, width, height }) => {
    const { data } = await promisify(client.GetImage).call(client, 2, root, 0, 0, width, height, 0xffffffff);
    writeFileSync(file, png(data, width, height));
  });
}

interface OpenDisplay {
  client: XClient;
  root: number;
  width: number;
  height: number;
}

async function onDisplay<T>(action: (display: OpenDisplay) => Promise<T>): Promise<T> {
  const { client, screen } = await connect();
  const { root, pixel_width: width, pixel_height: height } = screen[0]!;
  client.on("error", () => {}); // if a window closes meanwhile, only the request for it fails
  try {
    return await action({ client, root, width, height });
  } finally {
    client.terminate();
  }
}

const numbersIn = (data: Buffer) => Array.from({ length: data.length / 4 }, (_, at) => data.readUInt32LE(at * 4));

const atom = (client: XClient, name: string) => promisify(client.InternAtom).call(client, false, name);

async function property(client: XClient, window: number, name: string): Promise<Buffer> {
  const anyType = 0;
  const { data } = await promisify(client.GetProperty).call(
    client,
    0,
    window,
    await atom(client, name),
    anyType,
    0,
    4096,
  );
  return data;
}

async function boundsOf(client: XClient, root: number, window: number): Promise<Bounds> {
  const [{ width, height }, { destX: x, destY: y }] = await Promise.all([
    promisify(client.GetGeometry).call(client, window),
    promisify(client.TranslateCoordinates).call(client, window, root, 0, 0),
  ]);
  return { x, y, width, height };
}

/**
 * Makes a PNG. `pixels` has four bytes for each point: blue, green, red and an unused one, which is the format of our X
 * servers.
 */
function png(pixels: Buffer, width: number, height: number): Buffer {
  const rows = Buffer.alloc((width * 3 + 1) * height);
  let at = 0;
  for (let pixel = 0; pixel < width * height; pixel++) {
    if (pixel % width === 0) rows[at++] = 0; // each row begins with the number of its filter, 0 for none
    rows.writeUIntBE(pixels.readUIntLE(pixel * 4, 3), at, 3);
    at += 3;
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2], 8); // 8 bits for each colour, no transparency
  const signature = Buffer.from("\x89PNG\r\n\x1a\n", "latin1");
  return Buffer.concat([
    signature,
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(rows)),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(type), data]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  sum.writeUInt32BE(crc32(content));
  return Buffer.concat([length, content, sum]);
}
