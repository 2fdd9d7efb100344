import { expect, test } from "vitest";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../bridge/pageHelpers.ts";
import { getBaseWinUrl, getDialogWinUrl } from "./windowAddress.ts";

test("a page keeps its address when that of the host changes", () => {
  let winURL = "/index.html?lang=zh_CN";
  installPageHelpers(openMemoryChannel({ request: (_, [path]) => path === "sharedObject.winURL" && winURL }));
  expect(getBaseWinUrl()).toBe("/index.html?lang=zh_CN");
  winURL = "/index.html?lang=en_US";
  expect(getDialogWinUrl()).toBe("/index.html?lang=zh_CN#/dialog");
});
