import x11, { type XClient } from "x11";
import { paced } from "../../common/paced.ts";
import { EVENT } from "../x11Codes.ts";
import { ask, readText, type XWindow } from "../xConnection.ts";

/** Limits how often a title is read, because some pages change it all the time. */
const PACE = { everyMs: 200, atOnce: 5 };

/** Follows the titles of pages by the titles of their windows. The browser itself reports them late. */
export async function followTitles(client: XClient, changed: (window: XWindow, title: string) => void) {
  const name = await ask<number>((reply) => client.InternAtom(false, "_NET_WM_NAME", reply));
  const wanted = new Map<string, (window: XWindow) => void>();

  async function read(window: XWindow) {
    const title = await readText(client, window, name);
    const [called = ""] = title.split(" "); // windows with a tool bar have the browser's name after the title
    const found = wanted.get(called);
    wanted.delete(called);
    if (found) found(window);
    else changed(window, title);
  }

  const readers = new Map<XWindow, () => void>();
  client.on("event", ({ type, wid, atom }) => {
    if (type === EVENT.property && atom === name) readers.get(wid)?.();
    else if (type === EVENT.destroy) readers.delete(wid);
  });

  return {
    /** Resolves with the window that gets this title. */
    windowCalled: (title: string) => new Promise<XWindow>((found) => wanted.set(title, found)),
    /** Reads the title of a window that may have been set before anybody listened. */
    tellTitle: read,
    watch(window: XWindow) {
      const { PropertyChange, StructureNotify } = x11.eventMask;
      client.ChangeWindowAttributes(window, { eventMask: PropertyChange | StructureNotify });
      readers.set(
        window,
        paced(() => read(window), PACE),
      );
      read(window);
    },
  };
}
