/** Divides a virtual display into several monitors, which can be added and removed. */
import { promisify } from "node:util";
import type { RandR } from "x11";
import type { Bounds } from "../src/bridge/geometry.ts";
import { connect } from "./display.ts";

/** The numbers of these requests, for which the library has no functions. */
const SET_MONITOR = 43;
const DELETE_MONITOR = 44;

export async function connectMonitors() {
  const { client, screen } = await connect();
  const { root } = screen[0]!;
  const randr = await new Promise<RandR>((resolve) => client.require("randr", (_, found) => resolve(found)));
  const { outputs } = await promisify(randr.GetScreenResources)(root);
  const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);

  async function send(request: number, words: number[]): Promise<void> {
    const header = randr.majorOpcode | (request << 8) | ((words.length + 1) << 16);
    client.seq_num++;
    client.pack_stream.put(Buffer.from(new Uint32Array([header, ...words]).buffer));
    client.pack_stream.submit();
    await atom(`done ${client.seq_num}`); // answered after the change
  }

  const plugged = new Set<string>();

  return {
    /** Adds a monitor. A primary one replaces the monitor that covers the whole display. */
    async plugIn(name: string, { x, y, width, height }: Bounds, isPrimary = false): Promise<void> {
      const pair = (low: number, high: number) => low | (high << 16);
      const own = isPrimary ? outputs : [];
      const millimetres = [600, 340];
      const flags = pair(Number(isPrimary), own.length);
      await send(SET_MONITOR, [root, await atom(name), flags, pair(x, y), pair(width, height), ...millimetres, ...own]);
      plugged.add(name);
    },
    async unplug(name: string): Promise<void> {
      if (plugged.delete(name)) await send(DELETE_MONITOR, [root, await atom(name)]);
    },
    close: () => client.terminate(),
  };
}
