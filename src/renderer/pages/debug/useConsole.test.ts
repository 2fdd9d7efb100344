import { expect, test, vi } from "vitest";
import { withoutPasswords } from "./useConsole.ts";

vi.mock("../../../bridge/ipcBridge.ts");

test("what is remembered holds no password, however deep it stands", () => {
  const args = { account: "lin", oldPassword: "a", more: [{ userNewPassword: { text: "b" } }] };
  expect(withoutPasswords(args, JSON.stringify(args))).toBe(
    '{"account":"lin","oldPassword":"","more":[{"userNewPassword":""}]}',
  );
  expect(withoutPasswords({ a: 1 }, '{ "a": 1 }')).toBe('{ "a": 1 }');
});
