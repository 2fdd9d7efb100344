import x11, { type XClient, type XDisplay } from "x11";
import { type Atoms, readNumbers, readText, treeOf, type XWindow } from "./xConnection.ts";

const WM_CLASS = 67;

type IsOwn = (pid: number) => boolean;

interface Owner {
  windows(): XWindow[];
  /** Has to hide it at once, before the window manager shows it. */
  take(window: XWindow): void;
}

/** Picks the window that our browser has just made from all that appear on the desktop. */
export class NewWindows {
  readonly #x: XClient;
  readonly #root: XWindow;
  readonly #atoms: Atoms;
  readonly #owner: Owner;
  /** The ids that one connection to the display makes differ in these bits alone. */
  readonly #idMask: number;
  #expected: { isOwn: IsOwn; taken: (window: XWindow) => void; isLast: boolean } | undefined;
  readonly #candidates = new Set<XWindow>();

  constructor(display: XDisplay, root: XWindow, atoms: Atoms, owner: Owner) {
    this.#x = display.client;
    this.#idMask = display.resource_mask;
    this.#root = root;
    this.#atoms = atoms;
    this.#owner = owner;
  }

  /** The next window that the browser makes. It is born hidden. One that never came is expected no longer. */
  expect(isOwn: IsOwn): Promise<XWindow> {
    return new Promise((taken) => {
      this.#expected = { isOwn, taken, isLast: true };
    });
  }

  /** Every window that the browser makes from now on. */
  expectAll(isOwn: IsOwn, taken: (window: XWindow) => void) {
    this.#expected = { isOwn, taken, isLast: false };
  }

  /** The browser was started before we listened. On a busy machine its window may be there already, even on show. */
  async expectFirst(isOwn: IsOwn): Promise<XWindow> {
    const taken = this.expect(isOwn);
    const [{ children }, managed] = await Promise.all([
      treeOf(this.#x, this.#root),
      readNumbers(this.#x, this.#root, this.#atoms._NET_CLIENT_LIST),
    ]);
    for (const window of [...children, ...managed]) this.appeared(window);
    return taken;
  }

  async appeared(window: XWindow, overrideRedirect = false) {
    // The browser's tooltips look the same, but no window manager sees them. One may appear at any moment.
    if (overrideRedirect) return;
    const isBrowsers = this.#owner.windows().some((known) => ((known ^ window) & ~this.#idMask) === 0);
    if (!this.#expected && !isBrowsers) return;
    this.#x.ChangeWindowAttributes(window, {
      eventMask: x11.eventMask.PropertyChange | x11.eventMask.StructureNotify,
      // At once: while we find out what it is, the window manager might show it and give it the keys.
      ...(isBrowsers && { overrideRedirect: 1 }),
    });
    if (!this.#expected) return this.#owner.take(window); // a box of its own, such as "… is sharing your screen"
    this.#candidates.add(window);
    // On a busy machine the browser may have written it before we listened.
    const hints = await readNumbers(this.#x, window, this.#atoms._MOTIF_WM_HINTS);
    if (hints.length > 0) await this.frameNamed(window);
  }

  /** It has said which frame it wants. Other browsers open windows too: the person's own, that of a second client. */
  async frameNamed(window: XWindow) {
    const [[pid], className] = await Promise.all([
      readNumbers(this.#x, window, this.#atoms._NET_WM_PID),
      readText(this.#x, window, WM_CLASS),
    ]);
    const expected = this.#expected;
    if (!expected || !this.#candidates.has(window) || pid === undefined) return;
    if (!expected.isOwn(pid)) return this.#giveUp(window);
    this.#owner.take(window);
    this.#candidates.delete(window);
    if (!className) return; // a box of the browser's own came between
    if (expected.isLast) {
      this.#expected = undefined;
      for (const other of this.#candidates) this.#giveUp(other);
    }
    expected.taken(window);
  }

  /** Each move and each new title of another program's window would wake us. */
  #giveUp(window: XWindow) {
    this.#x.ChangeWindowAttributes(window, { eventMask: 0 });
    this.#candidates.delete(window);
  }
}
