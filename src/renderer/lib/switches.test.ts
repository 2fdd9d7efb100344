import { expect, test, vi } from "vitest";
import { corpConfig } from "./corpConfig.ts";
import { getChatMaxCount } from "./switches.ts";

test.each([
  ["on", true, 5000],
  ["off", false, 2000],
])("the size of large groups is %s", async (_, isOn, expected) => {
  vi.spyOn(corpConfig, "get").mockResolvedValue(isOn);
  expect(await getChatMaxCount()).toBe(expected);
});
