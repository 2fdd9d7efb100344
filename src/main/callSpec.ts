import type { CallbackObject, CallSpec } from "../bridge/callSpec.ts";
import type { ShellWindow } from "../shell/types.ts";

/** Calls or reads the members of a host object that a page has named, one after the other. */
export async function runCallSpec<Target extends object>(
  target: Target | undefined,
  spec: CallSpec<Target> | undefined,
): Promise<unknown> {
  if (!target || !spec) return undefined;
  if (typeof spec === "string") return callMember(target, spec);
  if (Array.isArray(spec)) {
    const results: unknown[] = [];
    for (const name of spec) results.push(await callMember(target, name));
    return results;
  }
  const results: [name: string, result: unknown][] = [];
  for (const [name, args] of Object.entries(spec)) {
    results.push([name, await callMember(target, name, Array.isArray(args) ? args : [args])]);
  }
  return Object.fromEntries(results);
}

export async function callMember(target: object, name: string, args: unknown[] = []): Promise<unknown> {
  // Members that every object has, such as `constructor`, would give a page access to more than this object.
  if (!(name in target) || name in Object.prototype) {
    console.error(`A page has asked for "${name}", which is not there`);
    return undefined;
  }
  const member: unknown = Reflect.get(target, name);
  if (!member) return undefined;
  return typeof member === "function" ? Reflect.apply(member, target, args) : member;
}

/**
 * Replaces each callback that a page has sent, which arrives as an object with a name, by a function that calls it in
 * the page.
 */
export function unwrapIpcFunctions(value: unknown, page: ShellWindow): unknown {
  if (Array.isArray(value)) return value.map((part) => unwrapIpcFunctions(part, page));
  if (typeof value !== "object" || value === null) return value;
  if (isCallbackObject(value)) {
    return (...args: unknown[]) => {
      // The page may have closed before the callback is called, for example when it waits for a window to close.
      if (!page.isDestroyed()) page.send(value.name, ...args);
    };
  }
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, unwrapIpcFunctions(part, page)]));
}

function isCallbackObject(value: object): value is CallbackObject {
  return "type" in value && value.type === "IPC_FUNCTION_TYPE";
}
