import type { XClient } from "x11";
import { ask, connectToDisplay } from "./xConnection.ts";

const EVENT = { selectionClear: 29, selectionRequest: 30 };
const ATOM = { PRIMARY: 1, ATOM: 4, STRING: 31 };
const REPLACE = 0;

let owner: XClient | undefined;

/** Offers a text that a click with the middle button pastes, until something is selected in any program. */
export async function offerPrimarySelection(text: string): Promise<void> {
  owner?.terminate();
  const { client, screen } = await connectToDisplay();
  owner = client;
  const [targets, utf8] = await Promise.all(
    ["TARGETS", "UTF8_STRING"].map((name) => ask<number>((reply) => client.InternAtom(false, name, reply))),
  );
  const window = client.AllocID();
  client.CreateWindow(window, screen[0]?.root ?? 0, -100, -100, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
  client.on("event", ({ type, requestor, selection, target, property, time }) => {
    if (type === EVENT.selectionClear) client.terminate();
    if (type !== EVENT.selectionRequest) return;
    const given = property || target;
    const isText = target === utf8 || target === ATOM.STRING;
    if (target === targets) client.ChangeProperty(REPLACE, requestor, given, ATOM.ATOM, 32, [utf8!, ATOM.STRING]);
    else if (isText) client.ChangeProperty(REPLACE, requestor, given, target, 8, Buffer.from(text));
    const answer = { requestor, selection, target, property: isText || target === targets ? given : 0, time };
    client.SendEvent(requestor, 0, 0, { name: "SelectionNotify", ...answer });
  });
  client.SetSelectionOwner(window, ATOM.PRIMARY, 0);
}
