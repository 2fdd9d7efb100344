import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { field, messages, openChat, TOGETHER } from "./chatting.ts";
import { hasKeys, pageOf } from "./childWindows.ts";
import { onScreen } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { click, press } from "./input.ts";
import { signedIn } from "./situations.ts";
import { compose, rowOf, textIn } from "./writing.ts";

const SEARCH = "conversation/searchUserAndConver";

const searchField = (page: Page) => page.getByRole("combobox", { name: "搜索" });
const results = (page: Page) => page.getByRole("listbox", { name: "搜索结果" });
const active = (page: Page, text: string) =>
  results(page).getByRole("option", { selected: true }).filter({ hasText: text }).waitFor();
const isOpen = (page: Page, name: string) => page.getByRole("heading", { name }).waitFor();
const hasFocus = (target: ReturnType<typeof field>) => target.and(target.page().locator(":focus")).waitFor();

test("a colleague can be found by the sound of the name and written to, by keyboard alone", async () => {
  const { page } = await signedIn();
  // Enter is pressed before the results arrive, and applies to the whole text.
  await ask(page, "debug/disturb", { command: SEARCH, delayMs: 500, times: 2 });
  await page.keyboard.press("Alt+s");
  await page.keyboard.type("yanshuy\n");
  await isOpen(page, "严书瑶");
  await hasFocus(field(page));
  await page.keyboard.type("发票收到了吗\n");
  await messages(page).filter({ hasText: "发票收到了吗" }).waitFor();
  await page.getByRole("option", { selected: true }).filter({ hasText: "严书瑶" }).waitFor();
  expect(await searchField(page).inputValue()).toBe("");

  await page.keyboard.type("写到一半");
  await page.keyboard.press("Control+f");
  await page.keyboard.type("陈志远");
  await active(page, "青禾研究院/信息化部");
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("ArrowDown");
  await active(page, "包含: 陈志远");
  await page.keyboard.press("Escape");
  await results(page).waitFor({ state: "detached" });
  await hasFocus(field(page));
  await isOpen(page, "严书瑶");
  await page.keyboard.type("再写");
  expect(await field(page).innerText()).toBe("写到一半再写");

  await searchField(page).fill("wufan");
  await results(page).getByRole("option", { name: "午饭去哪吃" }).click();
  await isOpen(page, "午饭去哪吃");

  await searchField(page).fill("文件传输");
  await page.keyboard.press("Enter");
  await isOpen(page, "文件传输助手");
});

test("unfinished composed words are not searched, and failures and refusals keep the typed text", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  await hasFocus(field(page));
  await searchField(page).click();
  await page.keyboard.type("许");
  await active(page, "许文博");
  const word = await compose(page, "wen");
  await word.press("Enter");
  await word.press("Escape");
  expect(await searchField(page).inputValue()).toBe("许wen");
  await word.finish("文");
  await eventually(async () => {
    const asked = (await callsOf(page, SEARCH)).map((args) => (args as { keyword: string }).keyword);
    expect([...new Set(asked)]).toEqual(["许", "许文"]);
  });
  await isOpen(page, "陈志远");

  await searchField(page).fill("<b>%_");
  await eventually(async () => expect(await results(page).allInnerTexts()).toEqual(["查看相关聊天记录"]));

  await ask(page, "debug/disturb", { command: SEARCH, code: -1, times: 1 });
  await searchField(page).fill("俞清和");
  await page.getByRole("button", { name: "重试" }).click();
  await active(page, "俞清和");

  await page.keyboard.press("Enter");
  await eventually(async () => {
    const texts = await Promise.all(app.pages().map((shown) => shown.locator("dialog").allInnerTexts()));
    expect(texts.flat().join()).toContain("通过你的申请后");
  });
  expect(await callsOf(page, "conversation/createConversation")).toEqual([]);
  expect(await searchField(page).inputValue()).toBe("俞清和");

  await page.getByRole("dialog").getByRole("button", { name: "取消" }).click();
  await hasFocus(searchField(page));
  await page.keyboard.press("Escape");
  await hasFocus(field(page));
});

test("a group of results can be unfolded and folded, by mouse and by keyboard", async () => {
  const { page } = await signedIn();
  const rows = () => results(page).getByRole("option").allInnerTexts();
  await searchField(page).fill("i");
  await results(page).getByRole("button", { name: "联系人: 查看更多" }).click();
  const fewer = results(page).getByRole("button", { name: "联系人: 收起" });
  await fewer.waitFor();
  const whole = await rows();
  expect(new Set(whole).size).toBe(whole.length);
  expect(whole.length).toBeGreaterThan(8);

  // The search field still has the focus.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await results(page).getByRole("button", { name: "联系人: 查看更多" }).waitFor();
  expect((await rows()).slice(0, 3)).toEqual(whole.slice(0, 3));
  await page.keyboard.press("Escape");
  await results(page).waitFor({ state: "detached" });

  await searchField(page).fill("i");
  await searchField(page).blur();
  await page.getByRole("button", { name: "清空" }).click();
  await hasFocus(searchField(page));
});

test("selected people stay in the field until their common chat is opened; markup in names is text", async () => {
  const { page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => change.run`UPDATE people SET name = '<img src=x>' WHERE account = 'zhouruotong'`),
  });
  const bar = page.locator("label").filter({ has: searchField(page) });
  await page.keyboard.press("Control+f");
  for (const [typed, name, end] of [
    ["陈志远", "陈志远", "，"],
    ["<img", "<img src=x>", ";"],
    ["沈嘉树", "沈嘉树", ","],
  ]) {
    await page.keyboard.type(typed!);
    await active(page, name!);
    await page.keyboard.type(end!);
  }
  expect(await bar.innerText()).toBe("陈志远\n<img src=x>\n沈嘉树");
  await page.keyboard.press("Backspace");
  expect(await bar.innerText()).toBe("陈志远\n<img src=x>");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "陈志远、<img src=x>" }).waitFor();
  expect(await bar.innerText()).toBe("");

  await page.keyboard.press("Control+f");
  await page.keyboard.type("俞清和");
  await active(page, "俞清和");
  await page.keyboard.type(",\n");
  await page.getByRole("dialog").getByText("对方通过你的申请后，才可以开始聊天").waitFor();
  expect(await bar.innerText()).toBe("俞清和");

  await page.getByRole("button", { name: "取消" }).click();
  await page.keyboard.press("Control+f");
  await page.keyboard.type("陈志远");
  await active(page, "陈志远");
  await page.keyboard.type(",\n");
  await page.getByRole("dialog").getByText("你没有权限和俞清和聊天/通话").waitFor();
  expect(await bar.innerText()).toBe("俞清和\n陈志远");
});

test("the card of a found person opens by key and mouse, and the search continues afterwards", async () => {
  const { page } = await signedIn();
  const card = page.getByRole("dialog", { name: "陈志远" });
  await searchField(page).fill("陈志远");
  await active(page, "陈志远");
  await page.keyboard.press("ArrowRight");
  await hasFocus(card);
  await page.keyboard.press("Escape");
  await hasFocus(searchField(page));
  await card.waitFor({ state: "detached" });

  const sign = results(page).getByRole("button", { name: "名片" });
  await sign.hover();
  await card.hover();
  await page.keyboard.type("1");
  await card.waitFor({ state: "detached" });
  await page.keyboard.press("Backspace");

  await results(page).getByTitle("查看陈志远的资料").click();
  await card.getByText("chenzhiyuan@qinghe.example").waitFor();
  await page.keyboard.press("Escape");
  await hasFocus(searchField(page));
  await page.keyboard.press("Enter");
  await isOpen(page, "陈志远");
});

test("somebody outside can be found by their number and added", async () => {
  const { page } = await signedIn();
  await searchField(page).fill("15400001056");
  await results(page).getByRole("option", { name: "网络查找手机号:15400001056" }).waitFor();
  await page.keyboard.press("Enter");
  const panel = page.getByRole("dialog", { name: "添加外部联系人" });
  await panel.getByText("乔安娜").waitFor();
  await hasFocus(panel.getByLabel("搜索手机号"));
  await panel.getByRole("button", { name: "添加" }).click();
  await panel.getByText("已添加").waitFor();

  // For an incomplete number there is no result. After it was corrected, Enter searches again.
  await panel.getByLabel("搜索手机号").fill("15400009999");
  await page.keyboard.press("Enter");
  await page.getByText("无法找到该用户").waitFor();
  await page.keyboard.press("Enter");
  await hasFocus(panel.getByLabel("搜索手机号"));
  await page.keyboard.press("Escape");
  await panel.waitFor({ state: "detached" });
});

test("a comma adds nobody who was found by an earlier search", async () => {
  const { page } = await signedIn();
  const search = page.getByRole("search");
  const title = page.getByRole("heading", { level: 1 });
  await page.keyboard.press("Control+f");
  await page.keyboard.type("许文博");
  await search.getByRole("option").first().waitFor();
  await page.keyboard.press("Enter");
  await title.filter({ hasText: "许文博" }).waitFor();
  await page.keyboard.press("Control+f");
  await page.keyboard.type("唐雨桐;顾思齐");
  expect(await search.locator("input").inputValue()).toBe("唐雨桐;顾思齐");
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await title.innerText()).toMatch(/唐雨桐.*顾思齐|顾思齐.*唐雨桐/));
});

test("whoever was put into an unfinished search gets into no later one, but a click goes on with it", async () => {
  const { page } = await signedIn();
  const search = page.getByRole("search");
  const title = page.getByRole("heading", { level: 1 });
  const begin = async () => {
    await page.keyboard.press("Control+f");
    await page.keyboard.type("唐雨桐");
    await search.getByRole("option", { name: "唐雨桐" }).first().waitFor();
    await page.keyboard.type(";顾思");
    await search.getByText("唐雨桐", { exact: true }).waitFor();
    await field(page).click();
  };
  await openChat(page, TOGETHER);
  await begin();
  await page.keyboard.press("Control+f");
  await (await compose(page, "xuwenbo")).finish("许文博");
  await search.getByRole("option", { name: "许文博" }).first().waitFor();
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await title.innerText()).toBe("许文博"));
  await begin();
  await search.getByRole("combobox").click();
  await page.keyboard.press("End");
  await page.keyboard.type("齐");
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await title.innerText()).toMatch(/唐雨桐.*顾思齐|顾思齐.*唐雨桐/));
});

test("whoever goes from the card of a found person to the text box sees the chat again", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  await searchField(page).fill("陈志远");
  await results(page).getByTitle("查看陈志远的资料").click();
  await page.getByRole("dialog", { name: "陈志远" }).getByText("chenzhiyuan@qinghe.example").waitFor();
  await field(page).click({ position: { x: 300, y: 10 } });
  await results(page).waitFor({ state: "hidden" });
});

const clicked = async (piece: Locator) => click(await onScreen(piece));
/** Goes from the search field to the directory and back. */
async function lookElsewhere(page: Page): Promise<void> {
  await clicked(tab(page, "通讯录"));
  await field(page).waitFor({ state: "hidden" });
  await clicked(tab(page, "消息"));
  await field(page).waitFor();
  await hasFocus(searchField(page));
}

test("after a search the next click on a chat opens it, whatever lay over the chats or took their place meanwhile", async () => {
  const { app, page } = await signedIn();
  // The test library makes pages believe that they always have the focus, so this is turned off.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  const opensByClick = async (name: string) => {
    await clicked(rowOf(page, name));
    await isOpen(page, name);
    await hasFocus(field(page));
  };
  await openChat(page, TOGETHER);
  await hasFocus(field(page));

  await press("Control+f", ..."lin");
  await clicked(results(page).getByRole("option", { name: "查看相关聊天记录" }));
  const manager = await pageOf(app, "消息管理器");
  await hasKeys(manager);
  const aside = await page.evaluate((): [number, number] => [screenX + outerWidth / 2, screenY]);
  await manager.evaluate((at) => ipcInvoke("invoke_current_window", { setPosition: at }), aside);
  await eventually(async () => expect(await manager.evaluate(() => screenX)).toBe(aside[0]));
  await opensByClick("平台迁移专项组");
  await press(..."hi");
  await eventually(async () => expect(await textIn(page)).toBe("hi"));

  await press("Control+f");
  await results(page).waitFor();
  await lookElsewhere(page);
  await opensByClick("午饭去哪吃");

  await press("Control+f", ..."yuqinghe");
  await active(page, "俞清和");
  await press("Enter");
  await page.getByRole("dialog").getByText("对方通过你的申请后").waitFor();
  await press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await opensByClick("平台迁移专项组");
  await app.quit();
});

test("whoever turns to the search field again finds the earlier results", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  await hasFocus(field(page));
  await press("Control+f", ..."lin");
  const ways: (() => Promise<void>)[] = [
    () => press("ArrowDown"),
    () => press("Enter"),
    () => press("g"),
    () => press("Control+f"),
    () => press("Alt+s"),
    () => press("Tab", "Shift+Tab"),
    () => clicked(searchField(page)),
    async () => void (await compose(page, "x")),
  ];
  for (const turn of ways) {
    await results(page).waitFor();
    await lookElsewhere(page);
    await press("Alt");
    expect(await results(page).isVisible()).toBe(false);
    await turn();
  }
  await results(page).waitFor();
  await isOpen(page, "陈志远");
});
