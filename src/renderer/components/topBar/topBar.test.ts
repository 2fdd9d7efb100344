import { expect, test } from "vitest";
import { openMemoryChannel } from "../../../bridge/memoryChannel.ts";
import { installPageHelpers } from "../../../bridge/pageHelpers.ts";
import { WindowType } from "../../../common/windowConfig.ts";
import { createTopBar } from "./topBar.ts";

const page = openMemoryChannel({});
installPageHelpers(page);

const plain = { showTopBar: true, showMinBtn: true, showMaxBtn: true, selfClose: false };

test.each([
  ["sign-in", WindowType.login, { showMinBtn: false, showMaxBtn: false, title: "" }],
  ["home", WindowType.home, { showTopBar: false }],
  ["settings", WindowType.setting, { showMinBtn: false, showMaxBtn: false }],
  ["browser", WindowType.browser, { selfClose: true }],
  ["any other kind", WindowType.history, {}],
])("the title bar of a window for %s", (_, type, differences) => {
  const bar = createTopBar("index.html#/new", "Kelvo");
  page.deliver("setTopBarWithType", WindowType.login);
  page.deliver("updateWinTitle", "消息管理器");
  page.deliver("setTopBarWithType", type);
  expect(bar).toMatchObject({ ...plain, title: "消息管理器", ...differences });
});

test("missing fields of a configuration get their defaults, whatever was set before", () => {
  const bar = createTopBar("index.html#/new", "Kelvo");
  page.deliver("setTopBarWithConfig", { showTopBar: true, showMax: false, showAlwaystop: true, selfClose: true });
  expect(bar).toMatchObject({ ...plain, showMaxBtn: false, showAlwaystopBtn: true, selfClose: true });
  page.deliver("setTopBarWithConfig", { showTopBar: true });
  expect(bar).toMatchObject({ ...plain, showMiniBtn: false, showAlwaystopBtn: false, blackMode: false });
});

test("the sign-in page has its own title bar from the first frame on", () => {
  expect(createTopBar("index.html#/login", "Kelvo")).toMatchObject({ title: "", showMaxBtn: false });
});

test("a window without a title shows none in its title bar", () => {
  const bar = createTopBar("index.html#/new", "Kelvo");
  page.deliver("updateWinTitle", undefined);
  expect(bar.title).toBe("");
});
