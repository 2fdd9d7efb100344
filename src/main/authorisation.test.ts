/*
 * Checks who gets the client's single authorisation, by the answers to the requests and by
 * `sharedObject.permission.authing`. The handler is served once for all tests and remembers its
 * holder between them, so each test begins by releasing it.
 */
import { beforeEach, expect, test } from "vitest";
import { serveAuthorisations } from "./authorisation.ts";
import type { FakeWindow } from "./fakeShell.ts";
import { fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";
import { sharedObject } from "./sharedObject.ts";

const table = createRequestTable();
serveAuthorisations(table);
const [one, other] = [fakeWindow(1), fakeWindow(2)];
const ask = (window: FakeWindow, name: string, ...args: unknown[]) =>
  table.request({ window, kind: "own" }, name, args, "answered");

beforeEach(async () => {
  await ask(one, "end_authorisation");
  // Ending the authorisation only turns 1 into 0, and only for its holder, so any other value has
  // to be cleared by hand.
  sharedObject.permission.authing = 0;
});

test("only one window at a time can authorise, and the next one after it has ended", async () => {
  expect(await Promise.all([ask(one, "begin_authorisation"), ask(other, "begin_authorisation")])).toEqual([
    true,
    false,
  ]);
  // A window that does not hold the authorisation cannot end it.
  await ask(other, "end_authorisation");
  expect(sharedObject.permission.authing).toBe(1);
  await ask(one, "end_authorisation");
  expect(sharedObject.permission.authing).toBe(0);
});

test.each<[string, (window: FakeWindow) => void]>([
  ["is killed", (window) => window.destroy()],
  ["loads its page anew", (window) => window.happen("dom-ready")],
])("a window that %s does not block later authorisations", async (_, go) => {
  const window = fakeWindow(3);
  await ask(window, "begin_authorisation");
  go(window);
  expect(await ask(one, "begin_authorisation")).toBe(true);
});

test("an open invitation lets only the window authorise that has accepted it", async () => {
  sharedObject.permission.authing = 2;
  expect(await ask(one, "begin_authorisation")).toBe(false);
  // The invitation is used up: 2 becomes 1, as with any other authorisation.
  expect(await ask(one, "begin_authorisation", true)).toBe(true);
  expect(sharedObject.permission.authing).toBe(1);
});
