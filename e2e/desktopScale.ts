import { promisify } from "node:util";
import { connect } from "./display.ts";

/** Sizes are counted in 1/1024 of a dot. */
const DOTS = 1024;
const USUAL_DPI = 96;

/** Stands in for the desktop's service that tells its settings to programs which start later: here only the scale. */
export async function serveScale() {
  const { client, screen } = await connect();
  const { root } = screen[0]!;
  const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);
  const settings = await atom("_XSETTINGS_SETTINGS");
  const owner = client.AllocID();
  client.CreateWindow(owner, root, -1, -1, 1, 1, 0, 0, 0, 0, {});
  let serial = 0;

  function set(scale: number): void {
    const name = Buffer.from("Xft/DPI\0"); // padded to whole words
    const head = Buffer.from(new Uint32Array([0, ++serial, 1]).buffer);
    const kind = Buffer.from(new Uint16Array([0, name.length - 1]).buffer); // a whole number, and the length of its name
    const value = Buffer.from(new Uint32Array([serial, scale * USUAL_DPI * DOTS]).buffer);
    client.ChangeProperty(0, owner, settings, settings, 8, Buffer.concat([head, kind, name, value]));
  }

  set(1);
  client.SetSelectionOwner(owner, await atom("_XSETTINGS_S0"), 0);
  return { set, close: () => client.terminate() };
}
