import { vi } from "vitest";
import { request } from "../ipcBridge.ts";
import type { ArgsOf, Command, NativeResult, ResultOf } from "../native.ts";
import type { Sketch } from "./sketch.ts";

/** Some refusals have their reason as data. */
export type EngineAnswer<Name extends Command> = Sketch<ResultOf<Name>> | { code: number; data: string };

type Soon<Answer> = Answer | Promise<Answer>;

/** What the engine answers to each command, now or later. Without a code it is a success. */
export type EngineAnswers = {
  [Name in Command]?: Soon<EngineAnswer<Name>> | ((args: ArgsOf<Name>) => Soon<EngineAnswer<Name>>);
};

/**
 * For tests that replace the bridge: `request` answers from this table, and `others` to all other commands. The table
 * is read at each request, so a test may still change it.
 */
export function engineAnswers(answers: EngineAnswers, others: { code: number; message?: string } = { code: 0 }): void {
  type Given = Soon<Partial<NativeResult>>;
  const table = answers as Record<string, Given | ((args: unknown) => Given)>;
  const answer = async (command: string, args: unknown, callback?: (result: object) => void) => {
    const given = table[command] ?? others;
    const { code = 0, message, ...rest } = await (typeof given === "function" ? given(args) : given);
    // A success always has data, and a refusal repeats its reason there.
    const data = message === undefined ? undefined : { message };
    const result = { code, message, data: code === 0 ? {} : data, ...rest };
    callback?.(result);
    return result;
  };
  vi.mocked(request).mockImplementation(answer as typeof request);
}
