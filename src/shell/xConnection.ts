/*
 * Turns the callback requests of the x11 client into promises. Each request goes through `ask`,
 * which rejects on an error. Callers connect first, then pass the display's client to the other
 * functions, naming properties by numbers such as those from `internAtoms`.
 */
import x11, { type Reply, type XClient, type XDisplay } from "x11";

export type XWindow = number;

const ATOMS = [
  "_MOTIF_WM_HINTS",
  "WM_STATE",
  "WM_CHANGE_STATE",
  "WM_CLASS",
  "WM_NORMAL_HINTS",
  "_NET_ACTIVE_WINDOW",
  "_NET_CLIENT_LIST",
  "_NET_CURRENT_DESKTOP",
  "_NET_SUPPORTING_WM_CHECK",
  "_NET_WM_ICON",
  "_NET_WM_NAME",
  "_NET_WM_STATE",
  "_NET_WM_STATE_FULLSCREEN",
  "_NET_WM_STATE_HIDDEN",
  "_NET_WM_STATE_MAXIMIZED_VERT",
  "_NET_WM_STATE_MAXIMIZED_HORZ",
  "_NET_WM_STATE_ABOVE",
  "_NET_WM_STATE_SKIP_TASKBAR",
  "_NET_WM_STATE_STICKY",
  "_NET_WM_STATE_DEMANDS_ATTENTION",
  "_NET_WM_USER_TIME",
  "_NET_WM_PID",
  "_NET_WM_DESKTOP",
  "_NET_WM_WINDOW_TYPE",
  "_NET_WM_WINDOW_TYPE_DESKTOP",
  "_NET_WM_WINDOW_TYPE_DOCK",
  "_NET_WORKAREA",
  "_SCREENSAVER_STATUS",
] as const;
export type Atoms = Record<(typeof ATOMS)[number], number>;

export const ask = <T>(request: (reply: Reply<T>) => void): Promise<T> =>
  new Promise((resolve, reject) => request((error, value) => (error ? reject(error) : resolve(value))));

export async function connectToDisplay(): Promise<XDisplay> {
  const display = await ask<XDisplay>((reply) => x11.createClient({}, reply));
  // Node throws when an "error" event has no listener, so even an empty one is needed.
  display.client.on("error", () => {}); // fails for windows of other programs that have closed meanwhile
  return display;
}

export async function internAtoms(x: XClient): Promise<Atoms> {
  // `Promise.all` keeps the order of the requests, so `values[at]` belongs to `ATOMS[at]`. With
  // `false`, the display creates a name that it does not know yet instead of answering 0.
  const values = await Promise.all(ATOMS.map((name) => ask<number>((reply) => x.InternAtom(false, name, reply))));
  return Object.fromEntries(ATOMS.map((name, at) => [name, values[at]])) as Atoms;
}

/**
 * Reads a property that consists of 32-bit numbers. The result is empty if the property is not set or the window has
 * closed.
 */
export async function readNumbers(x: XClient, window: XWindow, name: number, most = 1024): Promise<number[]> {
  const data = await readProperty(x, window, name, most);
  // Eight bytes give two numbers, read at offsets 0 and 4.
  return Array.from({ length: data.length / 4 }, (_, at) => data.readUInt32LE(at * 4));
}

/** Reads a property as text, with an empty result as above. */
export async function readText(x: XClient, window: XWindow, name: number): Promise<string> {
  return String(await readProperty(x, window, name));
}

function readProperty(x: XClient, window: XWindow, name: number, most = 1024): Promise<Buffer> {
  // The first 0 keeps the property, the next accepts any type. `most` counts units of four bytes:
  // 1024 reads up to 4096 bytes, and the rest is left out.
  return ask<{ data: Buffer }>((reply) => x.GetProperty(0, window, name, 0, 0, most, reply)).then(
    ({ data }) => data,
    () => Buffer.alloc(0),
  );
}

/**
 * Rejects if the window has closed, unlike the property reads.
 */
export function treeOf(x: XClient, window: XWindow): Promise<{ parent: XWindow; children: XWindow[] }> {
  return ask((reply) => x.QueryTree(window, reply));
}
