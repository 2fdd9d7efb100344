import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { type App, startApp } from "./app.ts";
import { tell } from "./chatting.ts";
import { hasKeys, inStore, titles } from "./childWindows.ts";
import { onScreen } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose as chooseInMenu, tab } from "./frame.ts";
import { click, doubleClick, press } from "./input.ts";
import { signedIn } from "./situations.ts";
import { boxOf, compose, killAll, lastTexts, open, paste, rowOf, SCREENSHOT, textIn } from "./writing.ts";

/** Long enough to type a few words. */
const SLOW_MS = 1500;
const openSlowly = (page: Page, delayMs = SLOW_MS) =>
  ask(page, "debug/disturb", { command: "conversation/createConversation", delayMs });

const findSlowly = (page: Page) =>
  ask(page, "debug/disturb", { command: "conversation/searchUserAndConver", delayMs: SLOW_MS });

async function lookForZhou(page: Page): Promise<void> {
  await page.getByRole("combobox", { name: "搜索" }).click();
  await page.keyboard.type("zhouruo");
  await page.locator("[role=combobox][aria-activedescendant$='20000003']").waitFor();
}

const isOpen = (page: Page, name: string) =>
  eventually(async () => expect(await rowOf(page, name).getAttribute("aria-selected")).toBe("true"));

test.each<[string, (page: Page, id: ConversationId) => Promise<unknown>]>([
  [
    "the search",
    async (page) => {
      await lookForZhou(page);
      await openSlowly(page);
      await press("Enter");
    },
  ],
  [
    "the search, quicker than its answer",
    async (page) => {
      await findSlowly(page);
      await page.getByRole("combobox", { name: "搜索" }).click();
      await press(..."zhouruo", "Enter");
    },
  ],
  [
    "the directory",
    async (page) => {
      await tab(page, "通讯录").click();
      await lookForZhou(page);
      await openSlowly(page);
      await press("Enter");
    },
  ],
  [
    "the directory, quicker than its answer",
    async (page) => {
      await tab(page, "通讯录").click();
      await findSlowly(page);
      await page.getByRole("combobox", { name: "搜索" }).click();
      await press(..."zhouruo", "Enter");
    },
  ],
  [
    "a new chat",
    async (page) => {
      await page.keyboard.press("Control+n");
      const picker = page.getByRole("dialog", { name: "发起群聊" });
      await picker.locator("input:focus").waitFor();
      await page.keyboard.type("zhouruo");
      await picker.getByText("周若彤").first().waitFor();
      await page.keyboard.press("Enter");
      await picker.getByText("已选择了1个联系人").waitFor();
      await openSlowly(page);
      await picker.getByRole("button", { name: "确定" }).click();
    },
  ],
  [
    "a notice",
    async (page, id) => {
      await tab(page, "通讯录").click();
      await tell(page, "notificationJumpToConversation", id);
      await eventually(async () => expect(await tab(page, "消息").getAttribute("aria-current")).toBe("page"));
    },
  ],
])("text typed right after choosing a person goes to that person's chat only: %s", async (_, choose) => {
  const { page } = await signedIn();
  const id = (await rowOf(page, "周若彤").getAttribute("id")) as ConversationId;
  await open(page, "陈志远");
  await hasKeys(page);
  await choose(page, id);
  await press(..."123456789");
  await isOpen(page, "周若彤");
  await eventually(async () => expect(await textIn(page)).toBe("123456789"));
  await open(page, "陈志远");
  expect(await textIn(page)).toBe("");
});

test.each(["消息", "通讯录"])(
  "Escape gives up a person who is still being looked for, and not the window: %s",
  async (name) => {
    const { page } = await signedIn();
    await open(page, "陈志远");
    await hasKeys(page);
    await tab(page, name).click();
    await findSlowly(page);
    const field = page.getByRole("combobox", { name: "搜索" });
    await field.click();
    await press(..."zhouruo", "Enter", "Escape", ..."x");
    await sleep(2 * SLOW_MS);
    expect(await tab(page, name).getAttribute("aria-current")).toBe("page");
    expect(await field.inputValue()).toBe("zhouruox");
    expect(await titles()).toEqual(["Kelvo"]);
  },
);

test.each<[string, (app: App, page: Page) => Promise<unknown>]>([
  [
    "their card",
    async (_, page) => {
      await page.getByRole("complementary", { name: "群成员" }).getByRole("treeitem", { name: "高远航" }).click();
      await page.getByRole("dialog", { name: "高远航" }).getByRole("button", { name: "发消息" }).click();
    },
  ],
  [
    "their card, by a double click",
    async (_, page) => {
      await page.getByRole("complementary", { name: "群成员" }).getByRole("treeitem", { name: "高远航" }).click();
      const button = page.getByRole("dialog", { name: "高远航" }).getByRole("button", { name: "发消息" });
      await doubleClick(await onScreen(button));
    },
  ],
  [
    "the menu of their name",
    async (app, page) => {
      await page.getByRole("log").getByRole("button", { name: "高远航" }).first().click({ button: "right" });
      await chooseInMenu(app, "发消息");
    },
  ],
])("text typed right after choosing to write to somebody in %s goes to that person only", async (_, choose) => {
  const { app, page } = await signedIn();
  await open(page, "平台迁移专项组");
  await ask(page, "debug/disturb", { command: "profile/filterApplyChatUserIds", delayMs: SLOW_MS });
  await choose(app, page);
  await press(..."123456789");
  await page.getByRole("heading", { level: 1, name: "高远航" }).waitFor();
  await eventually(async () => expect(await textIn(page)).toBe("123456789"));
  await open(page, "平台迁移专项组");
  expect(await textIn(page)).toBe("");
});

test("an unfinished composed word moves to the chosen chat, and a chat chosen later stays open", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await lookForZhou(page);
  await openSlowly(page);
  await page.keyboard.press("Enter");
  await page.keyboard.type("1\n2\n3"); // Enter sends, as in the text box
  const word = await compose(page, "ni hao");
  await isOpen(page, "周若彤");
  await word.finish("你好");
  await eventually(async () => expect(await textIn(page)).toBe("3你好"));
  await page.keyboard.type("！");
  expect(await textIn(page)).toBe("3你好！");
  await eventually(async () => expect(await lastTexts(page, 2)).toEqual(["1", "2"]));

  await open(page, "陈志远");
  await lookForZhou(page);
  await openSlowly(page);
  await page.keyboard.press("Enter");
  await page.keyboard.type("不");
  await rowOf(page, "平台迁移专项组").click();
  await page.keyboard.type("给大家");
  await eventually(async () => expect(await textIn(page)).toBe("给大家"));
  await sleep(SLOW_MS);
  await isOpen(page, "平台迁移专项组");
  expect(await boxOf(page).evaluate((box) => box.matches(":focus"))).toBe(true);
});

async function choose(page: Page, word: string): Promise<void> {
  await press("Control+f", ...word);
  await page.locator("[role=combobox][aria-activedescendant]").waitFor();
  await press("Enter");
}

test("who uses an input method can begin the first word after a start while its chat opens", async () => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await (await compose(page, "ni")).finish("你");
  await killAll(app);

  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await rowOf(after, "周若彤").waitFor();
  // A change of the focus would take the letter that the input method is working on.
  const timeToBox = after.evaluate(
    () =>
      new Promise<number>((resolve) => {
        let pressedAt = 0;
        addEventListener("mousedown", ({ timeStamp }) => (pressedAt = timeStamp), true);
        addEventListener("focusin", ({ target, timeStamp }) => {
          if ((target as Element).matches("[contenteditable]")) resolve(timeStamp - pressedAt);
        });
      }),
  );
  await click(await onScreen(rowOf(after, "周若彤")));
  expect(await timeToBox).toBeGreaterThan(300);
});

test("text written before a chat has opened goes there, also if the person has gone elsewhere since", async () => {
  const { page } = await signedIn();
  const search = page.getByRole("combobox", { name: "搜索" });
  await open(page, "平台迁移专项组");
  await press(..."first ");

  // back into the open chat: the engine has to make the other one, because there was none yet
  await openSlowly(page);
  await choose(page, "gaoyuanhang");
  await press(..."ahead");
  await boxOf(page).click();
  await press(..."half", "Enter");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["first half"]));
  await rowOf(page, "高远航").getByText("[草稿]").waitFor();
  await isOpen(page, "平台迁移专项组");
  expect(await textIn(page)).toBe("");

  // on to the next search
  await openSlowly(page);
  await choose(page, "sumuchen");
  await press(..."later", "Control+f", ..."chenzhi");
  await isOpen(page, "苏木晨");
  await eventually(async () => expect(await textIn(page)).toBe("later"));
  await press(..."yuan");
  expect(await search.inputValue()).toBe("chenzhiyuan");
  await page.locator("[role=combobox][aria-activedescendant]").waitFor();
  await press("Enter", ..."for chen", "Enter");
  await isOpen(page, "陈志远");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["for chen"]));

  // to the next chat, after what was ended with Enter
  await openSlowly(page);
  await choose(page, "wenyining");
  await press(..."ok", "Enter");
  await rowOf(page, "周若彤").click();
  await rowOf(page, "温以宁").getByText("ok").waitFor();
  await isOpen(page, "周若彤");
  expect(await rowOf(page, "温以宁").innerText()).not.toContain("[草稿]");

  for (const [name, draft] of Object.entries({ 高远航: "ahead", 苏木晨: "later", 温以宁: "" })) {
    await rowOf(page, name).click();
    await isOpen(page, name);
    await eventually(async () => expect(await textIn(page)).toBe(draft));
  }
});

test("whoever goes from the folder of applications to a chat writes there at once", async () => {
  const { page } = await signedIn();
  const folder = page.getByRole("listbox", { name: "应用提醒" });
  for (const name of ["陈志远", "平台迁移专项组"]) {
    await rowOf(page, "应用提醒").click();
    await folder.and(page.locator(":focus")).waitFor();
    await click(await onScreen(rowOf(page, name)));
    await press(..."123456789");
    await isOpen(page, name);
    await eventually(async () => expect(await textIn(page)).toBe("123456789"));
  }
});

test("chats chosen before the first one is open each get what was written for them, also one chosen twice", async () => {
  const { page } = await signedIn();
  await findSlowly(page);
  await press("Control+f", ..."chenzhi", "Enter", ..."for chen", "Enter");
  await press("Control+f", ..."zhouruo", "Enter", ..."half");
  await press("Control+f", ..."ptqy", "Enter", ..."for all", "Enter");
  await press("Control+f", ..."zhouruo", "Enter", ..." whole", "Enter");
  await isOpen(page, "周若彤");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["half whole"]));
  await rowOf(page, "陈志远").getByText("for chen").waitFor();
  await rowOf(page, "平台迁移专项组").getByText("for all").waitFor();
  await eventually(async () => expect(await textIn(page)).toBe(""));
});

test("a line begun at once in a chat whose draft ends with a file is sent behind it", async () => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await tell(page, "changedSendMsgKey", "2"); // Enter begins a line
  const file = join(app.dataDir, "说明.txt");
  writeFileSync(file, "text");
  await paste(page, { text: file });
  await boxOf(page).locator(".card").waitFor();
  await open(page, "周若彤");
  await (await compose(page, "hao")).finish("好"); // an input method leaves more time before the text box has the keys
  await click(await onScreen(rowOf(page, "陈志远")));
  await press("Enter", ..."next", "Control+Enter");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["next"]));
});

test("a picture that is pasted before a chat has opened is sent there between the words around it", async () => {
  const { page } = await signedIn();
  await findSlowly(page);
  await press("Control+f", ..."zhouruo", "Enter", ..."see ");
  await paste(page, SCREENSHOT, page.locator("textarea:focus"));
  await press(..."here", "Enter", ..."next");
  await eventually(async () =>
    expect(await callsOf(page, "message/sendMessage")).toMatchObject([
      { conversationId: "S:20000001_20000003", texts: [{ content: "see" }] },
      { image: {} },
      { texts: [{ content: "here" }] },
    ]),
  );
  expect(await textIn(page)).toBe("next");
});

test("whoever goes on to the next chat before the first one is open leaves there all that was pasted for it", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  const standIn = page.locator("textarea:focus");
  await openSlowly(page, 3 * SLOW_MS); // much happens meanwhile
  await choose(page, "gaoyuanhang");
  // Office programs add a picture of the copied text.
  await paste(page, { text: "office", html: "<b>office</b>", ...SCREENSHOT }, standIn);
  await paste(page, SCREENSHOT, standIn);
  await press(..."here", "Enter", ..."next");
  await rowOf(page, "周若彤").click();
  await eventually(async () =>
    expect(await callsOf(page, "message/sendMessage")).toMatchObject([
      { texts: [{ content: "office" }] },
      { image: {} },
      { texts: [{ content: "here" }] },
    ]),
  );
  await isOpen(page, "周若彤");
  expect(await textIn(page)).toBe("");
  await rowOf(page, "高远航").click();
  await isOpen(page, "高远航");
  await eventually(async () => expect(await textIn(page)).toBe("next"));
});

const picker = (page: Page) => page.getByRole("dialog", { name: "选择聊天" });

/** Wants to forward a message, while another one is half-written. */
async function beginToForward(how: "ticked" | "by its menu"): Promise<Page> {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await press(..."moved", "Enter", ..."half ");
  const message = page.getByRole("article").filter({ hasText: "moved" });
  await message.waitFor();
  if (how === "ticked") {
    await inStore(page, "setShowMultiSelectCheckbox", true);
    await message.getByRole("checkbox").click();
    await page.getByRole("button", { name: "逐条转发" }).click();
  } else {
    await message.getByText("moved").click({ button: "right" });
    await chooseInMenu(app, "转发");
  }
  await picker(page).locator("input:focus").waitFor();
  await findSlowly(page);
  return page;
}

test.each(["ticked", "by its menu"] as const)(
  "what is written right behind the name for a forwarded message goes to the open chat: %s",
  async (how) => {
    const page = await beginToForward(how);
    await ask(page, "debug/disturb", { command: "message/forwardMessage", delayMs: SLOW_MS });
    await press(..."zhouruotong", "Enter", "Enter", "Enter", ..."written", "Enter", ..."and on");
    await eventually(async () => expect(await lastTexts(page, 2)).toEqual(["moved", "half written"]));
    await eventually(async () => expect(await textIn(page)).toBe("and on"));
    await isOpen(page, "陈志远");
    await rowOf(page, "周若彤").getByText("moved").waitFor();
  },
);

test("a picker that stays open because of an unknown name has the keys and what was typed", async () => {
  const page = await beginToForward("ticked");
  await press(..."nobody", "Enter", "Enter", ..."chen");
  await picker(page).getByRole("alert").getByText("nobody").waitFor();
  await eventually(async () => expect(await picker(page).locator("input:focus").inputValue()).toBe("chen"));
});
