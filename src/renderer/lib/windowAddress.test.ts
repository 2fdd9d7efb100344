import { expect, test } from "vitest";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../bridge/pageHelpers.ts";
import { getBaseWinUrl, getDialogWinUrl } from "./windowAddress.ts";

test("the addresses of further pages keep the language of this one, also when the host has changed its own", () => {
  let winURL = "/index.html?lang=zh_CN";
  installPageHelpers(openMemoryChannel({ request: (_, [path]) => path === "sharedObject.winURL" && winURL }));
  expect(getBaseWinUrl()).toBe("/index.html?lang=zh_CN");
  winURL = "/index.html?lang=en_US";
  expect(getDialogWinUrl()).toBe("/index.html?lang=zh_CN#/dialog");
});
