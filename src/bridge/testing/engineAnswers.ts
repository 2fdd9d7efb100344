import { vi } from "vitest";
import type { Id } from "../ids.ts";
import { request } from "../ipcBridge.ts";
import type { ArgsOf, Command, NativeResult, ResultOf } from "../native.ts";

/** What a test needs of a record: any field may be left out, but none may be wrong. Ids are plain texts. */
export type Sketch<Whole> =
  Whole extends Id<string>
    ? string
    : Whole extends readonly (infer Item)[]
      ? readonly Sketch<Item>[]
      : Whole extends object
        ? { [Field in keyof Whole as Sketch<Field>]?: Sketch<Whole[Field]> }
        : Whole;

export type EngineAnswer<Name extends Command> = Sketch<ResultOf<Name>>;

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
  const table = answers as Record<
    string,
    Soon<Partial<NativeResult>> | ((args: unknown) => Soon<Partial<NativeResult>>)
  >;
  const answer = async (command: string, args: unknown, callback?: (result: object) => void) => {
    const given = table[command] ?? others;
    const { code = 0, ...rest } = await (typeof given === "function" ? given(args) : given);
    // A success always has data, and a refusal repeats its reason there.
    const data = code === 0 ? {} : rest.message && { message: rest.message };
    const result = { code, data, ...rest };
    callback?.(result);
    return result;
  };
  vi.mocked(request).mockImplementation(answer as typeof request);
}
