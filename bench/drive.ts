/*
 * Measures two actions on the drive: opening a crowded folder and saving a large file from a chat.
 * The folder is written straight into the organisation's database while the app is running, and
 * the file is sent as a real message first, so neither preparation is part of a measured time.
 * Each loop has to return the window to its starting point, since the next round repeats the same
 * clicks.
 */
import { truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type App, organisationIn } from "../e2e/app.ts";
import { CHEN, LIN, messages, openChat, TOGETHER } from "../e2e/chatting.ts";
import { ask } from "../e2e/engine.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { median } from "../scripts/statistics.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { addItem } from "../src/engine/drive/items.ts";
import { ownSpaceOf } from "../src/engine/drive/rights.ts";
import { timeTo } from "./parts/painted.ts";

const ENTRIES = 5000;
/**
 * This is 500 times 1,048,576, or 524,288,000 bytes.
 */
const FILE_SIZE = 500 * 2 ** 20;
/**
 * With an odd number of rounds the median is a time that was really measured, here the fourth of
 * seven in order of size.
 */
const ROUNDS = 7;
const FOLDER = "档案";
const FILE = "镜像.bin";

/**
 * The time from the double click on a folder with 5,000 entries to its rows, and from "保存" to the message that a large
 * file was saved.
 */
export default async function drive(): Promise<Figure[]> {
  const { app, page } = await startAs("linxiaoyu");
  await page.locator("[role=option]").first().waitFor();
  fill(organisationIn(app.dataDir));
  await openChat(page, TOGETHER);

  await page.getByRole("toolbar").getByRole("button", { name: "更多" }).first().click();
  await choose(app, "Cabora文件");
  const files = page.getByRole("dialog", { name: "选择Cabora文件" });
  await files.getByRole("option").first().dblclick();
  const folder: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const row = files.getByRole("option").filter({ hasText: FOLDER });
    await row.waitFor();
    // The folder's own row matches the selector too, so the text is what tells the entries from
    // the list before.
    folder.push(await timeTo(page, "dialog [role=option]", () => row.dblclick(), ["卷宗 1"]));
    // Goes back to the top of the space, where the next round waits for the folder's row again.
    await files.getByRole("button", { name: "我的空间" }).click();
  }
  await files.getByRole("button", { name: "取消" }).click();

  const path = join(app.dataDir, FILE);
  writeFileSync(path, "");
  // Extends the empty file to its full size without writing the content. It reads as zeros, and
  // many file systems reserve hardly any space for it.
  truncateSync(path, FILE_SIZE);
  const file = { name: FILE, path, size: FILE_SIZE };
  const { messageId } = (await ask(page, "message/sendMessage", { conversationId: TOGETHER, file })).data;
  // A message that is missing from the answer counts as not sent yet, so the loop below keeps
  // asking.
  const isSent = async () => {
    const { data } = await ask(page, "message/getMessages", { messageIds: [messageId] });
    return data.messages[0]?.sendStatus === "sendOk";
  };
  while (!(await isSent())) await page.waitForTimeout(100);
  const save: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await messages(page).getByText(FILE).last().click({ button: "right" });
    await choose(app, "保存到Cabora");
    const places = page.getByRole("dialog", { name: "选择存放位置" });
    await places.getByRole("option").first().dblclick();
    const button = places.getByRole("button", { name: "保存" });
    await places.getByRole("option").first().waitFor();
    save.push(await timeTo(page, ".toasts", () => button.click(), ["保存成功"]));
    // The old message has to be gone, or it would end the next measurement at once.
    await page.getByText("保存成功").waitFor({ state: "detached" });
  }
  await app.quit();
  return [
    { figure: "folder", value: median(folder), unit: "ms" },
    { figure: "save", value: median(save), unit: "ms" },
  ];
}

async function choose({ pages }: App, label: string): Promise<void> {
  // The context menu is a page of its own, so its items cannot be found through the main page.
  // That page must already exist here, because only the click on the item waits.
  const menu = pages().find((page) => page.url().includes("/menu.html"))!;
  await menu.getByRole("menuitem").getByText(label, { exact: true }).click();
}

function fill(file: string): void {
  const organisation = openOrganisation(file);
  const space = ownSpaceOf(LIN);
  organisation.commit((change) => {
    // The space itself serves as the parent at the top level. The folder is added first because
    // its id is the parent of all the entries.
    const folder = addItem(change, LIN, { space, folder: space }, { kind: "folder", name: FOLDER }, 1);
    for (let number = 1; number <= ENTRIES; number++) {
      addItem(change, CHEN, { space, folder }, { kind: "file", name: `卷宗 ${number}.txt`, size: number }, number);
    }
  });
  organisation.close();
}
