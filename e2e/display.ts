import { promisify } from "node:util";
import x11, { type XDisplay } from "x11";

/** A connection to the display that the variable names now. */
export async function connect(): Promise<XDisplay> {
  const display = await promisify(x11.createClient)({});
  // The library remembers the numbers of names for the whole process, but each display has its own.
  Object.assign(display.client, { atoms: {}, atom_names: {} });
  return display;
}
