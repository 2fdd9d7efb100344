import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { ContentType } from "../src/common/codes/message.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { createGroup, listOf, messages, openChat, say, sayMany, TOGETHER, ZHOU } from "./chatting.ts";
import { webPages } from "./childWindows.ts";
import { focusedWindow, isMenuShown } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { press } from "./input.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { boxOf, textIn } from "./writing.ts";
import { read, text } from "./written.ts";

const messageWith = (page: Page, text: string) => messages(page).getByText(text, { exact: true });
const acceptAdvice = (page: Page) => page.getByRole("dialog").getByRole("button", { name: "我知道了" }).click();

test("a message can be quoted, copied, kept and deleted; an own one recalled and edited again", async () => {
  const { app, page } = await signedIn();
  const chen = await signedInBeside(app, "chenzhiyuan");
  const texts = [
    { type: "text", content: "三点评审" },
    { type: "emotion", content: "[微笑]" },
  ] as const;
  await ask(chen.page, "message/sendMessage", { conversationId: TOGETHER, texts: [...texts] });
  await openChat(page, TOGETHER);
  await openChat(chen.page, TOGETHER);
  const pick = async (text: string, action: string) => {
    await messageWith(page, text).click({ button: "right" });
    await choose(app, action);
  };
  await pick("三点评审", "引用");
  await eventually(async () => expect(await textIn(page)).toMatch(/^“三点评审”\n+------/));
  await boxOf(page).fill("");

  await pick("三点评审", "复制");
  await boxOf(page).click();
  await eventually(async () => {
    await page.keyboard.press("Control+V");
    expect(await textIn(page)).toContain("三点评审");
  });
  await boxOf(page).getByAltText("[微笑]").first().waitFor();
  await boxOf(page).fill("");

  await pick("三点评审", "收藏");
  await page.getByRole("status").getByText("已收藏").waitFor();
  expect(await callsOf(page, "conversation/collectMessages")).toHaveLength(1);

  await pick("三点评审", "删除");
  await page.getByRole("dialog").getByText("是否删除该消息?").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await messageWith(page, "三点评审").waitFor({ state: "detached" });
  expect(await messageWith(chen.page, "三点评审").count()).toBe(1);

  await say(page, "改到四点");
  await messageWith(chen.page, "改到四点").waitFor();
  await pick("改到四点", "撤回");
  await page.getByText(/你可以撤回.+内发送的消息/).waitFor();
  await acceptAdvice(page);
  for (const one of [page, chen.page]) {
    await messages(one).getByText("撤回了一条消息").waitFor();
    await one.getByRole("option").getByText("撤回了一条消息").first().waitFor();
    expect(await messageWith(one, "改到四点").count()).toBe(0);
  }
  await messages(page).getByRole("button", { name: "重新编辑" }).click();
  await acceptAdvice(page);
  await eventually(async () => expect(await textIn(page)).toBe("改到四点"));
  await page.evaluate(() => {
    const later = Date.now() + 5 * 60_000;
    Date.now = () => later;
  });
  await messages(page).getByRole("button", { name: "重新编辑" }).waitFor({ state: "detached" });
});

test("the menu opens although the engine does not answer, and a late recall shows why it was refused", async () => {
  const { app, page } = await signedIn();
  await say(page, "改到四点");
  await openChat(page, TOGETHER);
  await ask(page, "debug/disturb", { command: "message/revokeMessage", code: -1, times: 1 });
  await messageWith(page, "改到四点").click({ button: "right" });
  await choose(app, "撤回");
  await acceptAdvice(page);
  await page.getByRole("status").getByText("操作失败，请重试！").waitFor();
  expect(await messageWith(page, "改到四点").count()).toBe(1);

  await ask(page, "debug/disturb", { command: "message/isMessageCanRevoke", silent: true, times: 1 });
  await messageWith(page, "改到四点").click({ button: "right" });
  const menu = await menuOf(app);
  await menu.getByRole("menuitem", { name: "删除", exact: true }).waitFor();
  expect(await menu.getByRole("menuitem", { name: "撤回" }).count()).toBe(0);
  await choose(app, "多选");
  await messages(page).getByRole("checkbox", { checked: true }).waitFor();
  expect(await messages(page).getByRole("checkbox", { checked: true }).count()).toBe(1);
});

test("the menu on a sender's name can mention them, open their card and write to them", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const conversationId = await createGroup(chen, "评审组");
  await ask(chen, "message/sendMessage", { conversationId, texts: [{ type: "text", content: "三点评审" }] });
  await openChat(page, conversationId);
  const name = messages(page).filter({ hasText: "三点评审" }).getByRole("button", { name: "陈志远" });
  const pick = async (label: RegExp) => {
    await name.click({ button: "right" });
    await (await menuOf(app)).getByRole("menuitem", { name: label }).click();
  };
  await pick(/^@陈志远/);
  await eventually(async () => expect(await textIn(page)).toContain("@陈志远"));
  await pick(/^查看资料$/);
  const card = page.getByRole("dialog", { name: "陈志远" });
  await card.waitFor();
  await page.keyboard.press("Escape");
  await card.waitFor({ state: "detached" });
  await pick(/^发消息$/);
  await page
    .getByRole("option", { selected: true })
    .and(page.locator(`[id="${TOGETHER}"]`))
    .waitFor();
});

test("the menu of the clicked message opens by keyboard, forwards, and returns the focus to the messages", async () => {
  const { page } = await signedIn();
  await say(page, "改到四点");
  await openChat(page, TOGETHER);
  await messageWith(page, "改到四点").click();
  const shows = (isShown: boolean) => eventually(async () => expect(await isMenuShown()).toBe(isShown));
  const atMessages = () => listOf(page).evaluate((view) => document.activeElement === view);
  for (const keys of ["ContextMenu", "Shift+F10"]) {
    await press(keys);
    await shows(true);
    await press("Escape");
    await shows(false);
    await eventually(async () => expect(await atMessages()).toBe(true));
  }
  await sayMany(page, "别的", 90);
  await messageWith(page, "别的 90").waitFor();
  await messageWith(page, "改到四点").waitFor({ state: "detached" });
  await press("ContextMenu", "ArrowDown", "ArrowDown", "Enter");
  const search = page.getByRole("dialog").getByRole("combobox");
  await search.and(page.locator(":focus")).waitFor();
  await press("Escape");
  await search.waitFor({ state: "detached" });
  await eventually(async () => expect(await atMessages()).toBe(true));
});

test("the menu opens what an article, a document, an application's card or a contact card links to", async () => {
  const page = (id: number) => `https://news.example/${id}`;
  const article = { title: "值班安排", content: "", url: page(1), previewImageUrl: "", uniqid: "1" };
  const document = { documentType: 0, mainid: "", mainidDesc: "" };
  const url = "https://im.qinghe.example/cgi-bin/doc/1";
  const {
    app,
    page: reader,
    ids,
  } = await read([
    () => ({ contentType: ContentType.APPNEWS, articles: [article] }),
    () => ({ contentType: ContentType.APP_TEXT_CARD, title: "审批", description: "", url: page(2), btnText: "" }),
    () => ({
      contentType: ContentType.LINK,
      title: "方案",
      description: "",
      previewImageUrl: "",
      url,
      notaro: document,
    }),
    (change) => contentWritten(change, "!contact a", [ZHOU]),
    text({ text: "看看" }),
  ]);
  const openAt = async (at: number) => {
    await reader.locator(`[id="Message:${ids[at]}"] [data-card]`).click({ button: "right" });
    await choose(app, "打开");
  };
  const ours = await focusedWindow();
  for (const [at, address] of [page(1), page(2), `${url}?fromCabora=true`].entries()) {
    await openAt(at);
    await eventually(async () => expect((await webPages(app)).at(-1)).toBe(address));
    // The window for web pages takes the keys when it appears, which closes menus.
    await eventually(async () => expect(await focusedWindow()).not.toBe(ours));
  }
  await openAt(3);
  await reader.getByRole("dialog", { name: "周若彤" }).waitFor();
});
