import { expect, test, vi } from "vitest";
import { request } from "../../bridge/ipcBridge.ts";
import { getChatMaxCount } from "./switches.ts";

vi.mock("../../bridge/ipcBridge.ts", () => ({ request: vi.fn() }));

test.each([
  ["on", 0, { data: true }, 5000],
  ["off", 0, { data: false }, 2000],
  ["refused", 1, undefined, 2000],
])("large groups are %s", async (_, code, data, expected) => {
  vi.mocked(request).mockResolvedValue({ code, data });
  expect(await getChatMaxCount()).toBe(expected);
});
