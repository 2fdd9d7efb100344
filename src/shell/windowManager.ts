import x11, { type XClient } from "x11";
import type { Size } from "../bridge/geometry.ts";
import { type Atoms, ask, readNumbers, readText, type XWindow } from "./xConnection.ts";

/** When a restored window is painted again. By then the browser has painted what has changed meanwhile. */
const SHOWN_ANEW_AFTER_MS = [300, 600, 1000, 1500, 2500, 4000];

/** The desktop's window manager, and what single ones cannot do. */
export class WindowManager {
  readonly #x: XClient;
  readonly #root: XWindow;
  readonly #atoms: Atoms;
  /** A graphics context for copying the content of a window, including windows inside it. */
  #pen: number | undefined;

  constructor(x: XClient, root: XWindow, atoms: Atoms) {
    this.#x = x;
    this.#root = root;
    this.#atoms = atoms;
  }

  /** Only one program can ask the display to redirect the windows of the root, and that is the window manager. */
  async isThere(): Promise<boolean> {
    const root = await ask<{ allEventMasks: number }>((reply) => this.#x.GetWindowAttributes(this.#root, reply));
    return (root.allEventMasks & x11.eventMask.SubstructureRedirect) !== 0;
  }

  /** Whether windows can be minimised. Of the known window managers only i3 cannot do it, and ignores the request. */
  async canMinimize(): Promise<boolean> {
    return (await this.#name()) !== "i3";
  }

  /**
   * Whether a window that calls for attention is marked in a task bar. GNOME has none. It would show a notice that the
   * window "is ready" instead of the client's own notice.
   */
  async marksWindows(): Promise<boolean> {
    return !(await this.#isGnome());
  }

  /** Whether an open window can become the dialog of another one. GNOME closes it then, and its program waits forever. */
  async letsDialogsJoin(): Promise<boolean> {
    return !(await this.#isGnome());
  }

  /**
   * Whether the desktop supports windows with other shapes than rectangles. Sway and similar ones paint the missing
   * parts black.
   */
  async supportsShapes(): Promise<boolean> {
    return (await this.#name()) !== "wlroots wm";
  }

  /**
   * Metacity sometimes crashes when a window's shape changes while it is shown or hidden, so corners stay square there.
   */
  async canRoundCorners(): Promise<boolean> {
    return (await this.supportsShapes()) && (await this.#name()) !== "Metacity";
  }

  /**
   * To be called for a restored window. On GNOME without a graphics card it may show old content. Copying the window
   * onto itself makes GNOME draw all of it again.
   */
  async showAnew(window: XWindow, size: () => Size | undefined) {
    if (!(await this.#isGnome())) return;
    this.#pen ??= this.#makePen(window);
    for (const after of SHOWN_ANEW_AFTER_MS) {
      setTimeout(() => {
        const { width, height } = size() ?? {};
        if (width && height && this.#pen) this.#x.CopyArea(window, window, this.#pen, 0, 0, 0, 0, width, height);
      }, after);
    }
  }

  #makePen(window: XWindow): number {
    const pen = this.#x.AllocID();
    this.#x.CreateGC(pen, window, { subwindowMode: 1, graphicsExposures: 0 });
    return pen;
  }

  async #isGnome(): Promise<boolean> {
    return (await this.#name()) === "GNOME Shell";
  }

  async #name(): Promise<string> {
    const [manager = 0] = await readNumbers(this.#x, this.#root, this.#atoms._NET_SUPPORTING_WM_CHECK);
    return readText(this.#x, manager, this.#atoms._NET_WM_NAME);
  }
}
