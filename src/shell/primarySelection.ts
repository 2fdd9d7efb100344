/*
 * Owns the primary selection of X through a connection of its own and answers paste requests with
 * the given text. A new offer first ends the connection of the previous one.
 */
import type { XClient } from "x11";
import { atomsOf, give } from "./offers.ts";
import { ATOM, EVENT } from "./x11Codes.ts";
import { connectToDisplay } from "./xConnection.ts";

let owner: XClient | undefined;

/** Offers a text that a click with the middle button pastes, until something is selected in any program. */
export async function offerPrimarySelection(text: string): Promise<void> {
  owner?.terminate();
  const { client, screen } = await connectToDisplay();
  owner = client;
  const names = await atomsOf(client, ["TARGETS", "UTF8_STRING"]);
  const offers = new Map([names.UTF8_STRING, ATOM.STRING].map((type) => [type, Buffer.from(text)]));
  const window = client.AllocID();
  client.CreateWindow(window, screen[0]?.root ?? 0, -100, -100, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
  client.on("event", (event) => {
    // Another program has taken the selection, so the connection has no more use.
    if (event.type === EVENT.selectionClear) client.terminate();
    else if (event.type === EVENT.selectionRequest) give(client, offers, names.TARGETS, event);
  });
  // Claimed last, when the listener can already answer requests.
  client.SetSelectionOwner(window, ATOM.PRIMARY, 0);
}
