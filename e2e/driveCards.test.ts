/** Files and documents of the drive in chats, and how people ask for those that they may not open. */
import { expect, test } from "vitest";
import { driveCardText } from "../src/common/driveCard.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { addItem } from "../src/engine/drive/items.ts";
import { ownSpaceOf } from "../src/engine/drive/rights.ts";
import { addFile } from "../src/engine/message/files.ts";
import type { Client } from "../src/engine/testing/client.ts";
import { organisationIn } from "./app.ts";
import { CHEN, field, messages, openChat, TOGETHER } from "./chatting.ts";
import { pageOf, theWindow } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { listeningBrowser } from "./programs.ts";
import { conversationsShow, startAs } from "./signIn.ts";
import { colleagueOf } from "./situations.ts";

const DRIVE = "Y:10081";

async function withDrive() {
  const { app, page } = await startAs("linxiaoyu", { args: ["--drive"] });
  await conversationsShow(page);
  const stored = openOrganisation(organisationIn(app.dataDir));
  const idOf = (name: string) => stored.row<{ id: string }>`SELECT id FROM drive_items WHERE name = ${name}`!.id;
  return { app, page, stored, idOf };
}

/** The requests for access that have come to somebody without windows. */
const requestsTo = (client: Client) =>
  client
    .heard("message/receiveEnd")
    .flatMap((push) => push.messages)
    .flatMap((message) => ("taskId" in message ? message : []));

test("a refused file is asked for in a window, which takes the last one; the answer opens it", async () => {
  const opened = listeningBrowser();
  const { app, page, stored } = await withDrive();
  const owner = await colleagueOf(app);
  const own = ownSpaceOf(CHEN);
  const [name, bytes] = ["报价.txt", Buffer.from("只给看得到的人")];
  const fileId = stored.commit((change) => {
    const file = { kind: "file", name, size: bytes.length, file: addFile(change, name, bytes) } as const;
    return addItem(change, CHEN, { space: own, folder: own }, file, 1);
  });
  const { dfsStoreId, ...file } = (await ask(owner, "cabora/fetchForwardInfo", { fileId })).data;
  const sent = await ask(owner, "message/sendMessage", {
    conversationId: TOGETHER,
    cabora: { ...file, fileId: dfsStoreId },
  });
  expect(sent).toMatchObject({ code: 0 });

  await openChat(page, TOGETHER);
  const card = messages(page).getByRole("button", { name: "报价.txt" });
  await card.getByText("Cabora").waitFor();
  await card.dblclick();
  await theWindow("申请权限");
  const window = await pageOf(app, "申请权限");
  await window.getByText(name).waitFor();
  await window.getByRole("button", { name: "申请权限" }).click();
  await window.getByText("申请已发送").waitFor();

  await eventually(() => expect(requestsTo(owner)).toHaveLength(1));
  const { messageId: msgId, taskId, clientId: appInfo } = requestsTo(owner)[0]!;
  expect((await ask(owner, "cabora/notaroShare", { msgId, taskId, appInfo, buttonKey: "approve" })).code).toBe(0);
  await openChat(page, DRIVE);
  const reply = messages(page).getByRole("button", { name });
  await reply.waitFor();
  await reply.click();
  await eventually(() => expect(opened()).toContain(name));
});

test("a request is answered in its panel with the chosen level; the one beside it stays open", async () => {
  const { app, page, idOf } = await withDrive();
  const asking = await colleagueOf(app, "jiyunshu");
  for (const name of ["回退步骤.txt", "第二轮演练.txt"]) {
    const application = { storeId: idOf(name), reason: `<img src=x onerror=alert(1)> ${name}` };
    expect((await ask(asking, "cabora/sendFileApplyPermission", application)).code).toBe(0);
  }
  await openChat(page, DRIVE);
  const cardOf = (name: string) => messages(page).filter({ hasText: name });
  await cardOf("第二轮演练").getByRole("button", { name: "同意" }).waitFor();
  await cardOf("回退步骤").getByText("申请访问").click();
  const panel = page.getByRole("dialog", { name: "申请权限" });
  await panel.getByRole("button", { name: "可下载" }).click();
  await choose(app, "可编辑");
  await panel.getByRole("button", { name: "同意" }).click();
  await panel.getByText("已开通可编辑权限").waitFor();
  await page.keyboard.press("Escape");
  await cardOf("回退步骤").getByText("已开通可编辑权限").waitFor();

  await cardOf("第二轮演练").getByRole("button", { name: "拒绝" }).press("Enter");
  await cardOf("第二轮演练").getByText("已拒绝").waitFor();
  await openChat(page, TOGETHER);
  await openChat(page, DRIVE);
  await cardOf("回退步骤").getByText("已开通可编辑权限").waitFor();
  expect(await cardOf("第二轮演练").getByRole("button", { name: "同意" }).count()).toBe(0);
});

test("what was copied in the drive becomes part of a message when it is pasted, as far as it may be used", async () => {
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
