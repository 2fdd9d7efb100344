/** A window of another program, which records the pointer and keyboard events that it gets. */
import { promisify } from "node:util";
import type { Page } from "playwright-core";
import { onTestFinished } from "vitest";
import type { Bounds, Point } from "../src/bridge/geometry.ts";
import { hasKeys } from "./childWindows.ts";
import { connect } from "./display.ts";

interface Look {
  title?: string;
  /** The colour of the window, for example 0xff0000 for red. */
  colour: number;
  bounds: Bounds;
  /** The colour of its icon. */
  icon?: number;
  /** The window manager ignores the window: it stays in its place above all others and gets no focus. */
  isBare?: boolean;
  /** The window to which it belongs. The window manager is told to give it no focus, as some do by themselves. */
  dialogOf?: number;
}

export interface Pointed extends Point {
  what: "down" | "up" | "move";
  button: number;
}

const CARDINAL = 6;
const WINDOW = 33;
const MINIMIZED = 3;
/** Pressed keys, pressed and released buttons, and movements with a pressed button. */
const HEARD_EVENTS = 1 + 4 + 8 + 8192;
const KEY_PRESS = 2;
const EVENTS: Record<number, Pointed["what"]> = { 4: "down", 5: "up", 6: "move" };

export async function foreignWindow({ title, colour, bounds, icon, isBare = false, dialogOf }: Look) {
  const { x, y, width, height } = bounds;
  const { client, screen } = await connect();
  onTestFinished(() => client.terminate());
  client.on("error", () => {});
  const { root } = screen[0]!;
  const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);
  const id = client.AllocID();
  const values = { backgroundPixel: colour, eventMask: HEARD_EVENTS, overrideRedirect: Number(isBare) };
  client.CreateWindow(id, root, x, y, width, height, 0, 0, 0, 0, values);
  if (title) client.ChangeProperty(0, id, await atom("_NET_WM_NAME"), await atom("UTF8_STRING"), 8, title);
  if (icon !== undefined) {
    const [side, opaque] = [32, 0xff000000];
    const points = Array(side * side).fill(opaque + icon);
    client.ChangeProperty(0, id, await atom("_NET_WM_ICON"), CARDINAL, 32, [side, side, ...points]);
  }
  if (dialogOf !== undefined) {
    client.ChangeProperty(0, id, await atom("WM_TRANSIENT_FOR"), WINDOW, 32, [dialogOf]);
    client.ChangeProperty(0, id, await atom("_NET_WM_USER_TIME"), CARDINAL, 32, [0]);
  }
  const pointed: Pointed[] = [];
  const keys: number[] = [];
  client.on("event", ({ type, keycode: button, rootx: x, rooty: y }) => {
    if (type === KEY_PRESS) keys.push(button);
    const what = EVENTS[type];
    if (what) pointed.push({ what, button, x, y });
  });
  client.MapWindow(id);
  return {
    id,
    /** The positions on the display at which the pointer was pressed, moved and released in the window. */
    pointed,
    /** The codes of the keys that were pressed in the window. */
    keys,
    async minimize() {
      client.SendClientMessage(root, id, await atom("WM_CHANGE_STATE"), 32, [MINIMIZED]);
    },
  };
}

/** Gives the keys to a window of another program, and then back to this page. */
export async function lookAway(page: Page): Promise<void> {
  // The test library makes pages believe that they always have the focus, so this is turned off meanwhile.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  await foreignWindow({ colour: 0xffffff, bounds: { x: 0, y: 0, width: 100, height: 100 } });
  await page.waitForFunction(() => !document.hasFocus());
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(page);
  await page.waitForFunction(() => document.hasFocus());
  await devtools.send("Emulation.setFocusEmulationEnabled", { enabled: true });
  await devtools.detach();
}
