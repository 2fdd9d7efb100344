/** A window of another program: what it shows, and what it hears of pointer and keys. */
import { promisify } from "node:util";
import { onTestFinished } from "vitest";
import type { Bounds, Point } from "../src/bridge/geometry.ts";
import { connect } from "./display.ts";

interface Look {
  title?: string;
  /** 0xff0000 is red. */
  colour: number;
  bounds: Bounds;
  /** The icon has one colour too. */
  icon?: number;
  /** It stands exactly there, above all others, and takes no focus: the window manager leaves it alone. */
  isBare?: boolean;
}

export interface Pointed extends Point {
  what: "down" | "up" | "move";
  button: number;
}

const CARDINAL = 6;
const MINIMIZED = 3;
/** Buttons, and movements while one is held. */
const POINTER_EVENTS = 4 + 8 + 8192;
const EVENTS: Record<number, Pointed["what"]> = { 4: "down", 5: "up", 6: "move" };

export async function foreignWindow({ title, colour, bounds: { x, y, width, height }, icon, isBare = false }: Look) {
  const { client, screen } = await connect();
  onTestFinished(() => client.terminate());
  client.on("error", () => {});
  const { root } = screen[0]!;
  const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);
  const id = client.AllocID();
  const values = { backgroundPixel: colour, eventMask: POINTER_EVENTS, overrideRedirect: Number(isBare) };
  client.CreateWindow(id, root, x, y, width, height, 0, 0, 0, 0, values);
  if (title) client.ChangeProperty(0, id, await atom("_NET_WM_NAME"), await atom("UTF8_STRING"), 8, title);
  if (icon !== undefined) {
    const [side, opaque] = [32, 0xff000000];
    const points = Array(side * side).fill(opaque + icon);
    client.ChangeProperty(0, id, await atom("_NET_WM_ICON"), CARDINAL, 32, [side, side, ...points]);
  }
  const pointed: Pointed[] = [];
  client.on("event", ({ type, keycode: button, rootx: x, rooty: y }) => {
    const what = EVENTS[type];
    if (what) pointed.push({ what, button, x, y });
  });
  client.MapWindow(id);
  return {
    id,
    /** What the pointer has done in it, by its places on the display. */
    pointed,
    async minimize() {
      client.SendClientMessage(root, id, await atom("WM_CHANGE_STATE"), 32, [MINIMIZED]);
    },
  };
}
