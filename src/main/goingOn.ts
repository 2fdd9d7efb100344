import { setTimeout as sleep } from "node:timers/promises";
import { WRITING_PAUSE_MS } from "../common/writingPause.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";

/** For so long a window waits to be shown until it is known whether it gets the keys. */
const WAITS_MS = 300;
/** People write on in a busy page, and it answers once it has come to that. One that hangs for longer never does. */
const HANGS_AFTER_MS = 3000;
/** Whoever writes while they wait for somebody else may think for so long. */
const THINKS_MS = 2000;
/** A window that is shown has the keys by then, also on a busy machine. */
const HAS_KEYS_WITHIN_MS = 1000;

export type GoingOn = ReturnType<typeof followGoingOn>;

/**
 * What somebody asks for may come late, above all when it is used for the first time after a start. By then they may have
 * gone back to write, and their next keys are not meant for it.
 */
export function followGoingOn(shell: Pick<Shell, "focusedWindow" | "windows">, table: RequestTable) {
  const questions = new Map<number, (isWriting: boolean) => void>();
  let lastQuestion = 0;
  let askedAt = 0;
  let asker: ShellWindow | undefined;
  table.listen({ isWriting: (_, question, isWriting) => questions.get(question)?.(isWriting) });

  /** Whether somebody has turned to a text in this window since they have asked for something. */
  function hasTurnedTo(window: ShellWindow): Promise<boolean> {
    // Elsewhere the last letters were written before they turned to the window in which they have asked.
    const pauseMs = window === asker ? WRITING_PAUSE_MS : 0;
    return isWritingIn(window, performance.now() - askedAt, pauseMs);
  }

  async function isWritingIn(window: ShellWindow, sinceMs: number, pauseMs: number): Promise<boolean> {
    const question = ++lastQuestion;
    const { promise, resolve } = Promise.withResolvers<boolean>();
    questions.set(question, resolve);
    const hasClosed = () => resolve(false); // such as the window that rang, once its call is accepted
    window.once("closed", hasClosed);
    window.send("askWriting", question, sinceMs, pauseMs);
    const isWriting = await Promise.race([promise, sleep(HANGS_AFTER_MS, false, { ref: false })]);
    window.off("closed", hasClosed);
    questions.delete(question);
    return isWriting;
  }

  async function hasGoneOn(): Promise<boolean> {
    const window = shell.focusedWindow();
    if (window) return hasTurnedTo(window);
    // Another program has the keys, unless the window that has asked went away by itself.
    return asker?.isVisible() === true && !asker.isMinimized();
  }

  /** A window that always lies on top would cover what the person writes, until they turn to it. */
  function standBack(window: ShellWindow): void {
    if (!window.isAlwaysOnTop()) return;
    window.setAlwaysOnTop(false);
    window.once("focus", () => window.setAlwaysOnTop(true));
  }

  /** The person may turn to a text in any other window in the moment until this one has the keys. */
  function returnKeys(window: ShellWindow): void {
    const hasKeys = () => {
      const others = shell.windows().filter((other) => other !== window && other.isVisible());
      others.forEach(async (other) => {
        if (!(await hasTurnedTo(other)) || other.isDestroyed() || window.isDestroyed()) return;
        standBack(window);
        if (window.isFocused() || other.isFocused()) other.focus();
      });
    };
    window.once("focus", hasKeys);
    const half = () => sleep(HAS_KEYS_WITHIN_MS / 2, undefined, { ref: false });
    // Later somebody has clicked into it. If this process stands still meanwhile, it hears of the keys in the second half.
    half()
      .then(half)
      .then(() => window.off("focus", hasKeys));
  }

  function showBehind(window: ShellWindow): void {
    standBack(window);
    window.showBehind();
  }

  return {
    hasGoneOn,

    /** To be called when somebody asks for something, also if they ask again because it does not come. */
    noteRequest(): void {
      askedAt = performance.now();
      asker = shell.focusedWindow();
    },

    /** Shows a window that was asked for: in front and with the keys, unless the person writes elsewhere by now. */
    async show(window: ShellWindow): Promise<void> {
      const isFree = hasGoneOn().then((isWriting) => !isWriting);
      const takesKeys = await Promise.race([isFree, sleep(WAITS_MS, undefined)]);
      if (window.isDestroyed()) return;
      if (takesKeys) {
        returnKeys(window);
        window.show();
        return;
      }
      showBehind(window);
      if (takesKeys === false) return;
      isFree.then((isKnownFree) => {
        if (!isKnownFree || window.isDestroyed()) return;
        returnKeys(window);
        window.present(); // unlike focus(), this waits until the window lies behind, which could undo it otherwise
      });
    },

    /** Shows a window for which its person had to wait for somebody else: without the keys, and over nobody's text. */
    async showLate(window: ShellWindow): Promise<void> {
      const used = shell.focusedWindow();
      const isWriting = used !== undefined && (await isWritingIn(used, 0, THINKS_MS));
      if (window.isDestroyed()) return;
      if (isWriting) showBehind(window);
      else window.showInactive();
    },
  };
}
