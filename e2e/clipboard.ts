import { promisify } from "node:util";
import { connect } from "./display.ts";

const SELECTION_NOTIFY = 31;

/** The content of the clipboard in this type, as another program gets it. */
export async function clipboardAs(type: string): Promise<string> {
  const { client, screen } = await connect();
  try {
    const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);
    const [clipboard, target, property] = await Promise.all(["CLIPBOARD", type, "PASTED"].map(atom));
    const window = client.AllocID();
    client.CreateWindow(window, screen[0]!.root, -10, -10, 1, 1, 0, 0, 0, 0, {});
    const isGiven = new Promise<boolean>((resolve) => {
      client.on("event", (event) => event.type === SELECTION_NOTIFY && resolve(event.property !== 0));
    });
    client.ConvertSelection(window, clipboard!, target!, property!, 0);
    if (!(await isGiven)) return "";
    const { data } = await promisify(client.GetProperty).call(client, 0, window, property!, 0, 0, 65_536);
    return String(data);
  } finally {
    client.terminate();
  }
}
