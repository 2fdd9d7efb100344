import { onScopeDispose, watch } from "vue";
import type { Leaving } from "../../bridge/hostRequests.ts";
import { ipcCloseCurrentWindow, ipcInvoke, ipcSend } from "../../bridge/pageHelpers.ts";
import { appHelper } from "./appHelper.ts";
import { useWindowMessage } from "./listening.ts";
import { t } from "./translator.ts";

/** Tells whether a part of the page has something to lose. */
type Part = () => boolean;

/** Tells the host whether any part of the page has something to lose. */
function teller(name: "decidesClosing" | "hasUnsaved") {
  const having = new Set<Part>();
  return (part: Part): void => {
    function tell(has: boolean): void {
      const before = having.size > 0;
      if (has) having.add(part);
      else having.delete(part);
      if (having.size > 0 !== before) ipcSend(name, !before);
    }
    watch(part, tell, { immediate: true });
    onScopeDispose(() => tell(false));
  };
}

const tellClosing = teller("decidesClosing");

interface Begun {
  hasChanges: Part;
  /** Asked instead of the common question. */
  askFirst?: () => unknown;
  /** Closes a part that can end before the window. */
  goAway?: () => void;
}
/** The part that was begun last comes last and is asked first. */
const begun: Begun[] = [];

/**
 * While there is something to lose, closing the window asks first, whether by title bar, key or desktop. Without a
 * question of its own the common one is asked: whether to give up what is written.
 */
export function askBeforeClosing(
  hasChanges: Part,
  askFirst?: () => unknown,
  /** The page stores what is written, so it is there after the next start. */
  { isKept = false } = {},
): { close: () => void } {
  listen({ hasChanges, askFirst });
  if (!isKept) askBeforeLeaving(hasChanges);
  return { close };
}

/** A single choice can easily be repeated, so it is not worth a question. */
export const isWorthAQuestion = (choices: number): boolean => choices > 1;

/**
 * For dialogs, which `goAway` closes. Buttons of a dialog close it at once. Escape and the cross may have been pressed
 * by mistake, so they call the returned function, which asks.
 */
export function askBeforeLeavingDialog(hasChanges: Part, goAway: () => void): () => Promise<void> {
  listen({ hasChanges, goAway });
  askBeforeLeaving(hasChanges);
  const gone = new AbortController(); // the dialog may have done its work before the person answers
  onScopeDispose(() => gone.abort());
  return async () => {
    if (!hasChanges() || (await agreesToDiscard(gone.signal))) goAway();
  };
}

function listen(own: Begun): void {
  begun.push(own);
  onScopeDispose(() => begun.splice(begun.indexOf(own), 1));
  tellClosing(own.hasChanges);
  useWindowMessage("onWinClose", () => {
    const asked = changed().at(-1);
    if (asked === own) leaveWindow(own);
    // The last one has ended while the host was still asking: nobody else would close the window.
    else if (!asked && begun.at(-1) === own) close();
  });
}

const changed = (): Begun[] => begun.filter(({ hasChanges }) => hasChanges());

/** One answer counts for all parts that share the question. */
async function leaveWindow({ askFirst }: Begun): Promise<void> {
  if (askFirst) return void askFirst();
  if (!(await agreesToDiscard())) return;
  const left = changed().toReversed();
  for (const { goAway } of left) goAway?.();
  const next = left.find(({ askFirst }) => askFirst);
  if (next) next.askFirst?.();
  else close();
}

function close(): void {
  ipcSend("decidesClosing", false);
  ipcCloseCurrentWindow();
}

export async function agreesToDiscard(signal?: AbortSignal): Promise<boolean> {
  const buttons = [t("退出"), t("继续编辑")];
  const question = {
    type: "info",
    title: t("提示"),
    message: t("退出本次编辑？"),
    buttons,
    needPromise: true,
    isExpected: true, // the window may be closed from outside of it
  } as const;
  const answer = await appHelper.getContext().$dialog.show(question, undefined, undefined, signal);
  return answer !== undefined && "index" in answer && answer.index === 0;
}

/**
 * For anything filled in that is not stored: while there are changes, the person is asked before they quit, sign out or
 * restart the client.
 */
export const askBeforeLeaving = teller("hasUnsaved");

/** Whether the person agrees to lose what is not saved in any window. Then the client, or the session alone, may end. */
export const mayLeave = (leaving: Leaving = { clientEnds: true }): Promise<boolean> => ipcInvoke("may_leave", leaving);
