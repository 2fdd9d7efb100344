/*
 * Reads single pixels from the root window of the X display over one connection, which stays open
 * until the caller closes it.
 */
import { promisify } from "node:util";
import x11 from "x11";
import type { Point } from "../../src/bridge/geometry.ts";

/** Reads colours from the display. */
export async function openScreen() {
  const { client, screen } = await promisify(x11.createClient)({});
  const { root, pixel_width, pixel_height } = screen[0]!;
  return {
    middle: { x: pixel_width / 2, y: pixel_height / 2 },
    /** The colour as 0xrrggbb. */
    async colourAt({ x, y }: Point): Promise<number> {
      const { data } = await promisify(client.GetImage).call(client, 2, root, x, y, 1, 1, 0xffffffff);
      // The lowest byte comes first: 34 ab 12 becomes 0x12ab34.
      return data.readUIntLE(0, 3);
    },
    close: () => client.terminate(),
  };
}
