import { DISK_FULL, FAILED, UNREACHABLE } from "../common/codes/serverError.ts";
import { i18n } from "../common/translator.ts";
import { troubleOf } from "../common/trouble.ts";
import type { Log } from "./log.ts";
import { diskFullText } from "./warnings.ts";

/** Carries out a command and returns the answer as JSON. It never rejects. */
export type Answer = (command: string, argsText: string | undefined) => Promise<string>;

export type CommandTable<Table> = { [Name in keyof Table]: { args: unknown; data: unknown; beside?: object } };

type Outcome<Entry extends { data: unknown }> = Entry extends { beside: infer Fields extends object }
  ? AnswerWithFields<Fields, Entry["data"]>
  : Entry["data"];

/** A function for each command of a table. `Needs` is what each gets besides the arguments. */
export type HandlersFor<Table extends CommandTable<Table>, Needs> = {
  [Name in keyof Table]: (
    args: Table[Name]["args"],
    needs: Needs,
  ) => Outcome<Table[Name]> | Promise<Outcome<Table[Name]>>;
};

/** An answer with fields beside its code and data. */
export class AnswerWithFields<Fields extends object, Data> {
  readonly fields: Fields;
  readonly data: Data;

  constructor(fields: Fields, data: Data) {
    this.fields = fields;
    this.data = data;
  }
}

/**
 * Thrown by a command that refuses. Pages show the message to the person (`reasonOf`), so it has to be a translated
 * text in plain words. Without one they say that it has failed.
 */
export class Refusal extends Error {
  readonly code: number;
  readonly details: object;
  readonly beside: object;

  constructor(code: number, message = "", details: object = {}, beside: object = {}) {
    super(message);
    this.code = code;
    this.details = details;
    this.beside = beside;
  }
}

/** A refusal whose data is the text alone, for callers that show the data as it is. */
export class PlainRefusal extends Refusal {
  constructor(message = "") {
    super(FAILED, message);
  }
}
export { FAILED, UNREACHABLE };

export const noConnection = () => new Refusal(UNREACHABLE, i18n.t("网络不可用，请稍后再试"));

const failedAnswer = JSON.stringify({ code: FAILED });

export function answerWith<Table extends CommandTable<Table>, Needs extends { log: Log }>(
  handlers: HandlersFor<Table, Needs>,
  needs: Needs,
  failed: (error: unknown) => void = () => {},
): Answer {
  const { log } = needs;

  const answer: Answer = async (command, argsText) => {
    if (!hasEntry(handlers, command)) {
      log.note(4, `[engine] ${command} is unknown or comes before the start`);
      return failedAnswer;
    }
    try {
      const outcome = await handlers[command](readArgs(argsText), needs);
      const { fields, data } = outcome instanceof AnswerWithFields ? outcome : new AnswerWithFields({}, outcome);
      return JSON.stringify({ code: 0, ...fields, data: JSON.stringify(data) });
    } catch (error) {
      if (error instanceof Refusal) return refusedAnswer(error);
      if (troubleOf(error) === "closed") return refusedAnswer(noConnection()); // somebody has quit meanwhile
      log.note(4, `[engine] ${command} failed: ${error instanceof Error ? error.stack : error}`);
      failed(error);
      if (troubleOf(error) === "diskFull") return refusedAnswer(new Refusal(DISK_FULL, diskFullText()));
      return isUnreachable(error) ? refusedAnswer(noConnection()) : failedAnswer;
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

/** Whether a store is locked, may not be written, cannot be read or cannot be opened. */
export function isUnreachable(error: unknown): boolean {
  const code = error instanceof Error && "errcode" in error ? Number(error.errcode) & 0xff : 0;
  return [5, 8, 10, 14].includes(code) && troubleOf(error) !== "diskFull";
}

/** The message is in the data and beside the code, because callers read one or the other. */
function refusedAnswer(refusal: Refusal): string {
  const { code, message, details, beside } = refusal;
  if (refusal instanceof PlainRefusal && message) return JSON.stringify({ code, data: JSON.stringify(message) });
  const told = { ...(message && { message }), ...details };
  // Some callers use the data whatever the code is: without a message there must be none.
  if (Object.keys(told).length === 0) return JSON.stringify({ code, ...beside });
  return JSON.stringify({ code, ...beside, message, data: JSON.stringify(told) });
}

function readArgs(argsText: string | undefined) {
  if (!argsText) return undefined;
  try {
    return JSON.parse(argsText);
  } catch {
    // The parser's message would quote the text, which may contain a password.
    throw new Error("the arguments are not JSON");
  }
}

export function hasEntry<Table extends object>(table: Table, name: PropertyKey): name is keyof Table {
  return Object.hasOwn(table, name);
}
