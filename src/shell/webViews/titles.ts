import x11, { type XClient } from "x11";
import { paced } from "../../common/paced.ts";
import { ask, readText, type XWindow } from "../xConnection.ts";

const PROPERTY_CHANGED = 28;
const DESTROYED = 17;
/** Some pages never stop changing it. */
const PACE = { everyMs: 200, atOnce: 5 };

export type Titles = Awaited<ReturnType<typeof followTitles>>;

/** The titles of pages, as their windows have them on the display: the browser's own word comes late. */
export async function followTitles(client: XClient, changed: (window: XWindow, title: string) => void) {
  const name = await ask<number>((reply) => client.InternAtom(false, "_NET_WM_NAME", reply));
  const wanted = new Map<string, (window: XWindow) => void>();

  async function read(window: XWindow) {
    const title = await readText(client, window, name);
    const [called = ""] = title.split(" "); // windows with a tool bar name their browser too
    const found = wanted.get(called);
    wanted.delete(called);
    if (found) found(window);
    else changed(window, title);
  }

  const readers = new Map<XWindow, () => void>();
  client.on("event", ({ type, wid, atom }) => {
    if (type === PROPERTY_CHANGED && atom === name) readers.get(wid)?.();
    else if (type === DESTROYED) readers.delete(wid);
  });

  return {
    /** The window whose page calls itself so. */
    windowCalled: (title: string) => new Promise<XWindow>((found) => wanted.set(title, found)),
    /** Of a window that has had its title for longer than anybody has listened. */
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
