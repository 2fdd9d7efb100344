import { setTimeout as sleep } from "node:timers/promises";
import type { Shell } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";

/** In a page that is busy for longer than this, nobody sees what they write. */
const TOLD_WITHIN_MS = 500;

/**
 * What somebody asks for may come late, above all when it is used for the first time after a start. By then they may have
 * gone back to write, and their next keys are not meant for it.
 */
export function followGoingOn(shell: Pick<Shell, "focusedWindow">, table: RequestTable) {
  const questions = new Map<number, (isWriting: boolean) => void>();
  let lastQuestion = 0;
  table.listen({ isWriting: (_, question, isWriting) => questions.get(question)?.(isWriting) });

  /** To be called when something is asked for. The answer tells later whether the person writes elsewhere by then. */
  return function noteRequest(): () => Promise<boolean> {
    const asked = performance.now();
    const asker = shell.focusedWindow();
    return async () => {
      const window = shell.focusedWindow();
      // Another program has the keys, unless the window that has asked went away by itself.
      if (!window) return asker?.isVisible() === true && !asker.isMinimized();
      const question = ++lastQuestion;
      const { promise, resolve } = Promise.withResolvers<boolean>();
      questions.set(question, resolve);
      window.send("askWriting", question, performance.now() - asked);
      const isWriting = await Promise.race([promise, sleep(TOLD_WITHIN_MS, false)]);
      questions.delete(question);
      return isWriting;
    };
  };
}
