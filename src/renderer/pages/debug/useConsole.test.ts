/*
 * Checks that `withoutPasswords` empties password values, nested ones too.
 */
import { expect, test, vi } from "vitest";
import { withoutPasswords } from "./useConsole.ts";

vi.mock("../../../bridge/ipcBridge.ts");

test("stored commands contain no passwords at any depth", () => {
  const args = { account: "lin", oldPassword: "a", more: [{ userNewPassword: { text: "b" } }] };
  expect(withoutPasswords(args, JSON.stringify(args))).toBe(
    '{"account":"lin","oldPassword":"","more":[{"userNewPassword":""}]}',
  );
  // Without a password the typed text comes back with its own spacing, not serialised anew.
  expect(withoutPasswords({ a: 1 }, '{ "a": 1 }')).toBe('{ "a": 1 }');
});
