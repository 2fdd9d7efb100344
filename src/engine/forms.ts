/**
 * A form checks a value from outside. It returns the known fields and leaves out all others. Missing fields get empty
 * values, so that old data stays readable. A value of a wrong type throws `Unfit`.
 */
export type Form<Value> = (given: unknown) => Value;

export class Unfit extends Error {}

export const text =
  <Text extends string = string>(mostUnits = Number.POSITIVE_INFINITY): Form<Text> =>
  (given) => {
    const found = given ?? "";
    if (typeof found !== "string" || found.length > mostUnits) throw new Unfit();
    return found as Text;
  };

export const number: Form<number> = (given) => {
  const found = given ?? 0;
  if (typeof found !== "number") throw new Unfit();
  return found;
};

/** A size, a time or a count. */
export const amount: Form<number> = (given) => {
  const found = number(given);
  if (found < 0) throw new Unfit();
  return found;
};

export const truth: Form<boolean> = (given) => {
  const found = given ?? false;
  if (typeof found !== "boolean") throw new Unfit();
  return found;
};

export const oneOf =
  <Value extends number>(...values: Value[]): Form<Value> =>
  (given) => {
    const found = values.find((value) => value === (given ?? values[0]));
    if (found === undefined) throw new Unfit();
    return found;
  };

export const list =
  <Entry>(entry: Form<Entry>): Form<Entry[]> =>
  (given) => {
    const found = given ?? [];
    if (!Array.isArray(found)) throw new Unfit();
    return found.map((one) => entry(one));
  };

export const optional =
  <Value>(form: Form<Value>): Form<Value | undefined> =>
  (given) =>
    given === undefined || given === null ? undefined : form(given);

export function record<Fields extends object>(forms: { [Name in keyof Fields]-?: Form<Fields[Name]> }): Form<Fields> {
  const known = Object.entries<Form<unknown>>(forms);
  return (given) => {
    const fields = fieldsOf(given ?? {});
    const read = known.map(([name, form]) => [name, form(fields[name])] as const);
    return Object.fromEntries(read.filter(([, value]) => value !== undefined)) as Fields;
  };
}

export function fieldsOf(given: unknown): Readonly<Record<string, unknown>> {
  if (typeof given !== "object" || given === null || Array.isArray(given)) throw new Unfit();
  return given as Readonly<Record<string, unknown>>;
}

/** Whether a value is nested too deep. Recursive functions would exceed the stack. */
export function isDeeper(given: unknown, levels: number): boolean {
  if (typeof given !== "object" || given === null) return false;
  return levels === 0 || Object.values(given).some((value) => isDeeper(value, levels - 1));
}
