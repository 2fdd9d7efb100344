/** Another program on which files can be dropped, such as a file manager. */
import { promisify } from "node:util";
import { onTestFinished } from "vitest";
import type { Bounds } from "../src/bridge/geometry.ts";
import { connect } from "./display.ts";

interface DropTarget {
  /** The messages of the drag, in their order. */
  heard: string[];
  /** The addresses of the dropped files. */
  dropped: string[];
}

const MESSAGES = ["XdndEnter", "XdndPosition", "XdndLeave", "XdndDrop"];
const [CLIENT_MESSAGE, SELECTION_NOTIFY] = [33, 31];

/** With `hangs` the program never answers. */
export async function dropTarget({ x, y, width, height }: Bounds, { hangs = false } = {}): Promise<DropTarget> {
  const { client, screen } = await connect();
  onTestFinished(() => client.terminate());
  client.on("error", () => {});
  const { root } = screen[0]!;
  const atom = (name: string) => promisify(client.InternAtom).call(client, false, name);
  const [aware, selection, list, copy, status, finished] = await Promise.all(
    ["XdndAware", "XdndSelection", "text/uri-list", "XdndActionCopy", "XdndStatus", "XdndFinished"].map(atom),
  );
  const messages = new Map(await Promise.all(MESSAGES.map(async (name) => [await atom(name), name] as const)));
  const window = client.AllocID();
  client.CreateWindow(window, root, x, y, width, height, 0, 0, 0, 0, { overrideRedirect: 1 });
  client.ChangeProperty(0, window, aware!, 4, 32, [5]);
  client.MapWindow(window);

  const target: DropTarget = { heard: [], dropped: [] };
  let source = 0;
  client.on("event", async (event) => {
    if (event.type === CLIENT_MESSAGE) {
      const name = messages.get(event.message_type);
      if (!name) return;
      if (target.heard.at(-1) !== name) target.heard.push(name);
      source = event.data[0]!;
      if (hangs) return;
      if (name === "XdndPosition") client.SendClientMessage(source, source, status!, 32, [window, 1, 0, 0, copy!], 0);
      if (name === "XdndDrop") client.ConvertSelection(window, selection!, list!, list!, 0);
    } else if (event.type === SELECTION_NOTIFY) {
      const { data } = await promisify(client.GetProperty).call(client, 0, window, list!, 0, 0, 4096);
      target.dropped.push(...String(data).trim().split("\r\n"));
      client.SendClientMessage(source, source, finished!, 32, [window, 1, copy!], 0);
    }
  });
  await promisify(client.QueryTree).call(client, root); // answered after all earlier requests
  return target;
}
