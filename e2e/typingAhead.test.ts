/** Keys typed at once for a field that is not there yet. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import type { App } from "./app.ts";
import { field, messages, openChat } from "./chatting.ts";
import { hasKeys, pageOf } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { press } from "./input.ts";
import { type Situation, signedIn } from "./situations.ts";
import { boxOf, compose, textIn } from "./writing.ts";

const PROJECT = "R:10000000000000000000" as ConversationId;
const LATE_MS = 1500;

const picked = (page: Page) => page.getByRole("listbox", { name: /^已选择的/ }).getByRole("option");
const focused = (page: Page) => page.locator("input:focus");
const pastMessages = (page: Page) => page.getByRole("complementary", { name: "消息记录" });
/** The members give way as soon as the past messages are asked for. */
const membersGone = (page: Page) => page.getByRole("complementary", { name: "群成员" }).waitFor({ state: "hidden" });

/** Code that a busy machine takes long to load, and questions that a busy engine takes long to answer. */
async function inSlowGroup(): Promise<Situation> {
  const situation = await signedIn();
  const { page } = situation;
  await page.route(/(NewChat|HistoryBar|GroupCallPicker)[^/]*\.js$/, async (route) => {
    await sleep(LATE_MS);
    await route.continue();
  });
  await openChat(page, PROJECT);
  await field(page).and(page.locator(":focus")).waitFor();
  await ask(page, "debug/disturb", { command: "message/checkCanSendMessage", delayMs: LATE_MS });
  return situation;
}

const other = (name: string) => async (page: Page, app: App) => {
  await page.getByRole("toolbar").getByRole("button", { name: "更多" }).first().click();
  await choose(app, name);
};

const telephone = (page: Page) => page.getByRole("toolbar").getByRole("button", { name: "语音通话" });

const openers: [string, (page: Page) => Promise<unknown>][] = [
  ["a new chat", () => press("Control+n")],
  ["a call of the group", (page) => telephone(page).click()],
];

async function nothingWasWritten(page: Page): Promise<void> {
  expect(await callsOf(page, "message/sendMessage")).toEqual([]);
  expect(await textIn(page)).toBe("");
}

test.each(openers)("a name typed at once picks its person: %s", async (_, open) => {
  const { page } = await inSlowGroup();
  await open(page);
  await press(..."xv", "Backspace", "Backspace", ..."zhouruo", "Enter", ..."chen");
  await expect.poll(() => picked(page).allInnerTexts()).toEqual([expect.stringContaining("周若彤")]);
  expect(await focused(page).inputValue()).toBe("chen");
  await nothingWasWritten(page);
});

test("a word typed right behind the key for past messages is searched there", async () => {
  const { page } = await inSlowGroup();
  await press("Alt+h", ..."lvsi", "Enter");
  await pastMessages(page).getByRole("button", { name: "聊天记录: lvsi" }).waitFor();
  await nothingWasWritten(page);
});

test("a name typed right behind the key for the directory, which opens for the first time, is searched there", async () => {
  const { page } = await signedIn();
  await press("Control+Tab", "Control+f", ..."ruotong");
  await page.getByRole("article").getByRole("heading", { name: "周若彤" }).waitFor();
});

test("a picker whose code was loaded ahead has the keys before the next one arrives", async () => {
  const { page } = await signedIn();
  await openChat(page, PROJECT);
  await page.waitForFunction(() =>
    performance.getEntriesByType("resource").some(({ name }) => name.includes("NewChat")),
  );
  await sleep(1000); // until this code has run
  const isInField = await page.evaluate(async () => {
    dispatchEvent(new KeyboardEvent("keydown", { code: "KeyN", ctrlKey: true }));
    await scheduler.postTask(() => {}, { priority: "user-blocking" }); // a busy browser handles keys as early
    return document.activeElement?.matches("dialog input");
  });
  expect(isInField).toBe(true);
});

test.each([
  ["however late its window is", 1],
  ["also on a busy machine", 15],
])("a word typed right behind the button of the message manager is searched there, %s", async (_, rate) => {
  const { app, page } = await inSlowGroup();
  onTestFinished(async () => void (await app.quit()));
  for (const one of page.context().pages()) {
    await (await page.context().newCDPSession(one)).send("Emulation.setCPUThrottlingRate", { rate });
  }
  await page.context().route(/HistoryWindow[^/]*\.js$/, async (route) => {
    await sleep(LATE_MS);
    await route.continue();
  });
  await page.getByRole("button", { name: "消息管理器" }).click();
  await press(..."lvsi");
  const manager = await pageOf(app, "消息管理器");
  await press(..."yao");
  await expect.poll(() => focused(manager).inputValue()).toBe("lvsiyao");

  await manager.evaluate(() => (document.activeElement as HTMLElement).blur()); // as after a click beside the field
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(page);
  await page.getByRole("button", { name: "消息管理器" }).click();
  await press(..."jia");
  await expect.poll(() => focused(manager).inputValue()).toBe("lvsiyaojia");
  await nothingWasWritten(page);
});

test("past messages that are closed again before they are there leave the keys to the text box", async () => {
  const { page } = await inSlowGroup();
  await press("Alt+h");
  await membersGone(page);
  await press("Alt+h", ..."ok");
  await expect.poll(() => textIn(page)).toBe("ok");
});

test("whoever clicks into the text box before the past messages are there goes on writing", async () => {
  const { page } = await inSlowGroup();
  const written = Promise.withResolvers<void>();
  await page.route(/HistoryBar[^/]*\.js$/, async (route) => {
    await written.promise;
    await route.continue();
  });
  await press("Alt+h");
  await membersGone(page);
  await field(page).click();
  await press("o");
  await expect.poll(() => textIn(page)).toBe("o");
  written.resolve();
  await pastMessages(page).waitFor();
  await press("k");
  await expect.poll(() => textIn(page)).toBe("ok");
});

test.each(openers)("a half-written Chinese word goes on in the field: %s", async (_, open) => {
  const { page } = await inSlowGroup();
  await open(page);
  const word = await compose(page, "zhou");
  await page.getByRole("dialog").getByRole("combobox").waitFor();
  await word.finish("周若彤");
  await expect.poll(() => focused(page).inputValue()).toBe("周若彤");
  await nothingWasWritten(page);
});

test("Escape closes what has not opened yet, and the text box has the keys", async () => {
  const { page } = await inSlowGroup();
  await press("Control+n", "Escape", ..."ok");
  await expect.poll(() => textIn(page)).toBe("ok");
});

test("whoever gives up a new chat goes on in the field in which they were writing", async () => {
  const { page } = await signedIn();
  await page.getByRole("combobox", { name: "搜索" }).click();
  await press(..."zho", "ArrowLeft", "Control+n");
  await page.locator("dialog input:focus").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "取消" }).click();
  await press("u");
  await expect.poll(() => focused(page).inputValue()).toBe("zhuo");
});

test("what was typed for a picker that is refused reaches no chat", async () => {
  const { page } = await inSlowGroup();
  await ask(page, "debug/disturb", { command: "message/checkCanSendMessage", delayMs: LATE_MS, code: 1 });
  await telephone(page).click();
  await press(..."zhou", "Enter");
  await page.getByRole("dialog").getByRole("button", { name: "确定" }).click();
  await field(page).and(page.locator(":focus")).waitFor();
  await nothingWasWritten(page);
  await press(..."ok");
  await eventually(async () => expect(await boxOf(page).innerText()).toContain("ok"));
});

test("what is written right behind the names of a new group is its first message", async () => {
  const { page } = await signedIn();
  await openChat(page, PROJECT);
  await field(page).and(page.locator(":focus")).waitFor();
  await ask(page, "debug/answerLate", { upToMs: 300 });
  const names = [..."hejingyi", "Enter", ..."tangyutong", "Enter"];
  await press("Control+n", ...names, "Enter", ..."welcome", "Enter", ..."ok");
  await page.getByRole("heading", { name: /何静怡/ }).waitFor();
  await messages(page).getByText("welcome", { exact: true }).waitFor();
  await expect.poll(() => textIn(page)).toBe("ok");
});

/** A group in which somebody writes. Pickers for the text box come only when `arrive` is called. */
async function withoutPickers() {
  const { app, page } = await signedIn();
  const { promise, resolve: arrive } = Promise.withResolvers<void>();
  await page.route(/(FavouritePicker|DriveFilePicker|DocumentPicker)[^/]*\.js$/, async (route) => {
    await promise;
    await route.continue();
  });
  // An idle page loads this code ahead, so it may be there already.
  const reload = () => void ipcInvoke("invoke_current_window", "reload");
  await Promise.all([page.waitForEvent("load"), page.evaluate(reload)]);
  await openChat(page, PROJECT);
  await field(page).and(page.locator(":focus")).waitFor();
  await press(..."ad", "ArrowLeft");
  return { app, page, arrive };
}

const pickers: [name: string, open: (page: Page, app: App) => Promise<unknown>][] = [
  ["收藏", other("收藏")],
  ["Notaro", (page) => page.getByRole("toolbar").getByRole("button", { name: "Notaro" }).click()],
];

test.each(pickers)("what is typed before a picker has opened is searched in it: %s", async (name, open) => {
  const { app, page, arrive } = await withoutPickers();
  await open(page, app);
  await press(..."zhou");
  arrive();
  await page.getByRole("dialog", { name }).waitFor();
  await expect.poll(() => focused(page).inputValue()).toBe("zhou");
  expect(await textIn(page)).toBe("ad");
});

test.each([...pickers, ["选择Cabora文件", other("Cabora文件")] as const])(
  "after a first look into a picker one goes on writing where one was: %s",
  async (name, open) => {
    const { app, page, arrive } = await withoutPickers();
    await open(page, app);
    arrive();
    await page.getByRole("dialog", { name }).waitFor();
    await press("Escape", ..."bc");
    await expect.poll(() => textIn(page)).toBe("abcd");
  },
);
