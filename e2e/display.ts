import { promisify } from "node:util";
import x11, { type XDisplay } from "x11";

/** Connects to the display in the variable DISPLAY. */
export async function connect(): Promise<XDisplay> {
  const display = await promisify(x11.createClient)({});
  // The library remembers the ids of names for the whole process, but they differ between displays.
  Object.assign(display.client, { atoms: {}, atom_names: {} });
  return display;
}
