/** A window of another program: what it shows, and what it hears of pointer and keys. */
import { promisify } from "node:util";
import { onTestFinished } from "vitest";
import type { Bounds } from "../src/bridge/geometry.ts";
import { connect } from "./display.ts";

interface Look {
  title?: string;
  /** 0xff0000 is red. */
  colour: number;
  bounds: Bounds;
  /** The icon has one colour too. */
  icon?: number;
}

const CARDINAL = 6;
const MINIMIZED = 3;

export async function foreignWindow({ title, colour, bounds: { x, y, width, height }, icon }: Look) {
  const { client, screen } = await connect();
  onTestFinished(() => client.terminate());
  client.on("error", () => {});
  const { root } = screen[0]!;
  const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);
  const id = client.AllocID();
  client.CreateWindow(id, root, x, y, width, height, 0, 0, 0, 0, { backgroundPixel: colour });
  if (title) client.ChangeProperty(0, id, await atom("_NET_WM_NAME"), await atom("UTF8_STRING"), 8, title);
  if (icon !== undefined) {
    const [side, opaque] = [32, 0xff000000];
    const points = Array(side * side).fill(opaque + icon);
    client.ChangeProperty(0, id, await atom("_NET_WM_ICON"), CARDINAL, 32, [side, side, ...points]);
  }
  client.MapWindow(id);
  return {
    id,
    async minimize() {
      client.SendClientMessage(root, id, await atom("WM_CHANGE_STATE"), 32, [MINIMIZED]);
    },
  };
}
