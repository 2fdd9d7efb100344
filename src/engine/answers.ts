import type { Log } from "./log.ts";

/** Answers a command with one JSON text, whatever happens. */
export type Answer = (command: string, argsText: string | undefined) => Promise<string>;

export type CommandTable<Table> = { [Name in keyof Table]: { args: unknown; data: unknown } };

/** One function for each command. `Needs` is what the functions are given to work with. */
export type HandlersFor<Table extends CommandTable<Table>, Needs> = {
  [Name in keyof Table]: (
    args: Table[Name]["args"],
    needs: Needs,
  ) => Table[Name]["data"] | Promise<Table[Name]["data"]>;
};

/** Says no to a command. Clients show the message to the user. */
export class Refusal extends Error {
  readonly code: number;

  constructor(code: number, message = "") {
    super(message);
    this.code = code;
  }
}

/** For failures that have no code of their own. */
const FAILED = 1;
export const failedAnswer = JSON.stringify({ code: FAILED });

export function answerWith<Table extends CommandTable<Table>, Needs extends { log: Log }>(
  handlers: HandlersFor<Table, Needs>,
  needs: Needs,
): Answer {
  const { log } = needs;

  const answer: Answer = async (command, argsText) => {
    if (!hasEntry(handlers, command)) {
      log.note(4, `[engine] ${command} is unknown or comes before the start`);
      return failedAnswer;
    }
    try {
      const data = await handlers[command](readArgs(argsText), needs);
      return JSON.stringify({ code: 0, data: JSON.stringify(data) });
    } catch (error) {
      if (error instanceof Refusal) {
        return JSON.stringify({ code: error.code, data: JSON.stringify({ message: error.message }) });
      }
      log.note(4, `[engine] ${command} failed: ${error instanceof Error ? error.stack : error}`);
      return failedAnswer;
    }
  };

  return async (command, argsText) => {
    const asked = performance.now();
    const answerText = await answer(command, argsText);
    if (log.detailed && command !== "debug/writeLog") {
      log.note(0, `[engine] ${command} took ${(performance.now() - asked).toFixed(1)} ms`);
    }
    return answerText;
  };
}

function readArgs(argsText: string | undefined) {
  if (!argsText) return undefined;
  try {
    return JSON.parse(argsText);
  } catch {
    // The parser's own message quotes the text, which may hold a password.
    throw new Error("the arguments are not JSON");
  }
}

export function hasEntry<Table extends object>(table: Table, name: PropertyKey): name is keyof Table {
  return Object.hasOwn(table, name);
}
