import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import { startApp } from "./app.ts";
import { tell } from "./chatting.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { signIn, signOut } from "./signIn.ts";
import { signedIn } from "./situations.ts";
import { boxOf, compose, handToBox, killAll, open, paste, rowOf, SCREENSHOT, textIn } from "./writing.ts";

test("drafts are kept when the chat changes and when the program is killed", async () => {
  // Only without this policy there is a button that asks who has read a message.
  const { app, page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => change.run`UPDATE switches SET value = 'false' WHERE key = 'isReadReceiptMode'`),
  });
  const box = await open(page, "平台迁移专项组");
  const receipt = (page: Page) => page.getByRole("button", { name: "回执消息" });
  await receipt(page).click();
  await page.getByText("[回执消息]").waitFor();
  const conversationId = (await rowOf(page, "平台迁移专项组").getAttribute("id")) as ConversationId;
  const said = await ask(page, "message/sendMessage", { conversationId, texts: [{ type: "text", content: "原话" }] });
  await handToBox(page, said.data.messageId, "quotation");
  await box.getByText("------").waitFor();
  await page.keyboard.type("写了一半 @zhi", { delay: 20 });
  await page.getByRole("listbox", { name: "选择提醒的人" }).waitFor();
  await page.keyboard.press("Enter");
  await paste(page, SCREENSHOT);
  await box.locator("img").waitFor();
  const written = await textIn(page);
  expect(written).toMatch(/^“原话”\n+------\n+写了一半 @陈志远/);

  await open(page, "周若彤");
  expect(await textIn(page)).toBe("");
  expect(await receipt(page).getAttribute("aria-pressed")).toBe("false");
  await eventually(async () => expect(await rowOf(page, "平台迁移专项组").innerText()).toContain("[草稿]"));
  await killAll(app);

  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await after.getByRole("option").first().waitFor();
  await rowOf(after, "平台迁移专项组").getByText("[草稿]").waitFor();
  await open(after, "平台迁移专项组");
  expect(await textIn(after)).toBe(written);
  expect(await receipt(after).getAttribute("aria-pressed")).toBe("true");
  const picture = boxOf(after).locator("img");
  await eventually(async () =>
    expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1600),
  );
  await open(after, "周若彤");
  expect(await textIn(after)).toBe("");
});

test("drafts are restored for the same person after signing in again, and invisible to the next person", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await page.keyboard.type("明");
  await rowOf(page, "周若彤").click();
  await eventually(async () => expect(await textIn(page)).toBe(""));
  await rowOf(page, "陈志远").click();
  await eventually(async () => expect(await textIn(page)).toBe("明"));
  for (const name of ["通讯录", "工作台", "消息"]) {
    await page.keyboard.press("Control+Tab");
    await eventually(async () => expect(await tab(page, name).getAttribute("aria-current")).toBe("page"));
    await eventually(async () =>
      expect(await page.locator("[contenteditable=true]:focus").count()).toBe(+(name === "消息")),
    );
  }
  await page.keyboard.type("天");
  expect(await textIn(page)).toBe("明天");
  await signOut(page);
  await signIn(page, "chenzhiyuan");
  await open(page, "林晓雨");
  expect(await textIn(page)).toBe("");
  await signOut(page);
  await signIn(page, "linxiaoyu");
  await rowOf(page, "陈志远").click();
  await eventually(async () => expect(await textIn(page)).toBe("明天"));
  await eventually(async () => expect(await boxOf(page).evaluate((box) => box.matches(":focus"))).toBe(true));
  await page.keyboard.type("见");
  expect(await textIn(page)).toBe("明天见");
});

test("typed text never moves to the next chat, and a chat removed from the list keeps its draft", async () => {
  const { page } = await signedIn();
  await open(page, "周若彤");
  await page.keyboard.type("留给她");
  const other = (await rowOf(page, "周若彤").getAttribute("id")) as ConversationId;
  await open(page, "陈志远");
  await page.keyboard.type("给他");
  await compose(page, "ni");
  await tell(page, "notificationJumpToConversation", other);
  await eventually(async () => expect(await textIn(page)).toBe("留给她"));
  await rowOf(page, "陈志远").getByText("给他ni").waitFor();

  await page.keyboard.press("Alt+d");
  await rowOf(page, "周若彤").waitFor({ state: "detached" });
  await open(page, "陈志远");
  expect(await textIn(page)).toBe("给他ni");
  await tell(page, "newConversitionByUserCard", ["20000001", "20000003"] as UserId[]);
  await eventually(async () => expect(await textIn(page)).toBe("留给她"));
});

test("a refused message returns to the draft of its own chat, also when another chat is open", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await ask(page, "debug/disturb", { command: "message/sendMessage", code: 1, delayMs: 3000, times: 1 });
  await page.keyboard.type("只给他");
  await page.keyboard.press("Enter");
  await open(page, "周若彤");
  await page.getByText("发送失败").waitFor();
  await rowOf(page, "陈志远").getByText("只给他").waitFor();
  expect(await textIn(page)).toBe("");
});

test("a refused message returns to the text box before the word that is being composed", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await ask(page, "debug/disturb", { command: "message/sendMessage", code: 1, delayMs: 1500, times: 1 });
  await page.keyboard.type("先");
  await page.keyboard.press("Enter");
  const word = await compose(page, "hou");
  await page.getByText("发送失败").waitFor();
  await word.finish("后");
  await eventually(async () => expect(await textIn(page)).toMatch(/^先\s*后$/));
  await page.keyboard.type("来");
  expect(await textIn(page)).toMatch(/^先\s*后来$/);
});
