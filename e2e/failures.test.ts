/** What happens to the client when processes are killed, the disk is full or the clock is set back. */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import {
  copyFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import type { Change } from "../src/engine/data/organisation.ts";
import {
  type App,
  breakEngine,
  clickLast,
  isBrowser,
  killProcesses,
  organisationIn,
  startApp,
  startClient,
  successorOf,
} from "./app.ts";
import { TOGETHER } from "./chatting.ts";
import { listWindows } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { program } from "./programs.ts";
import { dialogPage, signIn, startAtLogin } from "./signIn.ts";
import { atSignIn, signedIn } from "./situations.ts";
import { lastTexts, open, rowOf, textIn, unsentTexts } from "./writing.ts";

async function write(page: Page, text: string): Promise<void> {
  await page.keyboard.insertText(text);
  await page.keyboard.press("Enter");
}

/** Delays what the page stores, as a busy disk does. */
async function holdUpJournal(page: Page): Promise<void> {
  await page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const opening = indexedDB.open("keptTexts");
        opening.onsuccess = () => {
          const store = opening.result.transaction("keptTexts", "readwrite").objectStore("keptTexts");
          const goOn = () => {
            store.count().onsuccess = goOn;
          };
          goOn();
          store.count().onsuccess = () => resolve();
        };
      }),
  );
}

test.each<[string, (app: App) => unknown]>([
  ["the pages", (app) => killProcesses(app, (command) => command.includes("--type=renderer"))],
  ["the browser", (app) => killProcesses(app, isBrowser)],
  ["the engine", async (app) => (await breakEngine(app)).quit()],
])("killing %s while somebody writes leaves no lock, and each message exists once", async (_, end) => {
  const { app, page } = await signedIn();
  const socketFolder = dirname(readlinkSync(join(app.dataDir, "browser/SingletonSocket")));
  await open(page, "陈志远");
  const written = Array.from({ length: 10 }, (_, at) => `第${at}条`);
  for (const text of written) await write(page, text);
  await eventually(async () => expect(await lastTexts(page, 10)).toContain(written[5]));
  await end(app);
  await app.ended();
  expect(existsSync(socketFolder)).toBe(false);
  expect(readdirSync(join(app.dataDir, "browser")).join()).not.toContain("Singleton");

  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await open(after, "陈志远");
  const words = async () =>
    `${await lastTexts(after, 20)}${await unsentTexts(after)}${await textIn(after)}`.match(/第\d条/g);
  await eventually(async () => expect(await words()).toEqual(written));
});

test("after a kill right after sending, the text is either a message or a draft, never both", async () => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await page.keyboard.type("只有一次");
  await holdUpJournal(page);
  await page.keyboard.press("Enter");
  await eventually(async () => expect((await unsentTexts(page)).join()).toContain("只有一次"));
  killProcesses(app, () => true);
  await app.ended();

  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await open(after, "陈志远");
  await eventually(async () => {
    const places = [...(await lastTexts(after, 20)), ...(await unsentTexts(after)), await textIn(after)];
    expect(places.filter((text) => text.includes("只有一次"))).toHaveLength(1);
  });
});

test("a client killed during the sign-in is signed in after its next start", async () => {
  const { app, page } = await atSignIn();
  await ask(page, "debug/disturb", { command: "profile/login", delayMs: 60_000 });
  await page.evaluate(() => ipcOn("ipc-channel-main-2-renderers", () => Reflect.set(globalThis, "isLoading", true)));
  await signIn(page, "linxiaoyu");
  await page.waitForFunction(() => "isLoading" in globalThis);
  await app.kill();

  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await open(after, "陈志远");
});

test("when the engine crashes during the sign-in, the client restarts, says so and can sign in", async () => {
  const { app, page } = await atSignIn();
  await ask(page, "debug/disturb", { command: "profile/login", silent: true });
  await signIn(page, "linxiaoyu");
  await eventually(async () => expect(await callsOf(page, "profile/login")).toHaveLength(1));

  const after = await breakEngine(app);
  await after.page.locator("#accountInput").click();
  await after.page.getByText("Kelvo遇到问题，已重新启动").waitFor();
  await signIn(after.page, "linxiaoyu");
  await open(after.page, "陈志远");
  await after.quit();
});

test("when the organisation's file is replaced by a copy, the client opens it and keeps unsent text", async () => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await page.keyboard.insertText("写到一半");
  const file = organisationIn(app.dataDir);
  renameSync(file, `${file}.away`);
  await page.getByText("网络不可用，请稍后再试").waitFor();
  await eventually(async () => expect(statSync(`${file}-wal`).size).toBe(0));
  copyFileSync(`${file}.away`, file);

  const after = await successorOf(app);
  await open(after.page, "陈志远");
  await eventually(async () => expect(await textIn(after.page)).toBe("写到一半"));
  await after.page.keyboard.press("Enter");
  await eventually(async () => expect(await lastTexts(after.page, 1)).toEqual(["写到一半"]));
  await after.quit();
});

test("when the organisation's file is replaced while a form is filled in, the reason is shown first", async () => {
  const { app, page } = await signedIn();
  await page.evaluate(() => ipcSend("hasUnsaved", true));
  const file = organisationIn(app.dataDir);
  const copy = new DatabaseSync(file);
  copy.exec(`VACUUM INTO '${file}.backup'`);
  copy.close();
  renameSync(`${file}.backup`, file);
  const question = await dialogPage(app);
  await question
    .getByText(/组织的数据已恢复.*这里有尚未保存的内容/s)
    .first()
    .waitFor();
  await clickLast(question.getByRole("button", { name: "继续编辑" }));
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
  expect(await page.getByRole("dialog").count()).toBe(0);
});

test("after a power cut, a restored backup is not damaged by the former database's log", async () => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await write(page, "早先");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["早先"]));
  const file = organisationIn(app.dataDir);
  const [backup, crashed] = [`${file}.backup`, `${file}.crashed`];
  const copy = new DatabaseSync(file);
  copy.exec(`VACUUM INTO '${backup}'`);
  copy.close();
  for (let count = 0; count < 30; count++) await write(page, `后来${count}`);
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["后来29"]));
  killProcesses(app, () => true);
  await app.ended();
  expect(statSync(`${file}-wal`).size).toBeGreaterThan(0);

  renameSync(file, crashed);
  for (const [put, newest] of [
    [backup, "早先"],
    [crashed, "后来29"],
  ] as const) {
    renameSync(put, file);
    const after = await startApp({ dataDir: app.dataDir });
    await open(after.mainPage(), "陈志远");
    await eventually(async () => expect(await lastTexts(after.mainPage(), 1)).toEqual([newest]));
    await after.quit();
    const stored = new DatabaseSync(file);
    expect(stored.prepare("PRAGMA integrity_check").get()).toEqual({ integrity_check: "ok" });
    stored.close();
  }
});

test("with the clock set back by a day, new messages are still the last, and the person is told", async () => {
  const aDayAhead = (change: Change) => {
    change.run`UPDATE messages SET time = time + 86400, id = CAST(CAST(id AS INTEGER) + 86400000000000 AS TEXT)`;
    change.run`UPDATE seats SET is_pinned = 0`;
  };
  const { page } = await signedIn({ change: (organisation) => organisation.commit(aDayAhead) });
  await open(page, "周若彤");

  for (const text of ["一", "二"]) await write(page, text);
  await page.getByText("请检查系统时间").waitFor();
  await eventually(async () => expect(await lastTexts(page, 2)).toEqual(["一", "二"]));
  const first = page.getByRole("option").first();
  await first.and(rowOf(page, "周若彤")).waitFor();
});

const OWN_MOUNTS = ["--user", "--map-root-user", "--mount"];
const mayMount = spawnSync("unshare", [...OWN_MOUNTS, "mount", "-t", "tmpfs", "none", tmpdir()]).status === 0;

/** A small disk that only clients with its `through` command can see. */
async function smallDisk() {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-disk-"));
  const holder = spawn("unshare", [
    ...OWN_MOUNTS,
    "sh",
    "-c",
    'mount -t tmpfs -o size=64m none "$0"; echo; cat',
    folder,
  ]);
  onTestFinished(() => {
    holder.stdin.end();
    rmSync(folder, { recursive: true });
  });
  await once(holder.stdout, "data");
  const filling = `/proc/${holder.pid}/root${folder}/filling`;
  return {
    dataDir: join(folder, "data"),
    through: ["nsenter", `--target=${holder.pid}`, "--user", "--mount", "--preserve-credentials", "--wd"],
    fill: () => spawnSync("sh", ["-c", `cat /dev/zero >> ${filling}`]),
    free: () => rmSync(filling),
  };
}

test.runIf(mayMount)("a full disk is reported and loses no text, and everything works once there is room", async () => {
  const { fill, free, ...disk } = await smallDisk();
  const { app, page } = await startAtLogin(disk);
  await signIn(page, "linxiaoyu");
  await open(page, "陈志远");

  // This is longer than the space that the browser may release in the meantime.
  const long = "满".repeat(3000);
  await page.keyboard.insertText(long);
  // Last before the disk is full, or the log of the database could have enough room for the message.
  const shrink = `new (require("node:sqlite").DatabaseSync)("${disk.dataDir}/organisation.db", { timeout: 10000 })
    .exec("PRAGMA wal_checkpoint(TRUNCATE)")`;
  expect(spawnSync("nsenter", [...disk.through.slice(1), process.execPath, "-e", shrink]).status).toBe(0);
  fill();
  await page.keyboard.press("Enter");
  await page.getByText("磁盘空间不足").first().waitFor();
  await eventually(async () => expect(await textIn(page)).toBe(long));
  free();
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual([long]));
  fill();
  expect(await app.quit()).toBe(0);

  fill();
  await expect(startClient({ ...disk, dataDir: `${disk.dataDir}-new` })).rejects.toThrow("磁盘空间不足，Kelvo无法启动");
  free();
  const after = (await startApp(disk)).mainPage();
  await open(after, "陈志远");
  expect((await lastTexts(after, 20)).filter((text) => text === long)).toHaveLength(1);
});

test.runIf(mayMount)("on a full disk no file is sent or saved in part, and both work once there is room", async () => {
  const { fill, free, ...disk } = await smallDisk();
  const { app, page } = await startAtLogin(disk);
  await signIn(page, "linxiaoyu");
  await open(page, "陈志远");
  const sent = page.getByRole("article").filter({ hasText: "大.bin" });
  const received = page.getByRole("article").filter({ hasText: "数据治理周报.pdf" }).last();
  const download = received.getByRole("button", { name: /^(重新)?下载$/ });
  const { fileDownloadPath } = (await ask(page, "profile/OperationGeneralSetting", { operation: "get" })).data!;
  const inDisk = (path: string) => `/proc/${app.pid}/root${path}`;
  const downloads = () => readdirSync(inDisk(fileDownloadPath));
  await eventually(() => expect(downloads()).toEqual(["数据治理周报.pdf"]));
  rmSync(inDisk(join(fileDownloadPath, "数据治理周报.pdf")));
  const folder = mkdtempSync(join(tmpdir(), "kelvo-large-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, "大.bin");
  writeFileSync(path, Buffer.alloc(12_000_000, "青"));

  fill();
  await received.locator("[data-card] > button").first().hover();
  await download.click();
  await received.getByText("下载失败").waitFor();
  expect(downloads()).toEqual([]);
  free();
  await download.click();
  await eventually(() => expect(downloads()).toEqual(["数据治理周报.pdf"]));

  const conversationId = TOGETHER as ConversationId;
  await ask(page, "message/sendMessage", { conversationId, file: { name: "大.bin", path, size: 12_000_000 } });
  fill();
  await sent.getByText("上传失败").waitFor();
  free();
  await sent.getByRole("button", { name: "重新发送" }).click();
  await sent.getByText("11.44 M").waitFor();
  await sent.getByRole("button", { name: "重新发送" }).waitFor({ state: "detached" });
});

test("a client that cannot start says why on the desktop", async () => {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-failure-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  program("zenity", `echo "$@" > ${folder}/shown`);
  const file = join(folder, "organisation.db");
  writeFileSync(file, "no store".repeat(100));
  const args = ["src/main/main.js", `--data-dir=${folder}`, `--organisation=${file}`];
  const client = spawn(process.execPath, args);

  expect(await once(client, "exit")).toEqual([1, null]);
  await eventually(() => expect(readFileSync(join(folder, "shown"), "utf8")).toContain(file));
});
