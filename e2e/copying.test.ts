/** Copying and dragging whole messages into the client's own text box and into other programs. */
import { rmSync, writeFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { expect, onTestFinished, test } from "vitest";
import type { MessageId } from "../src/bridge/ids.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { listOf, messages, openChat, TOGETHER } from "./chatting.ts";
import { clipboardAs } from "./clipboard.ts";
import { connect } from "./display.ts";
import { dragTo } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { signIn, signOut } from "./signIn.ts";
import { signedIn } from "./situations.ts";
import { boxOf, paste as pastePicture, rowOf, SCREENSHOT, textIn } from "./writing.ts";
import { draw, picture, read, text, type Written } from "./written.ts";

const written =
  (line: string): Written =>
  (change) =>
    contentWritten(change, line, []);

test("places, files and several messages can be copied and pasted; other programs get text and files", async () => {
  const { app, page, cards } = await read([
    written("!location 南门停车场|青禾路 18 号|31.2|121.4"),
    written("!file 方案.docx 2048"),
    text({ text: "先说的" }),
    text({ text: "后说的" }),
  ]);
  const [place, file] = cards as [(typeof cards)[0], (typeof cards)[0]];
  const paste = async () => {
    await boxOf(page).click();
    await page.keyboard.press("Control+V");
  };
  await place.click({ button: "right" });
  await choose(app, "复制");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe("南门停车场"));
  await paste();
  await boxOf(page).locator("location-blot").waitFor();
  await boxOf(page).fill("");

  await file.click({ button: "right" });
  await choose(app, "复制");
  await eventually(async () =>
    expect(await clipboardAs("x-special/gnome-copied-files")).toMatch(/^copy\nfile:\/\/.+\.docx$/),
  );
  await paste();
  await boxOf(page).locator("file-blot").waitFor();
  expect(await boxOf(page).locator("file-blot").count()).toBe(1);

  // A file that is cut out of the text box can be pasted as a file.
  await page.evaluate(() => ipcInvoke("write_clipboard", "别处的"));
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Control+X");
  await eventually(async () => expect(await clipboardAs("text/uri-list")).toMatch(/^file:\/\/.+\.docx\r\n$/));
  await paste();
  await boxOf(page).locator("file-blot").waitFor();
  await boxOf(page).fill("");

  // A picture can be pasted here at once, even before it has been converted for other programs.
  await pastePicture(page, SCREENSHOT);
  await boxOf(page).locator("img").waitFor();
  await page.keyboard.press("Control+A");
  await page.keyboard.press("Control+X");
  await eventually(async () => expect(await clipboardAs("image/png")).toMatch(/^.PNG/));
  await paste();
  await boxOf(page).locator("img").waitFor();
  await boxOf(page).fill("");

  await cards[0]!.click();
  await cards[3]!.click({ modifiers: ["Shift"] });
  await page.keyboard.press("Control+C");
  const copied = /\n\[位置\] 南门停车场 青禾路 18 号\n\n.+\n\[文件\] 方案.docx\n\n.+\n先说的\n\n.+\n后说的\n/;
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toMatch(copied));
  await rowOf(page, "周若彤").click();
  await paste();
  await boxOf(page).locator("forward-blot").waitFor();
  await page.keyboard.press("Enter");
  const forwardMessages = [
    { location: { title: "南门停车场" } },
    { from: "陈志远", file: { name: "方案.docx" } },
    { texts: [{ content: "先说的" }] },
    { texts: [{ content: "后说的" }] },
  ];
  const record = { title: expect.stringMatching(/^陈志远.*和林晓雨的聊天记录$/), forwardMessages };
  await eventually(async () => expect(await callsOf(page, "message/sendMessage")).toMatchObject([{ forward: record }]));

  await page.evaluate(() => ipcInvoke("write_clipboard", "别处的"));
  await paste();
  await eventually(async () => expect(await textIn(page)).toBe("别处的"));

  // So much text in one paragraph would block the page for seconds, and it could not be sent anyway.
  await page.evaluate(() => ipcInvoke("write_clipboard", "中文abc".repeat(20_000)));
  await paste();
  await page.getByText("发送消息内容超长，请分条发送").waitFor();
  expect(await textIn(page)).toBe("别处的");
});

test("other programs get a copied picture as PNG, and the own text box gets its file", async () => {
  const photo = await draw(800, 600).jpeg().toBuffer();
  const { app, page, cards } = await read([
    picture("现场.jpg", photo),
    picture("没有后缀", photo),
    picture("损坏.jpg", Buffer.from("?")),
  ]);
  const pasted = boxOf(page).locator("img-blot");
  for (const [at, file] of [/现场\.jpg$/, /\.png$/].entries()) {
    await page.evaluate(() => ipcInvoke("write_clipboard", "别处的"));
    await cards[at]!.click({ button: "right" });
    await choose(app, "复制");
    await eventually(async () => expect(await clipboardAs("image/png")).toMatch(/^.PNG/));
    await boxOf(page).click();
    await page.keyboard.press("Control+V");
    await eventually(async () => expect(await pasted.getAttribute("data-src")).toMatch(file));
    await boxOf(page).fill("");
  }
  await cards[2]!.click({ button: "right" });
  await choose(app, "复制");
  await page.getByText("复制失败").waitFor();
});

test("a program that stopped waiting for a copied picture gets no old answer to its next request", async () => {
  const { app, cards } = await read([picture("大图.jpg", await draw(8000, 6000).jpeg().toBuffer())]);
  await cards[0]!.click({ button: "right" });
  await choose(app, "复制");
  await eventually(async () => expect(await clipboardAs("chromium/x-web-custom-data")).not.toBe(""));
  const { client, screen } = await connect();
  onTestFinished(() => client.terminate());
  const names = ["CLIPBOARD", "PASTED", "image/png", "chromium/x-web-custom-data"];
  const atoms = await Promise.all(names.map((name) => promisify(client.InternAtom).call(client, false, name)));
  const [clipboard, property, png, marks] = atoms as [number, number, number, number];
  const window = client.AllocID();
  client.CreateWindow(window, screen[0]!.root, -10, -10, 1, 1, 0, 0, 0, 0, {});
  for (const type of [png, marks]) client.ConvertSelection(window, clipboard, type, property, 0);
  await eventually(async () => expect(await clipboardAs("image/png")).toMatch(/^.PNG/));
  const { type } = await promisify(client.GetProperty).call(client, 0, window, property, 0, 0, 1000);
  expect(type).toBe(marks);
});

test("a file with a Chinese name can be pasted on a desktop without a locale", async () => {
  const { app, page, cards } = await read([written("!file 方案.docx 2048")], { env: { LC_ALL: "C" } });
  await cards[0]!.click({ button: "right" });
  await choose(app, "复制");
  await eventually(async () => expect(await clipboardAs("text/uri-list")).toMatch(/docx\r\n$/));
  await boxOf(page).click();
  await page.keyboard.press("Control+V");
  await boxOf(page).locator("file-blot").waitFor();
});

test("a file that was edited since it was copied is pasted as it is now", async () => {
  const { app, page, cards } = await read([written("!file 方案.docx 2048")]);
  await cards[0]!.click({ button: "right" });
  await choose(app, "复制");
  const copied = () => clipboardAs("text/uri-list");
  await eventually(async () => expect(await copied()).toMatch(/docx\r\n$/));
  writeFileSync(fileURLToPath((await copied()).trim()), "x".repeat(5120));
  await boxOf(page).click();
  await page.keyboard.press("Control+V");
  await boxOf(page).locator("file-blot").getByText("5.0 K").waitFor();
});

const LATE_MS = 4000;

test("a copied file that has yet to come can be pasted at once, and replaces nothing that is copied meanwhile", async () => {
  const unasked: Written = (change) => {
    change.run`UPDATE switches SET value = 'false' WHERE key = 'qz244_download_files_automatically'`;
    return contentWritten(change, "!file 方案.docx 2048", []);
  };
  const { app, page, cards } = await read([unasked]);
  const copy = async () => {
    await ask(page, "debug/disturb", { command: "message/downloadFile", delayMs: LATE_MS });
    await cards[0]!.click({ button: "right" });
    await choose(app, "复制");
    await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe("方案.docx"));
  };
  await copy();
  await rowOf(page, "周若彤").click();
  await page.getByRole("heading", { level: 1, name: "周若彤" }).waitFor();
  await boxOf(page).click();
  await page.keyboard.press("Control+V");
  await boxOf(page).locator("file-blot").waitFor();
  const file = () => clipboardAs("text/uri-list");
  await eventually(async () => expect(await file()).toMatch(/docx\r\n$/));

  rmSync(fileURLToPath((await file()).trim()));
  await openChat(page, TOGETHER);
  await copy();
  await page.evaluate(() => ipcInvoke("write_clipboard", "13800138000"));
  await sleep(LATE_MS + 500);
  expect(await clipboardAs("UTF8_STRING")).toBe("13800138000");
});

test("a picture from the wrong chat can be copied, recalled and pasted", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  await pastePicture(page, SCREENSHOT);
  const pasted = boxOf(page).locator("img");
  await pasted.waitFor();
  await page.keyboard.press("Enter");
  const sent = messages(page).last();
  await sent.locator("img").click({ button: "right" });
  await choose(app, "复制");
  await eventually(async () => expect(await clipboardAs("chromium/x-web-custom-data")).not.toBe(""));
  const messageId = (await sent.getAttribute("id"))!.replace("Message:", "") as MessageId;
  await ask(page, "message/revokeMessage", { messageId });
  await listOf(page).getByText("你撤回了一条消息").waitFor();
  await boxOf(page).click();
  await page.keyboard.press("Control+V");
  await pasted.waitFor();
});

test("whoever signs in next pastes only the words of what was copied before", async () => {
  const { app, page, cards } = await read([written("!location 南门停车场|青禾路 18 号|31.2|121.4")]);
  await cards[0]!.click({ button: "right" });
  await choose(app, "复制");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe("南门停车场"));
  await signOut(page);
  await page.locator("#accountInput").waitFor();
  await signIn(page, "zhouruotong");
  await page.getByRole("option").first().click();
  await boxOf(page).click();
  await page.keyboard.press("Control+V");
  await eventually(async () => expect(await textIn(page)).toBe("南门停车场"));
});

test("a double click copies a word, also to replace what is selected in the text box, and a click with Shift goes on from there", async () => {
  const { page, cards } = await read([text({ text: "budget for March is 48,200 yuan" })]);
  const { x, y, width, height } = (await cards[0]!.boundingBox())!;
  const at = (part: number) => [x + width * part, y + height / 2] as const;
  const boxHasKeys = () => boxOf(page).and(page.locator(":focus")).waitFor();
  await boxOf(page).fill("关于");
  await page.keyboard.press("Control+A");
  await page.mouse.click(...at(0.15));
  await boxHasKeys();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.keyboard.press("Control+C");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe("budget"));
  await boxHasKeys();
  await page.keyboard.down("Shift");
  await page.mouse.click(...at(0.9));
  await page.keyboard.up("Shift");
  await page.keyboard.press("Control+C");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toMatch(/^budget for March is 48,200 /));
});

test("other programs get selected text without markup; pasted in the client it has its faces again", async () => {
  const { page, cards } = await read([text({ text: "辛苦了" }, { emotion: "[微笑]" })]);
  const [card] = cards as [(typeof cards)[0]];
  const select = () => card.evaluate((bubble) => getSelection()!.selectAllChildren(bubble));
  await select();
  await page.keyboard.press("Control+C");
  await eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe("辛苦了[微笑]"));
  expect(await clipboardAs("text/html")).toBe("");
  const face = boxOf(page).locator("emoji-blot");
  await boxOf(page).click();
  await page.keyboard.press("Control+V");
  await face.waitFor();
  await boxOf(page).fill("");

  await select();
  await dragTo(card, boxOf(page));
  await face.waitFor();
  await select();
  const search = page.getByPlaceholder("搜索").first();
  await dragTo(card, search);
  await eventually(async () => expect(await search.inputValue()).toBe("辛苦了[微笑]"));
});
