/** Files and documents of the drive in chats, and requests for access to them. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { driveCardText } from "../src/common/driveCard.ts";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { addItem } from "../src/engine/drive/items.ts";
import { ownSpaceOf } from "../src/engine/drive/rights.ts";
import { remove } from "../src/engine/drive/sharing.ts";
import { addFile } from "../src/engine/message/files.ts";
import type { Client } from "../src/engine/testing/client.ts";
import { type App, organisationIn, startApp } from "./app.ts";
import { CHEN, field, messages, openChat, TOGETHER } from "./chatting.ts";
import { pageOf } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { listeningBrowser } from "./programs.ts";
import { conversationsShow, startAs } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const DRIVE = "Y:10081";

async function withDrive() {
  const { app, page } = await startAs("linxiaoyu");
  await conversationsShow(page);
  const stored = openOrganisation(organisationIn(app.dataDir));
  const idOf = (name: string) => stored.row<{ id: string }>`SELECT id FROM drive_items WHERE name = ${name}`!.id;
  return { app, page, stored, idOf };
}

async function again({ dataDir, quit }: App): Promise<Page> {
  await quit();
  const page = (await startApp({ dataDir })).mainPage();
  await openChat(page, DRIVE);
  return page;
}

/** Adds a file to Chen's own space and sends it as earlier versions did, from which the message brought no right. */
async function sendOwn(by: Client, stored: Organisation, name: string): Promise<string> {
  const own = ownSpaceOf(CHEN);
  const bytes = Buffer.from("只给看得到的人");
  const id = stored.commit((change) => {
    const file = { kind: "file", name, size: bytes.length, file: addFile(change, name, bytes) } as const;
    return addItem(change, CHEN, { space: own, folder: own }, file, 1);
  });
  const { dfsStoreId, ...file } = (await ask(by, "cabora/fetchForwardInfo", { fileId: id })).data;
  const cabora = { ...file, fileId: dfsStoreId };
  expect(await ask(by, "message/sendMessage", { conversationId: TOGETHER, cabora })).toMatchObject({ code: 0 });
  stored.commit((change) => change.run`DELETE FROM message_rights WHERE place = ${id}`);
  return id;
}

/** The requests for access that this person has received. */
const requestsTo = (client: Client) =>
  client
    .heard("message/receiveEnd")
    .flatMap((push) => push.messages)
    .flatMap((message) => ("taskId" in message ? message : []));

async function approve(owner: Client): Promise<void> {
  await eventually(() => expect(requestsTo(owner)).toHaveLength(1));
  const { messageId: msgId, taskId, clientId: appInfo } = requestsTo(owner)[0]!;
  expect((await ask(owner, "cabora/notaroShare", { msgId, taskId, appInfo, buttonKey: "approve" })).code).toBe(0);
}

test("access to a file can be requested in a window, and once granted the file opens until it is deleted", async () => {
  const opened = listeningBrowser();
  const { app, page, stored } = await withDrive();
  const owner = await colleagueOf(app);
  await sendOwn(owner, stored, "成本.txt");
  const name = "报价<img src=x onerror=alert(1)>.txt";
  const id = await sendOwn(owner, stored, name);

  await openChat(page, TOGETHER);
  const cardOf = (text: string) => messages(page).getByRole("button", { name: text });
  await cardOf("成本").press("Enter");
  const window = await pageOf(app, "申请权限");
  await window.getByText("成本.txt").waitFor();
  await cardOf("报价").press("Enter");
  await window.getByText(name).waitFor();
  // Nobody had asked for it before.
  expect(await cardOf("报价").textContent()).toContain("21.0 B");

  // A request that has failed is not shown as sent, and its button keeps the focus.
  await ask(page, "debug/disturb", { command: "cabora/sendFileApplyPermission", code: 1, times: 1 });
  const button = window.locator("button:focus", { hasText: "申请权限" });
  await button.press("Enter");
  await window.getByRole("alert").getByText("操作失败").waitFor();
  await button.press("Enter");
  await window.getByText("申请已发送").waitFor();
  await approve(owner);
  expect(requestsTo(owner)[0]!.description).toContain(name);

  await openChat(page, DRIVE);
  const reply = messages(page).getByRole("button", { name });
  await reply.press("Enter");
  await eventually(() => expect(opened()).toContain("报价"));

  const later = await again(app);
  remove(stored, CHEN, id);
  await messages(later).getByRole("button", { name }).click();
  await later.getByRole("dialog").getByText("Cabora文件已被所有者删除").waitFor();
});

test("requests for access are answered on their cards or in the panel, each by itself and only once", async () => {
  const { app, page, idOf } = await withDrive();
  const asking = await colleagueOf(app, "jiyunshu");
  const names = ["回退步骤.txt", "第二轮演练.txt", "迁移方案（定稿）.txt"];
  for (const name of names) {
    const application = { storeId: idOf(name), reason: `<img src=x onerror=alert(1)> ${name}` };
    expect((await ask(asking, "cabora/sendFileApplyPermission", application)).code).toBe(0);
  }
  await openChat(page, DRIVE);
  const cardIn = (page: Page, name: string) => messages(page).filter({ hasText: name });
  await cardIn(page, "迁移方案").getByRole("button", { name: "同意" }).waitFor();
  await cardIn(page, "回退步骤").getByText("申请访问").click();
  const panel = page.getByRole("dialog", { name: "权限申请" });
  await panel.getByRole("button", { name: "可下载" }).click();
  await choose(app, "可编辑");
  await panel.getByRole("button", { name: "同意" }).click();
  await panel.getByText("已开通可编辑权限").waitFor();
  await page.keyboard.press("Escape");
  await panel.waitFor({ state: "detached" });

  const second = cardIn(page, "第二轮演练");
  await second.getByRole("button", { name: "可下载" }).press("Enter");
  await choose(app, "可编辑");
  await second.getByRole("button", { name: "可编辑" }).waitFor();
  await second.getByRole("button", { name: "同意" }).press("Enter");
  await second.getByText("已开通可编辑权限").waitFor();

  const later = await again(app);
  for (const name of ["回退步骤", "第二轮演练"]) await cardIn(later, name).getByText("已开通可编辑权限").waitFor();
  await cardIn(later, "迁移方案").getByRole("button", { name: "拒绝" }).press("Enter");
  await cardIn(later, "迁移方案").getByText("已拒绝").waitFor();
  const levels = await Promise.all(
    names.map(async (name) => (await ask(asking, "cabora/checkCaboraFilePermission", { storeId: idOf(name) })).data),
  );
  expect(levels.map(({ isPermissionOk }) => isPermissionOk)).toEqual([true, true, false]);
});

test("documents in a chat can be opened, access be requested, and the drive's notice shows the answer", async () => {
  const { app, page } = await signedIn();
  const owner = await colleagueOf(app);
  const [plan] = (await ask(owner, "cabora/searchNotaro", { category: 0, key: "迁移计划" })).docItems!;
  const { docTitle: title, url, docId: documentId, docType: documentType, shareCode } = plan!;
  const notaro = JSON.stringify({ documentId, documentType, shareCode, mainid: "", mainidDesc: "" });
  const document = { title, url, description: "", imageUrl: "", notaro };
  await ask(owner, "message/sendMessage", { conversationId: TOGETHER, notaro: document });
  await sendOwn(owner, openOrganisation(organisationIn(app.dataDir)), "报价.txt");
  await openChat(page, TOGETHER);
  await messages(page).getByRole("button", { name: title }).dblclick();
  await pageOf(app, title);
  await messages(page).getByRole("button", { name: "报价.txt" }).dblclick();
  const window = await pageOf(app, "申请权限");
  await window.getByRole("button", { name: "申请权限" }).click();
  await window.getByText("申请已发送").waitFor();
  await approve(owner);
  await page.locator(`[role=option][id="${DRIVE}"]`).waitFor();
});

test("what is copied in the drive can be pasted into a message if the person may use it", async () => {
  const { page, idOf } = await withDrive();
  await openChat(page, TOGETHER);
  const card = driveCardText({ documents: [], files: [idOf("回退步骤.txt"), idOf("年度预算.txt")] });
  await field(page).evaluate((box, text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("mvdriveCardUrl", text);
    box.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, card);
  await field(page).getByText("回退步骤.txt").waitFor();
  expect(await field(page).getByText("年度预算.txt").count()).toBe(0);
  await page.keyboard.press("Enter");
  await messages(page).getByRole("button", { name: "回退步骤.txt" }).waitFor();
});
