import type { Id } from "../ids.ts";

/**
 * What a test needs of a record: any field may be left out, but none may be wrong. Ids are plain texts. The compiler
 * notices unknown fields only where a record is written in place, not in a function's result.
 */
export type Sketch<Whole> =
  Whole extends Id<string>
    ? string
    : Whole extends readonly (infer Item)[]
      ? readonly Sketch<Item>[]
      : Whole extends object
        ? { [Field in keyof Whole as Sketch<Field>]?: Sketch<Whole[Field]> }
        : Whole;
