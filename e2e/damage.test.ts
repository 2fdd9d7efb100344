/** What the client says when it is started with a damaged file. */
import { chmodSync, closeSync, mkdirSync, openSync, statSync, truncateSync, writeFileSync, writeSync } from "node:fs";
import { dirname, join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { expect, onTestFinished, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { clickLast, organisationIn, startApp, startClient, successorOf } from "./app.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { button } from "./signIn.ts";
import { dataOf, signedIn } from "./situations.ts";
import { open, textIn } from "./writing.ts";

const PAGE = 4096;
const GARBAGE = Buffer.alloc(PAGE, "no store");

const damages = {
  "is emptied": (file: string) => writeFileSync(file, ""),
  "is garbage": (file: string) => writeFileSync(file, GARBAGE),
  "breaks off": (file: string) => truncateSync(file, statSync(file).size / 4),
  "has a bad page": (file: string) => {
    const store = new DatabaseSync(file);
    const { number } = store.prepare("SELECT rootpage AS number FROM sqlite_schema WHERE name = 'local_files'").get()!;
    store.close();
    const open = openSync(file, "r+");
    writeSync(open, GARBAGE, 0, PAGE, (Number(number) - 1) * PAGE);
    closeSync(open);
  },
  "holds a bracket": (file: string) => writeFileSync(file, "{"),
  "may not be read": (file: string) => chmodSync(file, 0),
  "lies in a folder that takes no changes": (file: string) => chmodSync(dirname(file), 0o500),
  "is held by another program": (file: string) => {
    const other = new DatabaseSync(file);
    other.exec("PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE");
    onTestFinished(() => other.close());
  },
};
type Damage = keyof typeof damages;

function damage(dataDir: string, name: string, how: Damage): void {
  const file = join(dataDir, name);
  mkdirSync(dirname(file), { recursive: true });
  damages[how](file);
}

const MENDED = "本地数据曾损坏，现已修复";
const SIGN_IN = "#accountInput";
const CONVERSATIONS = "[role=option]";

test.each<[file: string, how: Damage, says: string, leadsTo: string]>([
  ["engine.db", "is emptied", MENDED, SIGN_IN],
  ["engine.db", "is garbage", MENDED, SIGN_IN],
  ["engine.db", "breaks off", MENDED, SIGN_IN],
  ["engine.db", "has a bad page", MENDED, CONVERSATIONS],
  ["instance.db", "is garbage", "", CONVERSATIONS],
  ["starts/1.json", "is emptied", "", CONVERSATIONS],
  ["starts/1.json", "holds a bracket", "", CONVERSATIONS],
  ["browser/Default/Preferences", "holds a bracket", "", CONVERSATIONS],
])("%s %s: the client starts, with a notice if something was lost", async (file, how, says, leadsTo) => {
  const dataDir = dataOf("signedIn");
  damage(dataDir, file, how);
  const page = (await startApp({ dataDir })).mainPage();

  if (says) {
    await page.getByText(says).waitFor();
    await button(page, "确定").click();
  }
  await page.locator(leadsTo).first().waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
});

/** Runs the client without the rights of root, who may read and write every file. */
const AS_ANYBODY = process.getuid?.() === 0 ? ["setpriv", "--bounding-set=-all", "--inh-caps=-all"] : [];

test.each<[file: string, how: Damage, advice: string]>([
  ["organisation.db", "is emptied", "用备份替换该文件"],
  ["organisation.db", "is garbage", "用备份替换该文件"],
  ["organisation.db", "may not be read", "检查该文件及其所在文件夹的权限"],
  ["engine.db", "may not be read", "检查该文件及其所在文件夹的权限"],
  ["engine.db", "is held by another program", "关闭该程序后重试"],
  ["instance.db", "lies in a folder that takes no changes", "检查该文件及其所在文件夹的权限"],
])("%s %s: the client cannot start, and names the file and what to do", async (file, how, advice) => {
  const dataDir = dataOf("signedIn");
  damage(dataDir, file, how);
  await expect(startClient({ dataDir, through: AS_ANYBODY })).rejects.toThrow(
    new RegExp(`${dataDir}.*${advice}|${advice}.*${dataDir}`),
  );
  chmodSync(dataDir, 0o700); // so that the test can remove the folder
});

test("a database that is damaged while the client runs is repaired by a restart, and no text is lost", async () => {
  const { app, page } = await signedIn();
  await open(page, "周若彤");
  await page.keyboard.insertText("写了一半");
  const organisation = openOrganisation(organisationIn(app.dataDir));
  const { fileId } = organisation.row<{ fileId: string }>`SELECT id AS fileId FROM files`!;
  // The client may write this page into the log at any moment, and then does not notice the damage below it.
  await eventually(async () => {
    const other = new DatabaseSync(join(app.dataDir, "engine.db"));
    other.exec("PRAGMA wal_checkpoint(TRUNCATE)");
    other.close();
    damage(app.dataDir, "engine.db", "has a bad page");
    await ask(page, "message/getCachedFile", { fileCacheType: "file", fileId });
    await page.getByText("重启程序即可自动修复").waitFor({ timeout: 5000 });
  });
  await clickLast(button(page, "确定"));

  const after = await successorOf(app);
  await after.page.getByText(MENDED).waitFor();
  await button(after.page, "确定").click();
  await open(after.page, "周若彤");
  await eventually(async () => expect(await textIn(after.page)).toBe("写了一半"));
  await after.quit();
});
