import { promisify } from "node:util";
import { connect } from "./display.ts";

const PROPERTY_NOTIFY = 28;
const SELECTION_NOTIFY = 31;
const PROPERTY_CHANGES = 0x40_0000;
const NEW_VALUE = 0;
const REMOVE = 1;
const WHOLE = 0x1fff_ffff;

/** The content of the clipboard in this type, as another program gets it. */
export async function clipboardAs(type: string): Promise<string> {
  const { client, screen } = await connect();
  try {
    const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);
    const [clipboard, target, property, inParts] = await Promise.all(["CLIPBOARD", type, "PASTED", "INCR"].map(atom));
    const window = client.AllocID();
    client.CreateWindow(window, screen[0]!.root, -10, -10, 1, 1, 0, 0, 0, 0, { eventMask: PROPERTY_CHANGES });
    const isGiven = new Promise<boolean>((resolve) => {
      client.on("event", (event) => event.type === SELECTION_NOTIFY && resolve(event.property !== 0));
    });
    client.ConvertSelection(window, clipboard!, target!, property!, 0);
    if (!(await isGiven)) return "";
    const take = () => promisify(client.GetProperty).call(client, REMOVE, window, property!, 0, 0, WHOLE);
    const nextPart = () =>
      new Promise<void>((resolve) => {
        client.on("event", (event) => event.type === PROPERTY_NOTIFY && event.state === NEW_VALUE && resolve());
      });
    let isNext = nextPart();
    const first = await take();
    if (first.type !== inParts) return String(first.data);
    const parts: Buffer[] = [];
    do {
      await isNext;
      isNext = nextPart();
      parts.push((await take()).data);
    } while (parts.at(-1)!.length > 0);
    return String(Buffer.concat(parts));
  } finally {
    client.terminate();
  }
}
