import { readFile } from "node:fs/promises";
import type { XClient } from "x11";
import { ATOM } from "./x11Codes.ts";
import { type Atoms, readNumbers, type XWindow } from "./xConnection.ts";

interface Ours {
  has(window: XWindow): boolean;
  minimize(window: XWindow): void;
  focus(window: XWindow): void;
  /** Keeps an open dialog above its owner, where the desktop can do that. */
  keepAbove(dialog: XWindow, owner: XWindow): void;
}

/** The windows of other programs. */
export class OtherWindows {
  readonly #x: XClient;
  readonly #root: XWindow;
  readonly #atoms: Atoms;
  readonly #ours: Ours;
  #hidden: XWindow[] = [];
  /** The windows that the window manager has listed last. */
  #listed = new Set<XWindow>();

  constructor(x: XClient, root: XWindow, atoms: Atoms, ours: Ours) {
    this.#x = x;
    this.#root = root;
    this.#atoms = atoms;
    this.#ours = ours;
  }

  /** Minimises all of them, or restores those that were minimised this way. */
  async hide(hidden: boolean) {
    if (hidden) {
      this.#hidden = (await this.#list()).filter((window) => !this.#ours.has(window));
      for (const window of this.#hidden) this.#ours.minimize(window);
    } else {
      for (const window of this.#hidden.splice(0)) this.#x.MapWindow(window);
    }
  }

  /**
   * To be called when the window manager lists other windows than before. Gives the keys to a new dialog of the desktop
   * that belongs to our active window. Some window managers leave them with the window, because the dialog is of another
   * program: then it looks to them as if the person went on working. A dialog that names no owner is also kept above ours.
   */
  async leadKeysToDialogs() {
    const all = await this.#list();
    const added = all.filter((window) => !this.#listed.has(window) && !this.#ours.has(window));
    this.#listed = new Set(all);
    for (const window of added) {
      const [[named], [pid], [active]] = await Promise.all([
        readNumbers(this.#x, window, ATOM.WM_TRANSIENT_FOR),
        readNumbers(this.#x, window, this.#atoms._NET_WM_PID),
        readNumbers(this.#x, this.#root, this.#atoms._NET_ACTIVE_WINDOW),
      ]);
      const owner = named ?? (pid && (await attachedTo(pid)));
      if (!owner || !this.#ours.has(owner)) continue;
      if (!named) this.#ours.keepAbove(window, owner);
      if (owner === active) this.#ours.focus(window);
    }
  }

  #list(): Promise<XWindow[]> {
    return readNumbers(this.#x, this.#root, this.#atoms._NET_CLIENT_LIST);
  }
}

/** The window that a dialog program was told to stay above. Zenity 3 does so with questions, but not with file dialogs. */
async function attachedTo(pid: number): Promise<XWindow | undefined> {
  const command = await readFile(`/proc/${pid}/cmdline`, "utf8").catch(() => "");
  const [, owner] = /\0--attach=(\d+)\0/.exec(command) ?? [];
  return owner === undefined ? undefined : Number(owner);
}
