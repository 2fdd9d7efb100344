import type { AskedDialog, DialogResult } from "../bridge/dialog.ts";
import type { Size } from "../bridge/geometry.ts";
import { pageHash } from "../common/windowConfig.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";
import { unwrapIpcFunctions } from "./callSpec.ts";
import type { MultiDisplayTool } from "./multiDisplayTool.ts";
import type { RequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

interface Question {
  id: number;
  asker: ShellWindow;
  options: AskedDialog;
  /** Known once the page has drawn the dialog. */
  size?: Size;
  answer(result?: DialogResult): void;
}

/** The window's size until its page has said how much room the dialog needs. */
const SIZE: Size = { width: 400, height: 160 };
const CORNER = 12;
/**
 * The time between two dialogs: people see that it is another one, and a double click on the first does not answer the
 * second.
 */
const PAUSE_MS = 500;

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  displays: MultiDisplayTool;
}

/**
 * Asks a person in front of a window. The answer is missing when nobody was asked, for example because the window has
 * closed.
 */
export type AskInWindow = (asker: ShellWindow, options: AskedDialog) => Promise<DialogResult | undefined>;

/**
 * Shows dialogs for windows that are too small to show one themselves, and for the host. All share one window, which
 * shows one dialog after the other.
 */
export function serveDialogWindow({ shell, table, displays }: Surroundings): AskInWindow {
  const waiting: Question[] = [];
  let shown: Question | undefined;
  let isPausing = false;
  let lastId = 0;
  let window: ShellWindow | undefined;

  function createDialogWin(): ShellWindow {
    const created = shell.openWindow({
      url: sharedObject.winURL + pageHash.dialog,
      title: "",
      size: SIZE,
      resizable: false,
    });
    created.setAlwaysOnTop(true);
    created.setSkipTaskbar(true);
    created.setVisibleOnAllWorkspaces();
    created.roundCorners(CORNER);
    created.on("close", (request) => {
      request.refuse();
      settle({ close: true });
    });
    created.once("page-gone", () => created.destroy());
    created.once("closed", () => {
      window = undefined;
      sharedObject.modalWinInfo.winId = null;
      settle({ close: true });
    });
    sharedObject.modalWinInfo.winId = created.id;
    return created;
  }

  function ask(question: Question): void {
    waiting.push(question);
    if (!shown && !isPausing) showNext();
    else if (question.options.isExpected) window?.focus();
  }

  function showNext(): void {
    shown = waiting.shift();
    if (!shown) return;
    window ??= createDialogWin();
    tellPage();
  }

  function tellPage(): void {
    if (shown) window?.send("showDialogWin", shown.id, shown.options);
  }

  function settle(result?: DialogResult): void {
    const question = shown;
    if (!question) return;
    shown = undefined;
    window?.hide();
    isPausing = true;
    setTimeout(() => {
      isPausing = false;
      showNext();
    }, PAUSE_MS);
    question.answer(result);
    if (result && !question.asker.isDestroyed()) bringForward(question);
  }

  /** The question is mostly about the window that asks. */
  function bringForward({ asker, options }: Question): void {
    if (!options.isAboutOther && !asker.isFocused()) asker.focus();
  }

  function withdraw(question: Question): void {
    if (question === shown) settle();
    else if (waiting.includes(question)) waiting.splice(waiting.indexOf(question), 1);
  }

  function centre(question: Question): void {
    if (!window || question !== shown || !question.size) return;
    const { asker, size } = question;
    const { width, height } = size;
    const around = asker.getBounds();
    const x = around.x + (around.width - width) / 2;
    const y = around.y + (around.height - height) / 2;
    displays.setBoundsOnMultDisplays(window, { x, y, width, height }, { insideScreen: true });
  }

  function place(size: Size, question: Question): void {
    const { asker, options } = question;
    question.size = size;
    centre(question);
    window?.belongTo(asker);
    // Somebody may be writing in another program. The dialog gets the keys with the window that asks.
    if (!options.isExpected && !asker.isFocused()) window?.showInactive();
    else {
      bringForward(question);
      window?.show();
    }
  }

  /**
   * Keeps the dialog over the window that asked, which may still be moving or changing its size. Returns a function
   * that ends this.
   */
  function follow(question: Question): () => void {
    const { asker } = question;
    const listeners = [
      ["closed", () => withdraw(question)],
      ["move", () => centre(question)],
      ["resize", () => centre(question)],
      ["focus", () => question === shown && question.size && window?.focus()],
    ] as const;
    for (const [event, listener] of listeners) asker.on(event, listener);
    return () => {
      for (const [event, listener] of listeners) asker.off(event, listener);
    };
  }

  function askFor(asker: ShellWindow, options: AskedDialog, answer: Question["answer"]): void {
    const question: Question = {
      id: ++lastId,
      asker,
      options,
      answer: (result) => {
        letGo();
        answer(result);
      },
    };
    const letGo = follow(question);
    ask(question);
  }

  table.answer({
    show_dialog_win: ({ window: asker }, { options, answer }) => {
      askFor(asker, options, unwrapIpcFunctions(answer, asker) as Question["answer"]);
    },
    hide_all_dialog_wins: () => {
      for (const { answer } of waiting.splice(0)) answer();
      settle();
    },
  });
  table.listen({
    dialogWinReady: tellPage,
    dialogWinDrawn: (_, id, size) => {
      if (shown?.id === id) place(size, shown);
    },
    dialogWinAnswered: (_, id, result) => {
      if (shown?.id === id) settle(result);
    },
  });

  return (asker, options) => new Promise((resolve) => askFor(asker, options, resolve));
}
