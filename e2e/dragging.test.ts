import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Locator, Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import type { Change } from "../src/engine/data/organisation.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { delayTimers, listOf, openChat, TOGETHER } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { dragTo, onScreen } from "./dragTo.ts";
import { dropTarget } from "./dropTarget.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { click, drag, press } from "./input.ts";
import { listeningBrowser, program } from "./programs.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { boxOf, rowOf, textIn } from "./writing.ts";
import { draw, picture, read, record, said, text } from "./written.ts";

async function landed(page: Page): Promise<string[]> {
  const { data } = await ask(page, "profile/OperationGeneralSetting", { operation: "get" });
  return readdirSync(data!.fileDownloadPath);
}

async function dropFiles(page: Page, files: string[], on: Locator) {
  const { x, y } = (await on.boundingBox())!;
  const devtools = await page.context().newCDPSession(page);
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    const data = { items: [], files, dragOperationsMask: 1 };
    await devtools.send("Input.dispatchDragEvent", { type, x: x + 40, y: y + 10, data });
  }
}

test("files dropped on the toolbar or beside the send button are added to the text box", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  const send = page.getByRole("button", { name: "发送", exact: true });
  const folder = mkdtempSync(join(tmpdir(), "dropped-"));
  const places = { "甲.txt": page.getByRole("button", { name: "表情" }), "乙.txt": send.locator("..") };
  for (const [name, place] of Object.entries(places)) {
    writeFileSync(join(folder, name), name);
    await dropFiles(page, [join(folder, name)], place);
    await eventually(async () => expect(await textIn(page)).toContain(name));
  }
  rmSync(folder, { recursive: true });
});

test("files dropped on a row open that chat and are added to its text box", async () => {
  const { page } = await signedIn();
  await openChat(page, TOGETHER);
  const folder = mkdtempSync(join(tmpdir(), "dropped-"));
  const paths = ["甲.txt", "乙.pdf", "图.png", "资料"].map((name) => join(folder, name));
  writeFileSync(paths[0]!, "a");
  writeFileSync(paths[1]!, "b");
  copyFileSync("static/image/contact/icon_default.png", paths[2]!);
  mkdirSync(join(paths[3]!, "内"), { recursive: true });
  writeFileSync(join(paths[3]!, "内", "c"), "c".repeat(2048));
  await dropFiles(page, paths, rowOf(page, "周若彤"));
  await page.getByRole("toolbar").getByText("周若彤").first().waitFor();
  const box = boxOf(page);
  await eventually(async () => expect(await textIn(page)).toMatch(/甲\.txt.*乙\.pdf.*资料\s*2\.0 K/s));
  expect(await box.locator("img").count()).toBe(1);
  await rowOf(page, "陈志远").click();
  await eventually(async () => expect(await textIn(page)).toBe(""));
  await rowOf(page, "周若彤").click();
  await box.getByText("资料").waitFor();
});

test("a file dropped on a row goes to the draft of that chat, even if another one is chosen meanwhile", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  const file = join(app.dataDir, "说明.txt");
  writeFileSync(file, "text");
  await ask(page, "debug/answerLate", { upToMs: 300 });
  await dropFiles(page, [file], rowOf(page, "周若彤"));
  await rowOf(page, "平台迁移专项组").click();
  await rowOf(page, "周若彤").getByText("[草稿]").waitFor();
  await page.getByRole("heading", { name: "平台迁移专项组" }).waitFor();
  expect(await textIn(page)).toBe("");
});

test("a picture dragged to another chat is added once, and not also as a file", async () => {
  const bytes = await draw(300, 200, "teal").png().toBuffer();
  const { page, cards } = await read([picture("a.png", bytes, { width: 300, height: 200 })]);
  await cards[0]!.locator("img").waitFor();
  await delayTimers(page);
  await dragTo(cards[0]!, rowOf(page, "周若彤"));
  const box = boxOf(page);
  await box.locator("img").waitFor();
  expect(await box.locator("[draggable=true]").count()).toBe(1);
  await box.and(page.locator(":focus")).waitFor(); // until the chat is open the keys only write
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await callsOf(page, "message/sendMessage")).toMatchObject([{ image: {} }]));
});

test("a picture, a file or an inner record can be dragged or copied out of a record, and nothing else", async () => {
  const png = async (width: number) => draw(width, 80).png().toBuffer();
  const file = (change: Change) => contentWritten(change, "!file 方案.docx 2048", []);
  const inner = record("里面的记录", [
    said(text({ text: "藏在里面" })),
    said(record("更里面", [said(text({ text: "最里面" }))])),
  ]);
  const items = [picture("one.png", await png(201)), picture("two.png", await png(202)), file, inner];
  const { app, page, cards } = await read([
    record(
      "会议记录",
      items.map((item) => said(item)),
    ),
  ]);
  await cards[0]!.dblclick();
  await theWindow("会议记录");
  const viewer = await pageOf(app, "会议记录");
  const rows = viewer.getByRole("log").getByRole("article");
  await rows.nth(3).waitFor();
  for (const [one, x] of [
    [page, 0],
    [viewer, 1010],
  ] as const) {
    await one.evaluate((x) => ipcInvoke("invoke_current_window", { setPosition: [x, 0] }), x);
    await eventually(async () => expect(await one.evaluate(() => screenX)).toBe(x));
  }
  const box = boxOf(page);
  const widths = () =>
    box.locator("img").evaluateAll((images) => images.map((image) => (image as HTMLImageElement).naturalWidth));
  const isEmptied = async () => {
    await box.fill("");
    await eventually(async () => expect(await box.locator("[draggable=true]").count()).toBe(0));
  };
  await rows.nth(1).locator("img").waitFor();
  await dragTo(rows.nth(1).locator("img"), box);
  await eventually(async () => expect(await widths()).toEqual([202]));
  await isEmptied();
  await dragTo(rows.nth(3).getByText("里面的记录"), box);
  await box.getByText("里面的记录").waitFor();
  await page.keyboard.press("Enter");
  await eventually(async () => expect(JSON.stringify(await callsOf(page, "message/sendMessage"))).toContain("最里面"));

  const pasted = async (row: Locator, check: () => Promise<unknown>) => {
    await click(await onScreen(row));
    await eventually(async () => expect(await row.evaluate((piece) => piece.closest(".picked") !== null)).toBe(true));
    await press("Control+c");
    await eventually(async () => {
      await isEmptied();
      await box.click();
      await page.keyboard.press("Control+v");
      await vi.waitFor(check, { timeout: 3000 }); // pasted files are read before they are shown
    });
  };
  await pasted(rows.nth(0).locator("img"), async () => expect(await widths()).toEqual([201]));
  await pasted(rows.nth(2).getByText("方案"), async () => expect(await textIn(page)).toContain("方案"));
  await app.quit(); // otherwise the browser would take the next test's drag for this one
});

test("several selected messages that are dragged to another chat are added as one record", async () => {
  const texts = ["一", "二", "三"].map((words) => text({ text: words }));
  const { app, page, cards } = await read(texts);
  await cards[0]!.click();
  await cards[1]!.click({ modifiers: ["Shift"] });
  await dragTo(cards[1]!, rowOf(page, "周若彤"));
  await boxOf(page).locator("forward-blot").waitFor();
  await boxOf(page).and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Enter");
  const forwardMessages = ["一", "二"].map((content) => ({ texts: [{ content }] }));
  await eventually(async () =>
    expect(await callsOf(page, "message/sendMessage")).toMatchObject([{ forward: { forwardMessages } }]),
  );
  await app.quit(); // otherwise the browser would take the next test's drag for this one
});

test("an expired file that is dragged to a chat says so", async () => {
  const { page } = await signedIn();
  await openChat(page, "O:3001");
  await dragTo(listOf(page).getByTitle(/班车时刻表/), rowOf(page, "文件传输助手"));
  await page.getByRole("dialog", { name: "提示" }).getByText("文件已过期或已被清理").waitFor();
  expect(await textIn(page)).toBe("");
});

test("a file in the text box can be opened, saved, shown in its folder and moved", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  const folder = mkdtempSync(join(tmpdir(), "dropped-"));
  const [file, copy] = [join(folder, "说明.txt"), join(folder, "另存.txt")];
  writeFileSync(file, "说明");
  const box = boxOf(page);
  await dropFiles(page, [file], box);
  const card = box.locator("file-blot");
  await card.waitFor();
  await page.keyboard.type("看这里");

  const opened = listeningBrowser();
  await card.dblclick();
  await eventually(() => expect(opened()).toBe(file));
  program("zenity", `echo '${copy}'`);
  await card.click({ button: "right" });
  await choose(app, "另存为...");
  await eventually(() => expect(existsSync(copy) && readFileSync(copy, "utf8")).toBe("说明"));

  await dragTo(card, box.locator("p")); // drops behind the text
  await eventually(async () => expect(await textIn(page)).toMatch(/^看这里\s*说明\.txt/s));
  expect(await card.count()).toBe(1);

  rmSync(file);
  await card.click({ button: "right" });
  const menu = await menuOf(app);
  for (const name of ["打开", "打开文件夹", "另存为..."]) {
    await menu.getByRole("menuitem", { name, exact: true, disabled: true }).waitFor();
  }
  await choose(app, "剪切");
  await card.waitFor({ state: "detached" });
});

test("files can be dragged to other programs; Escape and targets that do not answer end the drag", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const source = join(mkdtempSync(join(tmpdir(), "sent-")), "源");
  writeFileSync(source, "内容");
  const file = { name: "a#b%20c.pdf", path: source, size: 6 };
  await ask(chen, "message/sendMessage", { conversationId: TOGETHER as ConversationId, file });
  await openChat(page, TOGETHER);
  const card = listOf(page).getByTitle("a#b%20c.pdf");
  const manager = await dropTarget({ x: 0, y: 0, width: 200, height: 200 });
  const hanging = await dropTarget({ x: 0, y: 300, width: 200, height: 200 }, { hangs: true });
  await eventually(async () => expect(await landed(page)).toContain("a#b%20c.pdf"));
  const middle = await onScreen(card);
  /** A little beside the last place, because a second press there would be a double click. */
  const from = (shift: number) => ({ x: middle.x + shift, y: middle.y });

  await drag(from(-60), { x: 100, y: 400 }, () => eventually(() => expect(hanging.heard).toContain("XdndPosition")));
  await eventually(() => expect(hanging.heard).toEqual(["XdndEnter", "XdndPosition", "XdndLeave"]));
  await drag(from(-20), { x: 100, y: 100 }, async () => {
    await eventually(() => expect(manager.heard).toContain("XdndPosition"));
    await press("Escape");
    await eventually(() => expect(manager.heard.at(-1)).toBe("XdndLeave"));
  });
  await drag(from(20), { x: 100, y: 800 });
  expect(manager.dropped).toEqual([]);

  await drag(from(60), { x: 100, y: 100 }, () => eventually(() => expect(manager.heard.at(-1)).toBe("XdndPosition")));
  await eventually(() => expect(manager.dropped).toHaveLength(1));
  expect(readFileSync(fileURLToPath(manager.dropped[0]!), "utf8")).toBe("内容");
  expect(basename(fileURLToPath(manager.dropped[0]!))).toBe("a#b%20c.pdf");

  // Pointer and keyboard work in the client again.
  await click(await onScreen(boxOf(page)));
  await press("a");
  await eventually(async () => expect(await textIn(page)).toBe("a"));
});
