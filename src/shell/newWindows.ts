import x11, { type XClient, type XDisplay } from "x11";
import { ATOM } from "./x11Codes.ts";
import { type Atoms, readNumbers, readText, treeOf, type XWindow } from "./xConnection.ts";

const LOOK_AGAIN_MS = 100;

type IsOwn = (pid: number) => boolean;

interface Owner {
  windows(): XWindow[];
  /** Takes over the window. It has to hide it at once, before the window manager shows it. */
  take(window: XWindow): void;
}

/** Finds the windows of our browser among all that open on the desktop. */
export class NewWindows {
  readonly #x: XClient;
  readonly #root: XWindow;
  readonly #atoms: Atoms;
  readonly #owner: Owner;
  /** Windows of one program have ids that differ only in these bits. */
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

  /**
   * Resolves with the next window that the browser opens. It is hidden from the beginning. An earlier call that has
   * found no window yet is given up.
   */
  expect(isOwn: IsOwn): Promise<XWindow> {
    return new Promise((taken) => {
      this.#expected = { isOwn, taken, isLast: true };
    });
  }

  /** Reports every window that the browser opens, also those that it has opened already. */
  expectAll(isOwn: IsOwn, taken: (window: XWindow) => void) {
    let isFound = false;
    const found = (window: XWindow) => {
      isFound = true;
      taken(window);
    };
    this.#expected = { isOwn, taken: found, isLast: false };
    this.#look(() => isFound);
  }

  /** Like `expect`, but also finds a window that is open already. */
  async expectFirst(isOwn: IsOwn): Promise<XWindow> {
    const taken = this.expect(isOwn);
    const expected = this.#expected;
    this.#look(() => this.#expected !== expected);
    return taken;
  }

  /**
   * The browser starts before this thread listens, and on a busy machine its first window may already be visible. While
   * the window manager puts a frame around it, the display lists it neither among the root's windows nor among the
   * managed ones, so one look is not enough.
   */
  async #look(isFound: () => boolean) {
    const [{ children }, managed] = await Promise.all([
      treeOf(this.#x, this.#root),
      readNumbers(this.#x, this.#root, this.#atoms._NET_CLIENT_LIST),
    ]);
    if (isFound()) return;
    for (const window of [...children, ...managed]) this.appeared(window);
    setTimeout(() => this.#look(isFound), LOOK_AGAIN_MS);
  }

  async appeared(window: XWindow, overrideRedirect = false) {
    // Windows that no window manager sees are tooltips of the browser.
    if (overrideRedirect) return;
    const isBrowsers = this.#owner.windows().some((known) => ((known ^ window) & ~this.#idMask) === 0);
    if (!this.#expected && !isBrowsers) return;
    this.#x.ChangeWindowAttributes(window, {
      eventMask: x11.eventMask.PropertyChange | x11.eventMask.StructureNotify,
      // Keeps the window manager from showing the window or giving it the focus before we know what it is.
      ...(isBrowsers && { overrideRedirect: 1 }),
    });
    if (!this.#expected) return this.#owner.take(window); // a box of the browser, such as "… is sharing your screen"
    this.#candidates.add(window);
    // The browser may have set this property before we listened to changes.
    const hints = await readNumbers(this.#x, window, this.#atoms._MOTIF_WM_HINTS);
    if (hints.length > 0) await this.frameNamed(window);
  }

  /**
   * Called when a new window has set its frame properties. Its process tells whether it belongs to our browser, or to
   * the person's own browser or another client.
   */
  async frameNamed(window: XWindow) {
    const [[pid], className] = await Promise.all([
      readNumbers(this.#x, window, this.#atoms._NET_WM_PID),
      readText(this.#x, window, ATOM.WM_CLASS),
    ]);
    const expected = this.#expected;
    if (!expected || !this.#candidates.has(window) || pid === undefined) return;
    if (!expected.isOwn(pid)) return this.#giveUp(window);
    this.#owner.take(window);
    this.#candidates.delete(window);
    if (!className) return; // a box of the browser, not the expected window
    if (expected.isLast) {
      this.#expected = undefined;
      for (const other of this.#candidates) this.#giveUp(other);
    }
    expected.taken(window);
  }

  /** Stops listening to a window of another program, because each of its changes would wake this thread. */
  #giveUp(window: XWindow) {
    this.#x.ChangeWindowAttributes(window, { eventMask: 0 });
    this.#candidates.delete(window);
  }
}
