import { expect, test, vi } from "vitest";
import { bigIntMoreThanOther, transToBigInt } from "./bigIntTool.ts";

test.each([
  ["7000000000000000002", "7000000000000000001", 1],
  ["7000000000000000001", "7000000000000000002", -1],
  ["9", "10", -1],
  ["9007199254740991", 9007199254740991, 0],
  ["-1", 0, -1],
])("comparing %s with %s", (a, b, order) => {
  expect(bigIntMoreThanOther(a, b)).toBe(order);
});

test.each(["", " ", "abc", "0x10", "1.5", 1.5, Number.NaN])("%j is no integer", (value) => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  expect(bigIntMoreThanOther("1", value)).toBeUndefined();
  expect(error).toHaveBeenCalledOnce();
  expect(() => transToBigInt(value)).toThrow();
  error.mockRestore();
});
