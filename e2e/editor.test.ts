import { mkdirSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { type App, startApp } from "./app.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signIn, startAtLogin } from "./signIn.ts";

/** Some names have a second one in brackets. */
const rowOf = (page: Page, name: string) =>
  page.getByRole("option").filter({ has: page.getByText(new RegExp(`^${name}(\\(.+\\))?$`)) });
const boxOf = (page: Page) => page.getByRole("textbox", { name: "输入消息" });
/** Without the marks by which the box finds its way around embeds. */
const textIn = async (page: Page) => (await boxOf(page).innerText()).replaceAll("\ufeff", "").trimEnd();
const bubbles = (page: Page) => page.locator("[role=log] .line > :first-child");
const lastTexts = async (page: Page, count: number) => (await bubbles(page).allInnerTexts()).slice(-count);

async function start(account = "linxiaoyu", organisation?: string): Promise<{ app: App; page: Page }> {
  const { app, page } = await startAtLogin({ organisation });
  await signIn(page, account);
  await page.getByRole("option").first().waitFor();
  return { app, page };
}

async function open(page: Page, name: string): Promise<Locator> {
  await rowOf(page, name).click();
  await bubbles(page).first().waitFor();
  const box = boxOf(page);
  await box.click();
  return box;
}

/** As from another program, or from the screen. */
async function paste(page: Page, content: { text?: string; html?: string; file?: { name: string; type: string } }) {
  await boxOf(page).evaluate(async (box, { text, html, file }) => {
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData("text/plain", text);
    if (html) clipboardData.setData("text/html", html);
    if (file) {
      const canvas = new OffscreenCanvas(1600, 1200);
      const pen = canvas.getContext("2d")!;
      const pixels = pen.createImageData(1600, 1200);
      for (let at = 0; at < pixels.data.length; at++) pixels.data[at] = at % 4 === 3 ? 255 : (at * 7919) % 251;
      pen.putImageData(pixels, 0, 0);
      clipboardData.items.add(new File([await canvas.convertToBlob()], file.name, { type: file.type }));
    }
    box.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, content);
}

const SCREENSHOT = { file: { name: "image.png", type: "image/png" } };

test("two people talk: each sees the other type, and reads text, picture and text in that order", async () => {
  const lin = await start();
  const chen = await start("chenzhiyuan", join(lin.app.dataDir, "organisation.db"));
  await open(lin.page, "陈志远");
  await open(chen.page, "林晓雨");

  await lin.page.keyboard.type("看图");
  await chen.page.getByText("对方正在输入...").waitFor();
  await paste(lin.page, SCREENSHOT);
  await boxOf(lin.page).locator("img").waitFor();
  await lin.page.keyboard.type("就是这样");
  await lin.page.keyboard.press("Enter");
  await lin.page.keyboard.press("Enter");

  for (const { page } of [lin, chen]) {
    await eventually(async () => expect(await lastTexts(page, 3)).toEqual(["看图", "", "就是这样"]));
    await eventually(async () => {
      const picture = bubbles(page).nth(-2).locator("img");
      expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1600);
    });
  }
  await eventually(async () => expect(await chen.page.getByText("对方正在输入...").count()).toBe(0));
  await lin.page.locator("article").last().getByRole("img", { name: "全部已读" }).waitFor();
});

test("what was begun is back after another chat, and after the program was killed", async () => {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-editor-"));
  const file = join(folder, "organisation.db");
  const organisation = openOrganisation(file);
  // Else everybody sees who has read each message, and nobody has to ask.
  organisation.commit((change) => change.run`UPDATE switches SET value = 'false' WHERE key = 'isReadReceiptMode'`);
  organisation.close();
  const { app, page } = await start("linxiaoyu", file);
  const box = await open(page, "平台迁移专项组");
  const receipt = (page: Page) => page.getByRole("button", { name: "回执消息" });
  await receipt(page).click();
  await page.getByText("[回执消息]").waitFor();
  await page.keyboard.type("写了一半 @zhi", { delay: 20 });
  await page.getByRole("listbox", { name: "选择提醒的人" }).waitFor();
  await page.keyboard.press("Enter");
  await paste(page, SCREENSHOT);
  await box.locator("img").waitFor();
  const written = await textIn(page);
  expect(written).toContain("写了一半 @陈志远");

  await open(page, "周若彤");
  expect(await textIn(page)).toBe("");
  expect(await receipt(page).getAttribute("aria-pressed")).toBe("false");
  await eventually(async () => expect(await rowOf(page, "平台迁移专项组").innerText()).toContain("[草稿]"));
  await app.kill();

  const again = await startApp({ dataDir: app.dataDir, organisation: file });
  const after = again.mainPage();
  await after.getByRole("option").first().waitFor();
  expect(await rowOf(after, "平台迁移专项组").innerText()).toContain("[草稿]");
  await open(after, "平台迁移专项组");
  expect(await textIn(after)).toBe(written);
  expect(await receipt(after).getAttribute("aria-pressed")).toBe("true");
  const picture = boxOf(after).locator("img");
  await eventually(async () =>
    expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1600),
  );
  await open(after, "周若彤");
  expect(await textIn(after)).toBe("");
  await again.quit();
  rmSync(folder, { recursive: true });
});

test("however fast somebody writes and however the program ends, each message is there once", async () => {
  const { app, page } = await start();
  await open(page, "陈志远");
  const conversationId = (await rowOf(page, "陈志远").getAttribute("id")) as ConversationId;
  const written = Array.from({ length: 60 }, (_, at) => `第${at}条`);
  for (const text of written) {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Enter");
  }
  await app.kill();

  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await open(after, "陈志远");
  const page300 = { conversationId, count: 300, firstMessageId: "0", isNew: false } as const;
  await eventually(async () => {
    const { data } = await ask(after, "message/getConversationMessages", page300);
    const sent = data.messages.flatMap((message) =>
      "richMessage" in message ? JSON.stringify(message.richMessage) : [],
    );
    const there = [...sent, await boxOf(after).innerText()].join().match(/第\d+条/g) ?? [];
    expect(there.toSorted()).toEqual(written.toSorted());
  });
});

test("what cannot be sent stays, and each refusal says why", async () => {
  const { app, page } = await start();
  const box = await open(page, "平台迁移专项组");
  const tip = page.getByRole("alert");

  await page.keyboard.press("Enter");
  await tip.getByText("不能发送空白消息").waitFor();
  await paste(page, { text: "长".repeat(4001) });
  await page.keyboard.press("Enter");
  await tip.getByText("发送消息内容超长，请分条发送").waitFor();
  expect(await textIn(page)).toHaveLength(4001);
  await page.keyboard.press("Backspace");
  await page.keyboard.press("Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toHaveLength(4000));

  const folder = join(app.dataDir, "outside");
  mkdirSync(folder);
  const [film, note] = [join(folder, "录像.mp4"), join(folder, "说明.txt")];
  writeFileSync(film, "");
  truncateSync(film, 2 ** 31 + 1);
  writeFileSync(note, "说明");
  await page.keyboard.type("两个文件");
  await paste(page, { text: `${film}\n${note}`, file: { name: "录像.mp4", type: "video/mp4" } });
  await eventually(async () => expect(await box.innerText()).toMatch(/录像.mp4.*说明.txt/s));
  await page.keyboard.press("Enter");
  await page.getByText("最大可发送文件大小2G").waitFor();
  await eventually(async () => expect((await lastTexts(page, 2)).join()).toMatch(/^两个文件,.*说明.txt/s));
  await eventually(async () => expect(await box.innerText()).toContain("录像.mp4"));
  expect(await box.innerText()).not.toContain("说明.txt");
});

test("in a muted group the text comes back, with the reason in the chat", async () => {
  const lin = await start();
  const xu = await start("xuwenbo", join(lin.app.dataDir, "organisation.db"));
  await open(xu.page, "平台迁移专项组");
  const id = (await rowOf(lin.page, "平台迁移专项组").getAttribute("id")) as ConversationId;
  const muted = await ask(lin.page, "conversation/changeConversationGag", { conversationId: id, isOpen: true });
  expect(muted.code).toBe(0);
  await xu.page.keyboard.type("我想说");
  await xu.page.keyboard.press("Enter");
  await xu.page.getByText("群主或群管理员已开启“全员禁言”").last().waitFor();
  await eventually(async () => expect(await textIn(xu.page)).toBe("我想说"));
});

test("copies are whole in other chats and words elsewhere; what was copied last is pasted", async () => {
  const { page } = await start();
  const box = await open(page, "陈志远");
  await page.keyboard.type("字");
  await page.getByRole("button", { name: "表情", exact: true }).click();
  await page.getByRole("listbox", { name: "表情" }).click({ position: { x: 16, y: 16 } });
  await paste(page, SCREENSHOT);
  await eventually(async () => expect(await box.locator("img").count()).toBe(2));
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Control+x");
  await open(page, "周若彤");
  await page.keyboard.press("Control+v");
  await eventually(async () => expect(await box.locator("img").count()).toBe(2));
  expect((await box.innerText()).trim()).toContain("字");
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await bubbles(page).nth(-2).locator("img").count()).toBe(1));
  await eventually(async () => expect(await bubbles(page).nth(-1).locator("img").count()).toBe(1));

  // Copied in between, outside of the box.
  await bubbles(page)
    .first()
    .evaluate((bubble) => getSelection()!.selectAllChildren(bubble));
  const elsewhere = await page.evaluate(() => getSelection()!.toString());
  await page.keyboard.press("Control+c");
  await boxOf(page).click();
  await page.keyboard.press("Control+v");
  expect(await textIn(page)).toBe(elsewhere);
  await paste(page, { text: "A\u00a0B\r\nC", html: "<table><td><b>A&nbsp;B</b><td>C</table>", ...SCREENSHOT });
  expect(await box.innerText()).toContain("A B");
  expect(await box.locator("img, b, table").count()).toBe(0);
});

test("an at sign finds people by sound; Enter takes one and does not send", async () => {
  const { page } = await start();
  await open(page, "平台迁移专项组");
  const people = page.getByRole("listbox", { name: "选择提醒的人" });
  await page.keyboard.type("@", { delay: 20 });
  await people.getByText(/^所有人\(\d+\)$/).waitFor();
  await page.keyboard.type("xwb", { delay: 20 });
  await eventually(async () =>
    expect(await people.getByRole("option").allInnerTexts()).toEqual([expect.stringContaining("许文博")]),
  );
  await page.keyboard.press("Enter");
  expect(await people.count()).toBe(0);
  await page.keyboard.type("请看");
  expect(await textIn(page)).toMatch(/^@许文博.*请看$/);
  await page.keyboard.press("Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toMatch(/^@许文博.*请看$/));
  await page.keyboard.type("a@ ", { delay: 20 });
  expect(await people.count()).toBe(0);
});

test("while Chinese is composed, Enter and the draft wait for it", async () => {
  const { page } = await start();
  const box = await open(page, "陈志远");
  const before = await bubbles(page).count();
  const devtools = await page.context().newCDPSession(page);
  const id = await rowOf(page, "陈志远").getAttribute("id");
  const stored = () => page.evaluate((id) => localStorage.getItem(`20000001:${id}`), id);
  await page.keyboard.type("好");
  const kept = await stored();
  await devtools.send("Input.imeSetComposition", { text: "ni hao", selectionStart: 6, selectionEnd: 6 });
  const enter = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 229 };
  await devtools.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...enter });
  await devtools.send("Input.dispatchKeyEvent", { type: "keyUp", ...enter });
  expect(await box.innerText()).toContain("好ni hao");
  expect(await stored()).toBe(kept);
  await devtools.send("Input.insertText", { text: "你好" });
  await eventually(async () => expect(await stored()).toContain("好你好"));
  expect(await bubbles(page).count()).toBe(before);
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["好你好"]));
});

test("keys go by whole characters and embeds, and send as the person has chosen", async () => {
  const { page } = await start();
  const box = await open(page, "陈志远");
  const text = () => textIn(page);
  await page.keyboard.insertText("家👨‍👩‍👧‍👦🤔");
  await page.keyboard.press("Backspace");
  await page.keyboard.press("Backspace");
  expect(await text()).toBe("家");
  await page.keyboard.press("Control+z");
  expect(await text()).not.toBe("家");
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Delete");

  await page.getByRole("button", { name: "表情", exact: true }).click();
  await page.getByRole("listbox", { name: "表情" }).click({ position: { x: 16, y: 16 } });
  await page.keyboard.type("后");
  for (const key of ["ArrowLeft", "ArrowLeft"]) await page.keyboard.press(key);
  await page.keyboard.type("前");
  await page.keyboard.press("ArrowRight");
  await page.keyboard.type("中");
  expect(await text()).toBe("前中后");
  expect(await box.evaluate((element) => element.querySelector("p")!.childNodes.length)).toBe(3);

  await page.evaluate(() => ipcSend("changedSendMsgKey", "2"));
  await page.keyboard.press("Control+a");
  await page.keyboard.type("一");
  await eventually(async () => {
    await page.keyboard.press("Enter");
    expect(await text()).toBe("一");
  });
  await page.keyboard.type("二");
  await page.keyboard.press("Control+Enter");
  await eventually(async () => expect((await lastTexts(page, 1))[0]).toMatch(/^一\n+二$/));
});
