import { beforeEach, expect, test, vi } from "vitest";
import { openMemoryChannel } from "../../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../../bridge/pageHelpers.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { type AppContext, appHelper } from "../appHelper.ts";
import { openOtherMsg, openWindowsImg, quickLook } from "./opening.ts";

vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../log.ts");
vi.mock("../browserWindows.ts", async (load) => ({
  ...(await load<typeof import("../browserWindows.ts")>()),
  openBrowser: async ({ url }: { url: string }) => void seen.push(url),
  tellForPhones: async () => void seen.push("请在移动端打开"),
}));

/** What was opened, and which messages were shown. */
let seen: unknown[];

beforeEach(() => {
  seen = [];

  appHelper.init({ $toast: ({ tips }) => void seen.push(tips) } as AppContext);
  const request = (name: string, [first]: unknown[]) => {
    if (name === "look_at_files") return String(first).includes("gone") ? [] : [{ isFolder: false }];
    if (name === "parseImageWH") return { width: 40, height: 30 };
    if (first === "/run.desktop") throw new Error("Launchers are not opened");
    seen.push(first);
    return {};
  };
  installPageHelpers(openMemoryChannel({ request }));
});

test.each<[string, Partial<PageMessage>, unknown[]]>([
  ["a link", { contentType: 13, url: "a.example/x" }, ["http://a.example/x"]],
  ["a link that a server has marked", { contentType: 13, url: "!=!=:https://a.example/x" }, ["https://a.example/x"]],
  ["a link to a page for phones", { contentType: 13, url: "zipapp://x/y" }, ["请在移动端打开"]],
  ["a card of an application for phones", { contentType: 38, url: "zipapp://x/y" }, ["请在移动端打开"]],
  ["a link to a file of this machine", { contentType: 13, url: "file:///etc/passwd" }, []],
  ["a forwarded record", { contentType: 4 }, [{ showForwardMsgWin: [{ contentType: 4 }] }]],
  ["a file", { contentType: 3, fileLocalPath: "file:///a b.txt" }, ["/a b.txt"]],
  ["a file that is gone", { contentType: 3, fileLocalPath: "/gone" }, ["文件不存在"]],
  ["a file that the desktop does not take", { contentType: 3, fileLocalPath: "/run.desktop" }, ["打开失败"]],
  ["a file that was never fetched", { contentType: 3 }, []],
])("opening %s", async (_, message, expected) => {
  await openOtherMsg(message);
  expect(seen).toEqual(expected);
});

test("a quick preview opens cards, but starts no program for a file", async () => {
  await quickLook({ contentType: 3, fileLocalPath: "/a.txt" });
  await quickLook({ contentType: 13, url: "https://a.example/" });
  expect(seen).toEqual(["https://a.example/"]);
});

test("a picture of unknown size is measured before it is shown", async () => {
  await openWindowsImg({ contentType: 1, fileLocalPath: "file:///a.png" } as PageMessage, true);
  expect(seen).toMatchObject([{ showImgPreviewWin: [{ param: { msg: { width: 40, height: 30 } } }] }]);
});
