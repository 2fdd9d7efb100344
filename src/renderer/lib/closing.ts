import { onScopeDispose, watch } from "vue";
import { ipcCloseCurrentWindow, ipcInvoke, ipcSend } from "../../bridge/pageHelpers.ts";
import { ask } from "./appHelper.ts";
import { useWindowMessage } from "./listening.ts";
import { t } from "./translator.ts";

/** A part of the page and whether it has something to lose. */
type Part = () => boolean;

/** The host is told as long as any part of the page has something to lose. */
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
  /** In the place of the question that all others share. */
  askFirst?: () => unknown;
  /** For what ends before the window does. */
  goAway?: () => void;
}
/** The last one was begun last, and is asked first. */
const begun: Begun[] = [];

/**
 * As long as there is something to lose, closing the window asks first: by its title bar, a key or the desktop. Without
 * a question of its own the person is asked whether they give up what they have written.
 */
export function askBeforeClosing(
  hasChanges: Part,
  askFirst?: () => unknown,
  /** What the page has written is there again after the next start. */
  { isKept = false } = {},
): { close: () => void } {
  listen({ hasChanges, askFirst });
  if (!isKept) askBeforeLeaving(hasChanges);
  return { close };
}

/** One choice is made again in a moment. */
export const takeLonger = (choices: number): boolean => choices > 1;

/**
 * For a dialog, which `goAway` ends. Whoever presses one of its buttons has decided. Escape and the cross may have been
 * meant for something else: they call what this gives.
 */
export function askBeforeLeavingDialog(hasChanges: Part, goAway: () => void): () => Promise<void> {
  listen({ hasChanges, goAway });
  askBeforeLeaving(hasChanges);
  return async () => {
    if (!hasChanges() || (await givesUpWriting())) goAway();
  };
}

function listen(own: Begun): void {
  begun.push(own);
  onScopeDispose(() => begun.splice(begun.indexOf(own), 1));
  tellClosing(own.hasChanges);
  useWindowMessage("onWinClose", () => void (changed().at(-1) === own && leaveWindow(own)));
}

const changed = (): Begun[] => begun.filter(({ hasChanges }) => hasChanges());

/** One answer is for all that share the question. */
async function leaveWindow({ askFirst }: Begun): Promise<void> {
  if (askFirst) return void askFirst();
  if (!(await givesUpWriting())) return;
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

export async function givesUpWriting(): Promise<boolean> {
  const buttons = [t("退出"), t("继续编辑")];
  const answer = await ask({ type: "info", title: t("提示"), message: t("退出本次编辑？"), buttons });
  return answer !== undefined && "index" in answer && answer.index === 0;
}

/**
 * For whatever somebody fills in, in a window or a dialog, and nothing keeps: while there are changes, they are asked
 * before they quit, sign out or start the client anew.
 */
export const askBeforeLeaving = teller("hasUnsaved");

/** Whether somebody agrees to lose what is not saved, in any window. The session or the client may end then. */
export const mayLeave = (): Promise<boolean> => ipcInvoke("may_leave");
