import { mkdirSync, renameSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { type App, breakEngine, organisationIn, startApp } from "./app.ts";
import { say, sayMany, TOGETHER } from "./chatting.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { signIn } from "./signIn.ts";
import { atSignIn, colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import {
  boxOf,
  bubbles,
  killAll,
  lastTexts,
  open,
  paste,
  rowOf,
  SCREENSHOT,
  textIn,
  unsent,
  unsentTexts,
} from "./writing.ts";

test("two people see each other typing, and get text, picture and text in that order", async () => {
  const lin = await signedIn();
  const chen = await signedInBeside(lin.app, "chenzhiyuan");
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

test.each([
  ["the host", (app: App) => app.kill()],
  ["every process", killAll],
  ["the engine's worker", async (app: App) => (await breakEngine(app)).quit()],
])("200 quick messages with %s killed in between, then 301 replies: each is there once, in order", async (_, kill) => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  const written = Array.from({ length: 200 }, (_, at) => `第${at}条`);
  for (const [at, text] of written.entries()) {
    // When the client is killed, some messages have been accepted without an answer, and the last ones have not
    // reached the engine.
    if (at === 180) await ask(page, "debug/disturb", { command: "message/sendMessage", delayMs: 600_000 });
    if (at === 190) await ask(page, "debug/disturb", { command: "message/sendMessage", silent: true });
    await page.keyboard.insertText(text);
    await page.keyboard.press("Enter");
  }
  await kill(app);
  await sayMany(await colleagueOf(app), "答", 301);

  const after = (await startApp({ dataDir: app.dataDir })).mainPage();
  await rowOf(after, "陈志远").getByText("[未发送]").waitFor();
  await open(after, "陈志远");
  const all = { conversationId: TOGETHER, count: 600, firstMessageId: "0", isNew: false } as const;
  const sent = async () => {
    const { data } = await ask(after, "message/getConversationMessages", all);
    return data.messages.reverse().flatMap((message) => JSON.stringify(message).match(/第\d+条/)?.[0] ?? []);
  };
  await eventually(async () => expect([...(await sent()), ...(await unsentTexts(after))]).toEqual(written));
  await after.getByRole("button", { name: "全部重新发送" }).click();
  await unsent(after).waitFor({ state: "detached" });
  expect([await sent(), await textIn(after)]).toEqual([written, ""]);
});

test("an unsent message can be deleted by its menu or put back into the text box", async () => {
  const { app, page } = await signedIn();
  await open(page, "陈志远");
  await ask(page, "debug/disturb", { command: "message/sendMessage", silent: true });
  for (const text of ["不用了", "明天见"]) {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Enter");
  }
  await unsent(page).getByText("2条消息未发送").waitFor();
  await unsent(page).getByText("不用了").click({ button: "right" });
  await choose(app, "删除");
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await eventually(async () => expect(await unsentTexts(page)).toEqual(["明天见"]));
  await ask(page, "debug/disturb", { command: "message/sendMessage" });
  await unsent(page).getByText("明天见").click({ button: "right" });
  await choose(app, "重新编辑");
  await eventually(async () => expect(await textIn(page)).toBe("明天见"));
  expect(await unsentTexts(page)).toEqual([]);
});

test("a refused message stays in the text box, with the reason", async () => {
  const { app, page } = await signedIn();
  const box = await open(page, "平台迁移专项组");
  const tip = page.getByRole("alert");

  // The message is visible for a second only, which a busy machine may miss, so the page records it.
  const refused = (text: string) =>
    eventually(async () => {
      await page.keyboard.press("Enter");
      expect(await tip.allInnerTexts()).toContain(text);
    });
  await refused("不能发送空白消息");
  await paste(page, { text: "长".repeat(4001) });
  await refused("发送消息内容超长，请分条发送");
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

  // An open client hears of it when the organisation changes the limit.
  const organisation = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(organisation.close);
  organisation.commit((change) => change.run`UPDATE policies SET value = 1000 WHERE key = 'maxTransferFileSize'`);
  await page.keyboard.press("Enter");
  await page.getByText("最大可发送文件大小1000B").waitFor();
});

test("in a muted group the text returns to the text box, and the chat shows the reason", async () => {
  const xu = await atSignIn();
  await signIn(xu.page, "xuwenbo");
  const lin = await colleagueOf(xu.app, "linxiaoyu");
  await open(xu.page, "平台迁移专项组");
  const id = (await rowOf(xu.page, "平台迁移专项组").getAttribute("id")) as ConversationId;
  const muted = await ask(lin, "conversation/changeConversationGag", { conversationId: id, isOpen: true });
  expect(muted.code).toBe(0);
  await xu.page.keyboard.type("我想说");
  await xu.page.keyboard.press("Enter");
  await xu.page.getByText("群主或群管理员已开启“全员禁言”").last().waitFor();
  await eventually(async () => expect(await textIn(xu.page)).toBe("我想说"));
  await xu.page.keyboard.type("完");
  expect(await textIn(xu.page)).toBe("我想说完");
});

test("messages that fail for a lost connection or a missing file stay listed until they are sent again", async () => {
  const { app, page } = await signedIn();
  const again = page.getByRole("button", { name: "重新发送" });
  const notice = page.getByRole("main").getByText("网络不可用，请稍后再试");
  const organisation = organisationIn(app.dataDir);
  renameSync(organisation, `${organisation}.away`);
  await notice.waitFor();
  await open(page, "陈志远");
  await page.keyboard.insertText("断网时写的");
  await page.keyboard.press("Enter");
  await again.waitFor();
  renameSync(`${organisation}.away`, organisation);
  await notice.waitFor({ state: "detached" });
  await again.click();
  await unsent(page).waitFor({ state: "detached" });
  await eventually(async () => expect((await lastTexts(page, 5)).join().match(/断网时写的/g)).toHaveLength(1));

  const path = join(app.dataDir, "迟到.txt");
  await ask(page, "message/sendMessage", { conversationId: TOGETHER, file: { name: "迟到.txt", size: 2, path } });
  await again.waitFor();
  await say(page, "后来的");
  await ask(page, "debug/disturb", { command: "message/resendMessage", code: 1, times: 1 });
  await again.click();
  await page.getByText("发送失败").waitFor();
  expect((await lastTexts(page, 2)).join()).toMatch(/迟到.txt.*,后来的$/s);

  writeFileSync(path, "到");
  await again.click();
  await again.waitFor({ state: "detached" });
  await eventually(async () => expect((await lastTexts(page, 2)).join()).toMatch(/^后来的,.*迟到.txt/s));
});
