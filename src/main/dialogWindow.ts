import type { DialogOptions, DialogResult } from "../bridge/dialog.ts";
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
  options: DialogOptions;
  /** Known once it is drawn. */
  size?: Size;
  answer(result?: DialogResult): void;
}

/** Until its page says how much room it needs. */
const SIZE: Size = { width: 400, height: 160 };
const CORNER = 12;
/** The next dialog is seen to be another one, and a double click on the last does not answer it. */
const PAUSE_MS = 500;

interface Surroundings {
  shell: Shell;
  table: RequestTable;
  displays: MultiDisplayTool;
}

/** Has a person asked in front of a window. Without an answer when nobody was, as when that window has gone. */
export type AskInWindow = (asker: ShellWindow, options: DialogOptions) => Promise<DialogResult | undefined>;

/**
 * Windows too small for a dialog have it shown in one window that all of them share: one after the other. The host asks
 * there too.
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
    if (shown) window?.focus();
    else if (!isPausing) showNext();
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
    if (result && !question.asker.isDestroyed()) question.asker.focus();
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
    question.size = size;
    centre(question);
    question.asker.focus(); // the question is about what stands there
    window?.show();
  }

  /** The dialog belongs to its asker, which may still be on its way to its size and place. Gives what ends that. */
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

  function askFor(asker: ShellWindow, options: DialogOptions, answer: Question["answer"]): void {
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
