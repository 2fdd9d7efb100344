import { vi } from "vitest";
import type { Id } from "../ids.ts";
import { request } from "../ipcBridge.ts";
import type { ArgsOf, Command, ResultOf } from "../native.ts";

/** What a test needs of a record: any field may be left out, but none may be wrong. Ids are plain texts. */
export type Sketch<Whole> =
  Whole extends Id<string>
    ? string
    : Whole extends readonly (infer Item)[]
      ? readonly Sketch<Item>[]
      : Whole extends object
        ? { [Field in keyof Whole]?: Sketch<Whole[Field]> }
        : Whole;

export type EngineAnswer<Name extends Command> = Sketch<ResultOf<Name>>;

/** What the engine answers to each command. Without a code it is a success. */
export type EngineAnswers = {
  [Name in Command]?: EngineAnswer<Name> | ((args: ArgsOf<Name>) => EngineAnswer<Name> | Promise<EngineAnswer<Name>>);
};

/**
 * For tests that replace the bridge: `request` answers from this table, and `others` to all other commands. The table
 * is read at each request, so a test may still change it.
 */
export function engineAnswers(answers: EngineAnswers, others: { code: number; message?: string } = { code: 0 }): void {
  const table = answers as Record<string, object | ((args: unknown) => object | Promise<object>)>;
  const answer = async (command: string, args: unknown, callback?: (result: object) => void) => {
    const given = table[command] ?? others;
    const result = { code: 0, ...(typeof given === "function" ? await given(args) : given) };
    const whole = result.code === 0 ? { data: {}, ...result } : result; // a success always has data
    callback?.(whole);
    return whole;
  };
  vi.mocked(request).mockImplementation(answer as typeof request);
}
