/** People go on with something else while the client is still busy with the last thing. */
import { writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { type App, organisationIn } from "./app.ts";
import { CHEN, tell } from "./chatting.ts";
import { hasKeys, open as openWindow, pageOf, theWindow } from "./childWindows.ts";
import { titlesByHeight } from "./desktop.ts";
import { onScreen } from "./dragTo.ts";
import { callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { click, doubleClick, press } from "./input.ts";
import { program } from "./programs.ts";
import { conversationsShow, startAs } from "./signIn.ts";
import { signedIn } from "./situations.ts";
import { clickIn, show } from "./tabPages.ts";
import { talkingSite } from "./talkingSite.ts";
import { boxOf, bubbles, compose, open, paste, pickFace, rowOf, SCREENSHOT, textIn } from "./writing.ts";

const GROUP = "平台迁移专项组";

test("a file is added to the chat for which it was chosen, although another one was opened meanwhile", async () => {
  const { app, page } = await signedIn();
  const [file, chosen] = ["说明.txt", "chosen"].map((name) => join(app.dataDir, name)) as [string, string];
  writeFileSync(file, "text");
  program("zenity", `while [ ! -e '${chosen}' ]; do sleep 0.1; done; echo '${file}'`);
  await open(page, "陈志远");
  await page.getByRole("button", { name: "文件", exact: true }).click();
  await open(page, "周若彤");
  writeFileSync(chosen, "");
  await rowOf(page, "陈志远").getByText("[草稿]").waitFor();
  expect(await textIn(page)).toBe("");
  await open(page, "陈志远");
  await boxOf(page).getByText("说明").waitFor();
});

test("a large picture is sent although the person opens the next chat before it is ready", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await page.keyboard.type("看");
  // The picture is decoded on the way. Both follow before that is done.
  await paste(page, { file: { name: "image.png", type: "image/png" } });
  await page.keyboard.press("Enter");
  await rowOf(page, "周若彤").click();
  await eventually(async () => expect(await callsOf(page, "message/sendMessage")).not.toEqual([]));
  await eventually(async () => expect(await rowOf(page, "陈志远").innerText()).not.toContain("[草稿]"));
  await rowOf(page, "陈志远").click();
  await bubbles(page).last().locator("img").waitFor();
  expect(await textIn(page)).toBe("");
});

/** Pasted pictures are ready after more time than a few words take. */
const readLate = (page: Page) =>
  page.evaluate((lateMs) => {
    const { readAsDataURL } = FileReader.prototype;
    FileReader.prototype.readAsDataURL = function (file) {
      setTimeout(() => readAsDataURL.call(this, file), lateMs);
    };
  }, 1500);

test("a pasted picture keeps its place, and Enter does not send text that was typed after it", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await readLate(page);
  await page.keyboard.type("看");
  await paste(page, { file: { name: "image.png", type: "image/png" } });
  await page.keyboard.type("这里\n下一句\n还有");
  await eventually(async () => expect(await textIn(page)).toBe("还有"));
  await page.keyboard.type("吗");
  expect(await textIn(page)).toBe("还有吗");
  const said = (content: string) => ({ texts: [{ content }] });
  await eventually(async () =>
    expect(await callsOf(page, "message/sendMessage")).toMatchObject([
      said("看"),
      { image: {} },
      said("这里"),
      said("下一句"),
    ]),
  );
});

test("a picture that is sent late leaves the keys to the search to which somebody has gone on", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await readLate(page);
  await paste(page, { file: { name: "image.png", type: "image/png" } });
  await press("Enter", "Control+f", ..."zhou");
  await bubbles(page).last().locator("img").waitFor();
  await press(..."ruo");
  expect(await page.getByRole("combobox", { name: "搜索" }).inputValue()).toBe("zhouruo");
  expect(await textIn(page)).toBe("");
});

type Use = (page: Page, app: App) => Promise<unknown>;

const tools = (page: Page) => page.getByRole("toolbar").filter({ has: page.getByRole("button", { name: "表情" }) });
const messages = (page: Page) => page.getByRole("log");
const member = (page: Page, name: string) => page.getByRole("treeitem").filter({ hasText: name });

/** Opens the menu with the display's pointer, because the text box gets the keys when the button is released. */
async function chooseAt(place: Locator, app: App, item: string): Promise<void> {
  await click(await onScreen(place), 3);
  await choose(app, item);
}

/** What is explained at the first use. */
async function acceptAdvice(page: Page): Promise<void> {
  await page.getByRole("button", { name: "我知道了" }).waitFor();
  await press("Enter");
}

test.each<[string, Use]>([
  ["a name from a member's menu", (page, app) => chooseAt(member(page, "何静怡"), app, "@何静怡")],
  [
    "a name from a sender's menu",
    (page, app) => chooseAt(messages(page).getByText("许文博", { exact: true }).last(), app, "@许文博"),
  ],
  ["a quotation", (page, app) => chooseAt(messages(page).getByText("已改").last(), app, "引用")],
  [
    "a recalled text",
    async (page, app) => {
      await press(..."again", "Enter");
      await chooseAt(messages(page).getByText("again"), app, "撤回");
      await acceptAdvice(page);
      await click(await onScreen(messages(page).getByRole("button", { name: "重新编辑" })));
      await acceptAdvice(page);
    },
  ],
  [
    "a file",
    async (page, app) => {
      const file = join(app.dataDir, "说明.txt");
      writeFileSync(file, "text");
      program("zenity", `echo '${file}'`);
      await tools(page).getByRole("button", { name: "文件", exact: true }).click();
    },
  ],
  ["a picture", (page) => paste(page, SCREENSHOT)],
  ["a face", pickFace],
])("one writes on behind %s, also with a space at first", async (_, put) => {
  const { app, page } = await signedIn();
  const box = await open(page, GROUP);
  await hasKeys(page);
  await click(await onScreen(messages(page)));
  await put(page, app);
  await eventually(async () =>
    expect(await box.evaluate((box) => box.textContent || box.querySelector("img"))).toBeTruthy(),
  );
  await press(..." ok");
  await eventually(async () => expect(await textIn(page)).toMatch(/ ok$/));
  await press("Home", "1");
  await eventually(async () => expect(await textIn(page)).toMatch(/1.* ok$/s));
});

const header = (page: Page) => page.locator("header[role=toolbar]").filter({ visible: true });

async function closeCard(page: Page, name: string): Promise<void> {
  const card = page.getByRole("dialog", { name });
  await card.waitFor();
  await press("Escape");
  await card.waitFor({ state: "detached" });
}

const picker = (page: Page) => page.getByRole("dialog").filter({ has: page.locator("input:focus") });
const memberTools = (page: Page) =>
  page.getByRole("complementary", { name: "群成员" }).getByRole("button", { name: "更多" });

test.each<[string, string, Use]>([
  [
    "a member",
    GROUP,
    async (page) => {
      await page.getByRole("treeitem").filter({ hasText: "何静怡" }).click();
      await closeCard(page, "何静怡");
    },
  ],
  ...["添加成员", "发起群聊"].flatMap((name) =>
    ["Escape", "Tab and Escape", "取消"].map((end): [string, string, Use] => [
      `the button "${name}" and ${end}`,
      GROUP,
      async (page) => {
        await page.getByRole("button", { name }).click();
        await picker(page).waitFor();
        if (end === "取消") await picker(page).getByRole("button", { name: end }).click();
        else await press(...end.split(" and "));
        await page.getByRole("dialog").waitFor({ state: "detached" });
      },
    ]),
  ),
  [
    "a sender, for whom one has saved a name",
    GROUP,
    async (page) => {
      await messages(page).getByRole("button", { name: "何静怡" }).last().click();
      const card = page.getByRole("dialog", { name: "何静怡" });
      await card.getByRole("button", { name: "添加备注和描述" }).click();
      await card.locator("input:focus").waitFor();
      await press(..."ho", "Enter");
      await card.getByRole("heading", { name: "ho" }).waitFor();
      await press("Escape");
    },
  ],
  [
    "a word, which one has copied",
    "陈志远",
    async (page) => {
      const words = messages(page).getByText("Great, see you there.").last();
      await doubleClick(await onScreen(words));
      expect(await page.evaluate(() => String(getSelection()))).toMatch(/^\w+$/);
      await press("Control+c");
    },
  ],
  [
    "the link for an application to chat",
    "陈志远",
    async (page, app) => {
      const organisation = openOrganisation(organisationIn(app.dataDir));
      organisation.commit((change) => void change.run`UPDATE people SET chat_rule = 'ask' WHERE id = ${CHEN}`);
      organisation.close();
      await press("Enter");
      await messages(page).getByRole("button", { name: "申请聊天" }).click();
      await page.getByLabel("申请内容").waitFor();
      await page.getByRole("button", { name: "确定" }).click();
      await page.getByRole("dialog").waitFor({ state: "detached" });
    },
  ],
  [
    "the search for members",
    GROUP,
    async (page, app) => {
      await memberTools(page).click();
      await choose(app, "搜索群成员");
      await page.getByLabel("搜索群成员").click();
      await press("Escape");
    },
  ],
  [
    "the name in the title",
    "陈志远",
    async (page) => {
      await header(page).getByRole("button", { name: "陈志远" }).click();
      await closeCard(page, "陈志远");
    },
  ],
  ...["消息管理器", "收藏"].map((name): [string, string, Use] => [
    `the button "${name}"`,
    GROUP,
    async (page, app) => {
      await page.getByRole("navigation").getByRole("button", { name }).click();
      const window = await pageOf(app, name);
      await hasKeys(window);
      await press("Escape");
      await eventually(async () => expect(window.isClosed()).toBe(true));
      await hasKeys(page);
    },
  ]),
  [
    "the scroll bar of the chats",
    GROUP,
    async (page) => click(await onScreen(page.getByRole("listbox", { name: "会话列表" }).locator(".track"))),
  ],
  ["a link, which a space opens otherwise", GROUP, (page) => messages(page).getByText("例会纪要").click()],
  [
    "a picture, and a look at it",
    "文件传输助手",
    async (page, app) => {
      await messages(page).locator(".picture").last().dblclick();
      const viewer = await pageOf(app, "图片预览");
      await hasKeys(viewer);
      await press("Escape");
      await hasKeys(page);
    },
  ],
  [
    "a new name for the group",
    GROUP,
    async (page) => {
      await header(page).getByRole("button", { name: GROUP }).click();
      await page.locator("#conversationNameInput:focus").waitFor();
      await page.keyboard.press("Escape");
    },
  ],
])("after a click on %s, typed text still goes to the text box", async (_, chat, use) => {
  const { app, page } = await signedIn();
  const box = await open(page, chat);
  await hasKeys(page);
  await press(..."first");
  await use(page, app);
  await eventually(async () => expect(await box.evaluate((box) => box.matches(":focus"))).toBe(true));
  await press(..." how are you");
  await eventually(async () => expect(await textIn(page)).toBe("first how are you"));
});

test.each([
  ["收藏", "收藏"],
  ["更多", "设置"],
])("whoever goes back to write before a window is there keeps the keys: %s, %s", async (button, title) => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  const box = await onScreen(boxOf(page));
  await click(await onScreen(page.getByRole("navigation").getByRole("button", { name: button, exact: true })));
  if (title !== button) await choose(app, title);
  await click(box);
  const words = "anewwindowcomesmeanwhile".repeat(2);
  await press(...words);
  expect(await textIn(page)).toBe(words);
  expect((await titlesByHeight()).at(-1)).toBe("Kelvo");
  expect(await titlesByHeight()).toContain(title);

  // Whoever turns to it then, as by the task bar, keeps the keys there.
  const window = await pageOf(app, title);
  await window.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(window);
  await sleep(500);
  await hasKeys(window);
});

test.each([
  ["a screenshot", "Shift+Alt+a", "截图"],
  ["the settings", "Control+,", "设置"],
])("whoever asks for %s by key in the middle of a Chinese word sees it in front", async (_, keys, title) => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await hasKeys(page);
  await press("z");
  await compose(page, "hongwen");
  await press(keys);
  await hasKeys(await pageOf(app, title));
  await eventually(async () => expect((await titlesByHeight()).at(-1)).toBe(title));
});

test("a chooser that comes late covers no text, and lies above all others from when its person turns to it", async () => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await press(..."first");
  await page.evaluate(() => ipcInvoke("invoke_window_manager", { showChatSelector: [{ param: {} }] }));
  await press(..."second");
  const chooser = await pageOf(app, "选择聊天");
  await eventually(async () => expect(await titlesByHeight()).toEqual(["选择聊天", "Kelvo"]));
  expect(await textIn(page)).toBe("firstsecond");

  await chooser.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(chooser);
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(page);
  await eventually(async () => expect(await titlesByHeight()).toEqual(["Kelvo", "选择聊天"]));
});

test("whoever goes back to a web page before a window is there keeps the keys, too", async () => {
  const { app, page } = await signedIn();
  const site = await talkingSite({ "/": `<textarea style="position: fixed; inset: 0" autofocus></textarea>` });
  await show(page, site.origin);
  await clickIn(page, site, "/");
  const place = await onScreen(page.locator(".web-view:not(.hidden)"));
  await click(await onScreen(page.getByRole("navigation").getByRole("button", { name: "收藏", exact: true })));
  await click(place);
  const words = "anewwindowcomesmeanwhile".repeat(2);
  await press(...words);
  await pageOf(app, "收藏");
  await eventually(async () => expect(await site.run("/", `document.querySelector("textarea").value`)).toBe(words));
});

test("a web page that arrives late in its new window leaves the keys to the chat to which somebody has gone back", async () => {
  const asked = Promise.withResolvers<ServerResponse>();
  const { origin } = await talkingSite({}, { handle: (_, response) => asked.resolve(response) === undefined });
  // The browser for web pages starts with its first page.
  const { page } = await startAs("linxiaoyu");
  await conversationsShow(page);
  await open(page, "陈志远");
  await hasKeys(page);
  const tag = { tagId: "late", homeUrl: origin, name: "Opening", extraParam: { title: "Opening" } };
  const beside = { x: 1200, y: 50, width: 600, height: 500 };
  await openWindow(page, "showBrowserWin", { params: { browserWinData: { tag }, ...beside } });
  await theWindow("Opening");
  await click(await onScreen(boxOf(page)));
  await press(..."one");
  (await asked.promise).end("<title>Late</title><textarea autofocus></textarea>");
  await theWindow("Late");
  await press(..."two");
  await eventually(async () => expect(await textIn(page)).toBe("onetwo"));
});

test("a dialog that comes by itself waits until somebody who writes pauses, and Enter does not answer it", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  const words = "aquestioncomesmeanwhile".repeat(2);
  const written = press(...words);
  await eventually(async () => expect(await textIn(page)).not.toBe(""));
  await tell(page, "show_common_dailog_in_main", {
    param: { message: "Late", buttons: ["知道了"], isExpected: false },
  });
  await written;
  await eventually(async () => expect(await textIn(page)).toBe(words));
  const dialog = page.getByRole("dialog").getByText("Late");
  await dialog.waitFor();
  await press("Enter");
  expect(await dialog.isVisible()).toBe(true);
});
