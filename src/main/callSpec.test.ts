/*
 * Tests both directions of calls between a page and the host: a page naming members of a host
 * object, and the host calling back functions that a page has passed.
 */
import { expect, test } from "vitest";
import type { CallSpec } from "../bridge/callSpec.ts";
import { runCallSpec, unwrapIpcFunctions } from "./callSpec.ts";
import { fakeWindow } from "./fakeShell.ts";

/**
 * The private field makes `getSize` throw unless it is called on the target itself.
 */
class Target {
  #size = [300, 420];
  title = "Chat";
  shown = false;
  getSize = async () => this.#size;
  setSize(...size: number[]) {
    this.#size = size;
  }
  setBounds(...args: unknown[]) {
    return args;
  }
}

// A false property gives `undefined`, because falsy members are not told apart from absent values.
// In the object form the calls run in order, so `getSize` already sees the 1 and 2 that `setSize`
// has stored.
test.each<[string, unknown, unknown]>([
  ["a method", "getSize", [300, 420]],
  ["a property", "title", "Chat"],
  ["a property that is false", "shown", undefined],
  ["several, in order", ["title", "getSize", "absent"], ["Chat", [300, 420], undefined]],
  ["one after the other", { setSize: [1, 2], getSize: [] }, { setSize: undefined, getSize: [1, 2] }],
  ["arguments in a list", { setBounds: [{ x: 1 }] }, { setBounds: [{ x: 1 }] }],
  ["one argument by itself", { setBounds: { x: 1 } }, { setBounds: [{ x: 1 }] }],
  ["nothing", "", undefined],
  ["the way out of the object", ["constructor", "__proto__", "toString"], [undefined, undefined, undefined]],
])("a page's call to an object of the host: %s", async (_, spec, answer) => {
  expect(await runCallSpec(new Target(), spec as CallSpec<Target>)).toEqual(answer);
});

test("callbacks are sent to the page that has passed them, as long as it exists", () => {
  const page = fakeWindow(7);
  // The callback lies in an object within a list, so it is found only if the search goes down
  // through both.
  const given = { param: [1, { closeCb: { type: "IPC_FUNCTION_TYPE", name: "callback" } }], type: "dialog" };
  const { param, type } = unwrapIpcFunctions(given, page) as {
    param: [number, { closeCb: (...args: unknown[]) => void }];
    type: string;
  };
  expect([param[0], type]).toEqual([1, "dialog"]);

  param[1].closeCb("closed", 2);
  // From here on the callback does nothing, which leaves a single message in `sent`.
  page.close();
  param[1].closeCb("too late");
  expect(page.sent).toEqual([["callback", "closed", 2]]);
});
