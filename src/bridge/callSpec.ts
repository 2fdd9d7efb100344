/** Calls methods of one of the host's objects by name: one, several without arguments, or each with its arguments. */
export type CallSpec<Target> =
  Method<Target> | Method<Target>[] | { [Name in Method<Target>]?: Given<Parameters<FunctionOf<Target, Name>>> };

/** The results, in the form in which the methods were named. */
export type CallAnswer<Target, Spec> =
  Spec extends Method<Target>
    ? Returned<Target, Spec>
    : Spec extends Method<Target>[]
      ? Returned<Target, Spec[number]>[]
      : { [Name in keyof Spec & Method<Target>]: Returned<Target, Name> };

type Method<Target> = keyof Target & string;
type FunctionOf<Target, Name extends keyof Target> = Extract<Target[Name], (...args: never) => unknown>;
type Returned<Target, Name extends keyof Target> = Awaited<ReturnType<FunctionOf<Target, Name>>>;
/** A single argument may stand without its list, unless it is a list itself. */
type Given<Args extends unknown[]> =
  Args | (Required<Args> extends [infer Only] ? Exclude<Only, readonly unknown[]> : never);

export type CallbackName = `ipc_callback_${string}`;

/** Stands for a page's function in a message to the host. The function can be called once. */
export interface CallbackObject {
  name: CallbackName;
  type: "IPC_FUNCTION_TYPE";
}
