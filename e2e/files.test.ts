/** Sending, downloading, opening and saving files, with the progress that both people see. */
import { createHash, randomBytes } from "node:crypto";
import {
  createReadStream,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId, MessageId } from "../src/bridge/ids.ts";
import { type Change, openOrganisation } from "../src/engine/data/organisation.ts";
import { addItem } from "../src/engine/drive/items.ts";
import { ownSpaceOf } from "../src/engine/drive/rights.ts";
import { addFile } from "../src/engine/message/files.ts";
import { type App, clickLast, organisationIn, startApp } from "./app.ts";
import { CHEN, messages, openChat, recordOf, TOGETHER } from "./chatting.ts";
import { hasKeys } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { type Asker, ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { press as pressKeys } from "./input.ts";
import { listeningBrowser, program } from "./programs.ts";
import { dialogPage } from "./signIn.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { boxOf, textIn } from "./writing.ts";

const MB = 1024 * 1024;

/** A folder for files to send. It is removed after the test. */
function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-files-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

async function send(by: Asker, path: string, size: number, name = path.split("/").at(-1)!): Promise<MessageId> {
  const file = { name, path, size, isNeedUploadProgress: true };
  return (await ask(by, "message/sendMessage", { conversationId: TOGETHER as ConversationId, file })).data.messageId;
}

function sendNew(by: Asker, name: string, bytes: Uint8Array | string, folder = makeFolder()): Promise<MessageId> {
  const path = join(folder, `${randomBytes(4).toString("hex")}.part`);
  writeFileSync(path, bytes);
  return send(by, path, Buffer.byteLength(bytes), name);
}

const rowWith = (page: Page, id: MessageId): Locator => page.locator(`article[id="Message:${id}"]`);
const idIn = async (row: Locator) => (await row.getAttribute("id"))!.replace("Message:", "") as MessageId;
const cardIn = (row: Locator) => row.locator("[data-card] > button").first();
const press = (row: Locator, name: string) => row.getByRole("button", { name, exact: true }).click();

async function hashOf(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const part of createReadStream(path)) hash.update(part);
  return hash.digest("hex");
}

const downloadsOf = async (by: Asker) =>
  (await ask(by, "profile/OperationGeneralSetting", { operation: "get" })).data!.fileDownloadPath;

/** The downloaded files, without one of the sample's that is downloaded automatically. */
const landedOf = async (by: Asker) => readdirSync(await downloadsOf(by)).filter((name) => name !== "数据治理周报.pdf");

/** Records all lengths of progress bars in this page. */
async function watchBars(page: Page): Promise<() => Promise<number[]>> {
  await page.evaluate(() => {
    const seen: number[] = [];
    Reflect.set(globalThis, "seenBars", seen);
    new MutationObserver(() => {
      const bar = document.querySelector("[role=progressbar]")?.getAttribute("aria-valuenow");
      if (bar && seen.at(-1) !== Number(bar)) seen.push(Number(bar));
    }).observe(document, { subtree: true, childList: true, attributes: true });
  });
  return () => page.evaluate(() => Reflect.get(globalThis, "seenBars"));
}

function expectGrowing(bars: number[]): void {
  expect(bars.length).toBeGreaterThan(1); // a calm machine copies it between the second and the third look
  expect(bars).toEqual(bars.toSorted((one, other) => one - other));
  expect(bars.at(-1)).toBeGreaterThan(50);
}

test("a file of 200 MB arrives whole, with progress on both sides, and is downloaded again if deleted", async () => {
  const { app, page } = await signedIn();
  const beside = await signedInBeside(app, "chenzhiyuan");
  const folder = makeFolder();
  const source = join(folder, "演练录像.bin");
  writeFileSync(source, randomBytes(200 * MB));
  const hash = await hashOf(source);
  await openChat(page, TOGETHER);
  await openChat(beside.page, TOGETHER);

  const uploading = await watchBars(page);
  const row = rowWith(beside.page, await send(page, source, 200 * MB));
  const downloading = await watchBars(beside.page);
  await press(row, "下载");
  await row.getByRole("button", { name: "取消" }).waitFor();
  await row.getByRole("button", { name: "取消" }).waitFor({ state: "detached" });
  expectGrowing(await uploading());
  expectGrowing(await downloading());

  const downloaded = join(await downloadsOf(beside.page), "演练录像.bin");
  expect(await hashOf(downloaded)).toBe(hash);
  const opened = listeningBrowser();
  await cardIn(row).focus();
  await beside.page.keyboard.press("Enter");
  await eventually(() => expect(opened()).toBe(downloaded));

  const copy = join(folder, "另存.bin");
  program("zenity", `echo '${copy}'`);
  await cardIn(row).click({ button: "right" });
  await choose(beside.app, "另存为...");
  await eventually(async () => expect(existsSync(copy) && (await hashOf(copy))).toBe(hash));

  rmSync(downloaded);
  await beside.page.mouse.move(0, 0);
  await cardIn(row).hover();
  await press(row, "下载");
  await eventually(async () => expect(existsSync(downloaded) && (await hashOf(downloaded))).toBe(hash));
  await eventually(async () => expect(await row.getByRole("button", { name: /下载|取消/ }).count()).toBe(0));
});

async function killAndReturn(app: App): Promise<Page> {
  await app.kill();
  const page = (await startApp({ dataDir: app.dataDir })).mainPage();
  await openChat(page, TOGETHER);
  return page;
}

test("killing the client during an upload or a download leaves no partial file, and the next try works", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const folder = makeFolder();
  const [sent, received] = [join(folder, "上行.bin"), join(folder, "下行.bin")];
  writeFileSync(sent, randomBytes(200 * MB));
  writeFileSync(received, randomBytes(600 * MB)); // is still on its way when the other one has begun
  await openChat(page, TOGETHER);
  const arriving = await send(chen, received, 600 * MB);
  await press(rowWith(page, arriving), "下载");
  const leaving = await send(page, sent, 200 * MB);
  for (const id of [arriving, leaving]) await rowWith(page, id).getByRole("progressbar").waitFor();
  const downloads = await downloadsOf(page);

  const after = await killAndReturn(app);
  const [up, down] = [rowWith(after, leaving), rowWith(after, arriving)];
  await up.getByText("上传失败").waitFor();
  expect(await after.getByRole("progressbar").count()).toBe(0);
  expect(await landedOf(after)).toEqual([]);
  await press(down, "下载");
  await press(up, "重新发送");
  await eventually(async () => {
    expect(existsSync(join(downloads, "下行.bin"))).toBe(true);
    expect((await ask(chen, "message/getMessages", { messageIds: [leaving] })).data.messages).toHaveLength(1);
  });
  expect(await hashOf(join(downloads, "下行.bin"))).toBe(await hashOf(received));
  const [message] = (await ask(chen, "message/getMessages", { messageIds: [leaving] })).data.messages;
  if (message?.contentType !== 3) throw new Error("No file");
  const asked = { fileId: message.fileId, fileName: message.name, fileSize: message.size };
  const saveFilePath = join(folder, "对方.bin");
  await ask(chen, "message/downloadFile", { ...asked, saveFilePath });
  expect(await hashOf(saveFilePath)).toBe(await hashOf(sent));
});

test("quitting during an upload asks first; sending again without the original file names what is missing", async () => {
  const { app, page } = await signedIn();
  const path = join(makeFolder(), "大.bin");
  writeFileSync(path, "");
  truncateSync(path, 1900 * MB); // takes longer than the question
  await openChat(page, TOGETHER);
  const id = await send(page, path, 1900 * MB);
  const progress = rowWith(page, id).getByRole("progressbar");
  await progress.waitFor();
  const quit = async () => {
    await hasKeys(page);
    await pressKeys("Control+q");
    const question = await dialogPage(app);
    await question.getByText("文件还在发送中").waitFor();
    await hasKeys(question);
    return question;
  };
  await quit();
  await pressKeys("Escape");
  await hasKeys(page);
  expect(await progress.count()).toBe(1);
  await clickLast((await quit()).getByRole("button", { name: "放弃发送" }));
  expect(await app.ended()).toBe(0);

  rmSync(path);
  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await openChat(after, TOGETHER);
  const row = rowWith(after, id);
  await row.getByText("上传失败").waitFor();
  await press(row, "重新发送");
  await row.getByText("文件不存在").waitFor();
});

test("cancelling the download of a file in one message does not stop it in another", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const first = await sendNew(chen, "同一份.bin", randomBytes(300 * MB));
  await openChat(page, TOGETHER);
  await rowWith(page, first).waitFor();
  const target = { targetConversationId: TOGETHER as ConversationId, messageId: first };
  const second = (await ask(chen, "message/forwardMessage", target)).data.messages[0]!.messageId;

  const rows = [rowWith(page, first), rowWith(page, second)] as const;
  for (const row of rows) await press(row, "下载");
  await press(rows[0], "取消");
  await rows[0].getByRole("button", { name: "下载" }).waitFor();
  expect(await rows[1].getByRole("progressbar").count()).toBe(1);
  await rows[1].getByRole("progressbar").waitFor({ state: "detached" });
  await eventually(async () => expect(await rows[1].getByRole("button", { name: /下载|取消/ }).count()).toBe(0));
  expect(await landedOf(page)).toEqual(["同一份.bin"]);
});

test("each card opens its own file, also if another one with the same name was saved since", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const folder = makeFolder();
  await openChat(page, TOGETHER);
  const downloads = await downloadsOf(page);
  const place = join(downloads, "订单.pdf");
  const first = rowWith(page, await sendNew(chen, "订单.pdf", "第一份"));
  await eventually(() => expect(existsSync(place)).toBe(true));
  renameSync(place, join(folder, "已取走.pdf"));
  const second = rowWith(page, await sendNew(chen, "订单.pdf", "第二份订单"));
  await eventually(() => expect(existsSync(place)).toBe(true));

  const saved = async (row: Locator, name: string) => {
    const copy = join(folder, name);
    program("zenity", `echo '${copy}'`);
    await cardIn(row).click({ button: "right" });
    await choose(app, "另存为...");
    await eventually(() => expect(existsSync(copy)).toBe(true));
    return readFileSync(copy, "utf8");
  };
  const expectCopied = async (row: Locator, text: string) => {
    await cardIn(row).click({ button: "right" });
    await choose(app, "复制");
    await eventually(async () => {
      const path = fileURLToPath((await clipboardAs("text/uri-list")).trim());
      expect(readFileSync(path, "utf8")).toBe(text);
    });
  };
  await page.mouse.move(0, 0);
  await cardIn(first).hover();
  await first.getByRole("button", { name: "下载" }).waitFor();
  await expectCopied(first, "第一份");
  expect([await saved(first, "1.pdf"), await saved(second, "2.pdf")]).toEqual(["第一份", "第二份订单"]);

  const own = join(folder, "海报.pdf");
  writeFileSync(own, "送印的版本");
  const sent = rowWith(page, await send(page, own, Buffer.byteLength("送印的版本")));
  await sent.waitFor();
  await eventually(async () =>
    expect((await ask(chen, "message/getMessages", { messageIds: [await idIn(sent)] })).data.messages).toHaveLength(1),
  );
  writeFileSync(own, "接着改的版本");
  await expectCopied(sent, "送印的版本");
  expect(await saved(sent, "3.pdf")).toBe("送印的版本");
  const opened = listeningBrowser();
  await cardIn(sent).dblclick();
  await eventually(() => expect(opened()).toBe(own));

  // Once a later version was sent too, the first card offers its own, which is not fetched without a click.
  await send(page, own, Buffer.byteLength("接着改的版本"));
  await openChat(page, "O:3001");
  await sendNew(chen, "收到.txt", "谢谢");
  await openChat(page, TOGETHER);
  await eventually(() => expect(existsSync(join(downloads, "收到.txt"))).toBe(true));
  expect(existsSync(join(downloads, "海报.pdf"))).toBe(false);
  await cardIn(sent).dblclick();
  await eventually(() => expect(readFileSync(opened().split("\n")[1]!, "utf8")).toBe("送印的版本"));
});

/** Puts a file into Chen's drive and sends its card. */
async function sendFromDrive(chen: Asker, name: string, text: string, app: App): Promise<MessageId> {
  const own = ownSpaceOf(CHEN);
  const bytes = Buffer.from(text);
  const organisation = openOrganisation(organisationIn(app.dataDir));
  const fileId = organisation.commit((change) => {
    const file = { kind: "file", name, size: bytes.length, file: addFile(change, name, bytes) } as const;
    return addItem(change, CHEN, { space: own, folder: own }, file, 1);
  });
  organisation.close();
  const { dfsStoreId, ...file } = (await ask(chen, "cabora/fetchForwardInfo", { fileId })).data;
  const cabora = { ...file, fileId: dfsStoreId };
  return (await ask(chen, "message/sendMessage", { conversationId: TOGETHER, cabora })).data.messageId;
}

test.each([
  ["a chat", (chen: Asker, name: string, text: string) => sendNew(chen, name, text)],
  ["the drive", sendFromDrive],
])("a file from %s that was edited opens with the changes, however often its chat is opened", async (_, sendTo) => {
  const opened = listeningBrowser();
  const { app, page } = await signedIn();
  const card = cardIn(rowWith(page, await sendTo(await colleagueOf(app), "合同.txt", "对方的版本", app)));
  await openChat(page, TOGETHER);
  await card.dblclick();
  await eventually(() => expect(opened()).not.toBe(""));
  const place = opened();

  writeFileSync(`${place}.part`, "我改过的版本");
  renameSync(`${place}.part`, place); // as most programs save
  for (const chat of ["O:3001", TOGETHER]) {
    await openChat(page, chat);
    await messages(page).first().waitFor();
  }
  await card.dblclick();
  await eventually(() => expect(opened()).toBe(`${place}\n${place}`));
  expect(readFileSync(place, "utf8")).toBe("我改过的版本");
  await eventually(async () => expect(await landedOf(page)).toEqual([basename(place)]));
});

test("an expired file says so", async () => {
  const { page } = await signedIn();
  await openChat(page, "O:3001");
  const expired = messages(page).filter({ hasText: "班车时刻表" });
  await expired.getByText("文件已过期或已被清理").waitFor();
  expect(await expired.getByRole("button", { name: "下载" }).count()).toBe(0);
});

test("files with dangerous names are saved in the download folder and show their ending", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await openChat(page, TOGETHER);
  const long = `${"青".repeat(70)}.docx`;
  const names = ["../../.bashrc", "-rf", "a#b%20c.pdf", "上\n下.txt", ".desktop", "重名.txt", "重名.txt", long];
  const ids = [];
  for (const name of [...names, "发票\u202efdp.exe"]) ids.push(await sendNew(chen, name, name));
  const downloads = await downloadsOf(page);
  const landed = [".bashrc", "-rf", "a#b%20c.pdf", "上 下.txt", ".desktop", "重名.txt", "重名(1).txt", long];
  await eventually(async () => expect((await landedOf(page)).sort()).toEqual([...landed, "发票fdp.exe"].sort()));
  expect(readFileSync(join(downloads, ".bashrc"), "utf8")).toBe("../../.bashrc");

  const invoice = rowWith(page, ids.at(-1)!);
  expect(await cardIn(invoice).locator(".name").innerText()).toBe("发票fdp.exe");
  const opened = listeningBrowser();
  const [hash, launcher] = [rowWith(page, ids[2]!), rowWith(page, ids[4]!)];
  await cardIn(hash).dblclick();
  await eventually(() => expect(opened()).toBe(join(downloads, "a#b%20c.pdf")));
  await cardIn(launcher).dblclick();
  await page.getByText("打开失败").waitFor();
  expect(opened()).toBe(join(downloads, "a#b%20c.pdf"));
});

const BLOCKS = 2;
const WARNS = 3;

function withCheck(change: Change): void {
  change.run`INSERT OR REPLACE INTO switches VALUES ('isOpenFileCheck', 'true')`;
  const worm = createHash("sha256").update("预算").digest("hex");
  change.run`
    INSERT INTO file_rules VALUES
      ('word', '绝密', ${BLOCKS}, '含有密级标志'), ('word', '预算', ${WARNS}, '含有预算'), ('sha256', ${worm}, ${WARNS}, '蠕虫')`;
}

test("the safety check lets a file with a warning be sent after confirmation, but no blocked file", async () => {
  const { app, page } = await signedIn({ change: (organisation) => organisation.commit(withCheck) });
  await openChat(page, TOGETHER);
  const dialog = page.getByRole("dialog", { name: "提示" });

  const blocked = rowWith(page, await sendNew(page, "a.txt", "绝密"));
  await dialog.getByText("文件存在敏感信息，发送不成功").waitFor();
  await press(dialog, "查看详细信息");
  await page.getByRole("dialog", { name: "文件存在的敏感信息" }).getByText("含有密级标志").waitFor();
  await page.keyboard.press("Escape");
  await press(dialog, "取消");
  await blocked.getByText("发送失败").waitFor();

  const warned = await sendNew(page, "b.txt", "预算");
  await dialog.getByText("文件可能包含病毒，是否继续发送？").waitFor();
  await press(dialog, "继续发送");
  await dialog.getByText("文件可能包含敏感信息，是否继续发送？").waitFor();
  await press(dialog, "继续发送");
  const chen = await colleagueOf(app);
  await eventually(async () =>
    expect((await ask(chen, "message/getMessages", { messageIds: [warned] })).data.messages).toHaveLength(1),
  );
});

test("a question of the safety check waits until nobody writes, and takes no letter", async () => {
  const { page } = await signedIn({ change: (organisation) => organisation.commit(withCheck) });
  await openChat(page, TOGETHER);
  await boxOf(page).click();
  const written = "who writes on has read no question";
  const writing = page.keyboard.type(written, { delay: 100 });
  const stopped = await sendNew(page, "b.txt", "预算");
  await writing;
  expect(await textIn(page)).toBe(written);
  const question = page.getByRole("dialog", { name: "提示" }).getByText("文件可能包含病毒，是否继续发送？");
  await question.waitFor();
  await pressKeys(..." after a pause", "Enter"); // a space would press a button that has the focus
  expect(await question.isVisible()).toBe(true);
  await rowWith(page, stopped).getByText("发送已停止").waitFor();
});

test("a file that comes unasked and is stopped by the safety check is asked about once, not each time its chat is opened", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const stopped = await sendNew(chen, "c.txt", "预算");
  await eventually(async () => expect((await recordOf(page, TOGETHER)).lastMessageId).toBe(stopped));
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit(withCheck);
  organisation.close();
  await openChat(page, TOGETHER);
  await press(page.getByRole("dialog", { name: "提示" }), "取消");
  await openChat(page, "FILEASSIST");
  await sendNew(chen, "e.txt", "nothing");
  await openChat(page, TOGETHER);
  await eventually(async () => expect(await landedOf(page)).toContain("e.txt"));
  const asked = (await callsOf(page, "message/downloadFile")).filter((args) => Object(args).messageId === stopped);
  expect(asked).toHaveLength(1);
});

test("a received file that the safety check has blocked cannot be downloaded, opened or forwarded", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  // Large enough not to be downloaded automatically.
  const large = (text: string) => text + " ".repeat(4 * MB);
  const [warned, blocked] = [await sendNew(chen, "c.txt", large("预算")), await sendNew(chen, "d.txt", large("绝密"))];
  await openChat(page, TOGETHER);
  await rowWith(page, blocked).waitFor();
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit(withCheck);
  organisation.close();
  const dialog = page.getByRole("dialog", { name: "提示" });

  await press(rowWith(page, warned), "下载");
  await dialog.getByText("文件可能包含敏感信息，是否继续下载？").waitFor();
  await press(dialog, "取消");
  await rowWith(page, warned).getByText("下载已停止").waitFor();
  await cardIn(rowWith(page, warned)).dblclick();
  await press(dialog, "取消");
  await press(rowWith(page, warned), "重新下载");
  await press(dialog, "继续下载");
  await eventually(async () => expect(await landedOf(page)).toEqual(["c.txt"]));

  await press(rowWith(page, blocked), "下载");
  await dialog.getByText("文件存在敏感信息，下载不成功").waitFor();
  await press(dialog, "重新下载");
  await dialog.getByText("文件存在敏感信息，下载不成功").waitFor();
  await press(dialog, "确定");
  const row = rowWith(page, blocked);
  await row.getByText("下载失败").waitFor();
  await cardIn(row).click({ button: "right" });
  const menu = await menuOf(app);
  for (const name of ["打开", "复制", "另存为...", "打开文件夹"]) {
    await menu.getByRole("menuitem", { name, exact: true, disabled: true }).waitFor();
  }
  await page.keyboard.press("Escape");
  await cardIn(row).dragTo(boxOf(page));
  expect(await textIn(page)).toBe("");
  expect((await ask(page, "message/downloadDependFile", { messageId: blocked })).code).not.toBe(0);
  expect(await landedOf(page)).toEqual(["c.txt"]);
});
