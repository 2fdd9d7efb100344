/** Messages that have arrived while a person was away: they are unread, and can be found. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId, MessageId } from "../src/bridge/ids.ts";
import { startBus } from "./bus.ts";
import { createGroup, LIN, listOf, messages, openChat, recordOf, tell } from "./chatting.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { startNoticeService } from "./noticeService.ts";
import { signedIn, signedInBeside } from "./situations.ts";
import { site } from "./webSite.ts";

const guide = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const invoke = (page: Page, order: "focus" | "minimize") =>
  page.evaluate((order) => ipcInvoke("invoke_main_window", order), order);

function isInSight(page: Page, id: MessageId): Promise<boolean> {
  return listOf(page).evaluate((view, id) => {
    const [row, area] = [document.getElementById(`Message:${id}`), view].map((it) => it?.getBoundingClientRect());
    return row !== undefined && area !== undefined && row.top >= area.top - 1 && row.bottom <= area.bottom + 1;
  }, id);
}
const comesIntoSight = (page: Page, id: MessageId) =>
  eventually(async () => expect(await isInSight(page, id)).toBe(true));

/** Writes messages, among them events, a recalled one and a mention. Returns the texts that remain. */
async function talk(by: Asker, conversationId: ConversationId, count: number) {
  const say = async (content: string, mentions = false) => {
    const texts = [
      { type: "text" as const, content },
      ...(mentions ? [{ type: "atUser" as const, content: LIN }] : []),
    ];
    return (await ask(by, "message/sendMessage", { conversationId, texts })).data.messageId;
  };
  await ask(by, "conversation/updateConversationName", { conversationId, conversationName: "新项目" });
  await ask(by, "message/revokeMessage", { messageId: await say("算了") });
  const ids: MessageId[] = [];
  for (let number = 1; number <= count; number++) ids.push(await say(`第 ${number} 句`, number === count / 2));
  await ask(by, "conversation/updateConversationName", { conversationId, conversationName: "项目" });
  return { first: ids[0]!, mention: ids[count / 2 - 1]!, last: ids.at(-1)! };
}

test("messages that come during an absence stay unread; buttons lead to the first and to a mention", async () => {
  const bus = await startBus();
  onTestFinished(bus.stop);
  const notices = await startNoticeService(bus);
  const { app, page } = await signedIn({ env: bus.env });
  onTestFinished(() => void app.quit());
  const { page: writer } = await signedInBeside(app, "chenzhiyuan");
  const company = await site({ "/": "<title>Company</title>" });
  const group = await createGroup(writer, "项目");
  await openChat(writer, group);
  const comeBack = () => invoke(page, "focus");
  await comeBack();
  await openChat(page, group);
  await messages(page).first().waitFor();

  const tab = (name: string) => page.getByRole("navigation").getByLabel(name).first().click();
  const lock = (isLocked: boolean) =>
    bus.signal("/ScreenSaver", "org.freedesktop.ScreenSaver.ActiveChanged", "b", isLocked);
  const ways: Record<string, { leave(): unknown; comeBack(): unknown; count?: number; isInUse?: boolean }> = {
    "another program": { leave: () => invoke(writer, "focus"), comeBack },
    "a minimised window": { leave: () => invoke(page, "minimize"), comeBack, count: 60 },
    "a locked screen": { leave: () => lock(true), comeBack: () => lock(false) },
    "another tab": { leave: () => tab("通讯录"), comeBack: () => tab("消息"), isInUse: true },
    "a web page": {
      leave: () => tell(page, "openWebPrompt", { url: `${company.origin}/` }),
      comeBack: () => page.getByRole("button", { name: "关闭网页" }).click(),
      isInUse: true,
    },
    "a dialog": {
      leave: () => page.getByRole("button", { name: "发起群聊" }).click(),
      comeBack: () => page.keyboard.press("Escape"),
      isInUse: true,
    },
  };
  const badge = async () => Number(await page.getByRole("navigation").locator("b").first().innerText());
  const others = await badge();
  for (const [way, { leave, comeBack, count = 30, isInUse = false }] of Object.entries(ways)) {
    await leave();
    await sleep(500);
    const { first, mention, last } = await talk(writer, group, count);
    const readersOf = async (messageId: MessageId) =>
      (await ask(writer, "message/getConfirmMessageReaders", { messageId })).data.users.map(({ userId }) => userId);
    if (isInUse) await eventually(async () => expect([way, await badge()]).toEqual([way, others + count]));
    else await eventually(() => expect([way, notices.standing().length]).toEqual([way, 1]));
    await sleep(500);
    expect([way, (await recordOf(page, group)).unreadCount, await readersOf(last)]).toEqual([way, count, []]);
    await messages(writer).last().waitFor();

    await comeBack();
    await eventually(async () => expect([way, await readersOf(last)]).toEqual([way, [LIN]]));
    await eventually(() => expect([way, notices.standing()]).toEqual([way, []]));
    expect([way, await readersOf(first), await readersOf(mention)]).toEqual([way, [], []]);
    await guide(page, /条新信息/).click();
    await comesIntoSight(page, first);
    expect([way, await page.locator(`[id="Message:${first}"]`).getByText("以下为新消息").count()]).toEqual([way, 1]);
    await guide(page, "有人@我").click();
    await comesIntoSight(page, mention);
    await eventually(async () => expect(await readersOf(mention)).toEqual([LIN]));
    await guide(page, "有人@我").waitFor({ state: "detached" });
    await guide(page, "回到最新位置").click();
    await comesIntoSight(page, last);
  }

  // A few further messages must not hide the way to the many unread ones.
  const firstIds: MessageId[] = [];
  for (const count of [30, 2]) {
    lock(true);
    await sleep(500);
    const { first, last } = await talk(writer, group, count);
    firstIds.push(first);
    lock(false);
    await comesIntoSight(page, last);
    await eventually(async () => expect((await recordOf(page, group)).unreadCount).toBe(0));
  }
  await guide(page, /条新信息/).click();
  await comesIntoSight(page, firstIds[0]!);
});
