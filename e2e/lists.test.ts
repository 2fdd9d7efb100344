import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationRecord, TemplateConversation } from "../src/bridge/conversation.ts";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { tellRoom } from "../src/engine/conversation/seats.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import type { App } from "./app.ts";
import { organisationIn, WITH_RESERVE } from "./app.ts";
import { CHEN, createGroup, LIN, ZHOU } from "./chatting.ts";
import { inStore, stateOf as modulesOf, openHistory } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { openSettings, signIn, signOut } from "./signIn.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

const JI = "20000055" as UserId;
const LISTS = { conversations: "allActive", outerconvs: "outerActive", hiddenAppConvs: "hiddenApp" } as const;

const rowOf = (page: Page, id: string) => page.locator(`[role=option][id="${id}"]`);
const otherPages = (app: App) => app.pages().filter((page) => page.url().endsWith("#/new"));

type Lists = Record<keyof typeof LISTS, TemplateConversation[]>;
const stateOf = (page: Page) => modulesOf(page) as Promise<{ Message: Lists }>;

const recordIn = (page: Page, id: ConversationId) =>
  inStore(page, "getConversationById", id) as Promise<ConversationRecord | undefined>;

const factsOf = (list: Omit<TemplateConversation, "chanaged">[]) =>
  list.map((one) => [one.conversationId, one.isStickied, one.isBlocked, one.unreadCount, one.modifyTime].join());

/** Waits until the three lists of these pages have the same conversations in the same order as the engine. */
const followEngine = (asker: Page, pages: Page[]) =>
  eventually(async () => {
    const states = await Promise.all(pages.map(stateOf));
    for (const [name, filterType] of Object.entries(LISTS)) {
      // The empty list of ids marks requests of this test.
      const { conversations } = (await ask(asker, "conversation/getConversations", { filterType, conversationIds: [] }))
        .data;
      for (const { Message } of states) {
        const list = Message[name as keyof typeof LISTS];
        expect(factsOf(list).sort()).toEqual(factsOf(conversations).sort());
        expect(list).toEqual(
          list.toSorted((a, b) => Number(b.isStickied) - Number(a.isStickied) || b.modifyTime - a.modifyTime),
        );
      }
    }
  });

test("changes reach colleagues and a second window, which does not ask the engine for lists", async () => {
  const here = await signedIn(WITH_RESERVE);
  const there = await signedInBeside(here.app, "chenzhiyuan");
  await followEngine(here.page, [here.page]);
  const second = await openHistory(here.app);
  const agree = () =>
    Promise.all([followEngine(here.page, [here.page, second]), followEngine(there.page, [there.page])]);
  await agree();

  const conversationId = await createGroup(here.page, "值班");
  const outer = await createGroup(here.page, "联合设计", [CHEN, JI]);
  const row = rowOf(here.page, conversationId);
  await row.getByText("值班", { exact: true }).waitFor();
  await agree();
  for (const id of [conversationId, outer, "O:3002" as ConversationId]) {
    await ask(here.page, "conversation/topConversation", { conversationId: id, isTop: true });
    await ask(here.page, "conversation/markAsUnread", { conversationId: id });
    await agree();
    await ask(here.page, "conversation/blockConversation", { conversationId: id, isBlocked: true });
    await agree();
  }
  await row.getByRole("img", { name: "消息免打扰" }).waitFor();

  await ask(here.page, "conversation/updateConversationName", { conversationId, conversationName: "夜班" });
  await ask(here.page, "conversation/changeConversationMaster", { conversationId, newAdminId: CHEN });
  await ask(here.page, "conversation/exitGroupConversation", { conversationId });
  await row.getByText("夜班", { exact: true }).waitFor();
  await rowOf(there.page, conversationId).getByText("陈志远已成为新的群主").waitFor();
  for (const page of [here.page, second, there.page]) {
    await eventually(async () =>
      expect(await recordIn(page, conversationId)).toMatchObject({ name: "夜班", creatorId: CHEN, count: 2 }),
    );
  }

  for (const id of [conversationId, outer])
    await ask(here.page, "conversation/removeConversation", { conversationId: id });
  await row.waitFor({ state: "detached" });
  await agree();
  const { calls } = (await ask(here.page, "debug/listCalls", { command: "conversation/getConversations" })).data;
  // These are the first requests of the main window, one for each list.
  expect(calls.filter(({ args }) => !JSON.stringify(args).includes("conversationIds"))).toHaveLength(3);
});

test("a renamed person has the new name in all sentences and mentions", async () => {
  const lin = await signedIn();
  const chen = await colleagueOf(lin.app);
  const [invited, renamed, passedOn, mentioned] = [
    await createGroup(chen, "甲"),
    await createGroup(chen, "乙"),
    await createGroup(lin.page, "丙"),
    await createGroup(lin.page, "丁"),
  ];
  await ask(chen, "conversation/updateConversationName", { conversationId: renamed, conversationName: "戊" });
  await ask(lin.page, "conversation/changeConversationMaster", { conversationId: passedOn, newAdminId: CHEN });
  await ask(lin.page, "message/sendMessage", { conversationId: mentioned, texts: [{ type: "atUser", content: CHEN }] });
  const read = async (name: string) => {
    await rowOf(lin.page, invited).getByText(`${name}邀请周若彤和你加入了群聊`).waitFor();
    await rowOf(lin.page, renamed).getByText(`${name}修改群名为“戊”`).waitFor();
    await rowOf(lin.page, passedOn).getByText(`${name}已成为新的群主`).waitFor();
    await rowOf(lin.page, mentioned).getByText(`@${name}(Zhiyuan Chen)`).waitFor();
  };
  await read("陈志远");

  const file = openOrganisation(organisationIn(lin.app.dataDir));
  file.commit((change) => {
    change.run`UPDATE people SET name = '陈远' WHERE id = ${CHEN}`;
    change.announce("peopleChanged", { userIds: [CHEN] });
  });
  file.close();
  await read("陈远");
});

test("a thousand messages in ten seconds are all counted, also by a window that is just opening", async () => {
  const { app, page } = await signedIn(WITH_RESERVE);
  const groups: ConversationId[] = [];
  for (let count = 0; count < 5; count++) groups.push(await createGroup(page, `洪峰${count}`));
  const file = openOrganisation(organisationIn(app.dataDir));
  const say = (id: ConversationId, text: string) =>
    file.commit((change) => {
      const room = roomOf(id, LIN);
      post(change, { room, sender: CHEN, content: { contentType: 0, richMessage: [{ text }] }, session: undefined });
      tellRoom(change, room);
    });
  // Each of these conversations changes only once, so that a missed push is not made up for by a later one.
  const once = Array.from({ length: 200 }, (_, at) => `R:2000000000000000${1000 + at}` as ConversationId);
  file.commit((change) => {
    for (const room of once) {
      change.run`INSERT INTO rooms (id, name, owner) VALUES (${room}, ${room}, ${CHEN})`;
      change.run`INSERT INTO seats (person, room, removed_at) VALUES (${LIN}, ${room}, 0)`;
    }
  });

  let second: Promise<Page> | undefined;
  for (let count = 0; count < 1000; count++) {
    if (count === 50) second = openHistory(app);
    say(once[count] ?? groups[count % 5]!, `第${count}条`);
    if (count % 2) await sleep(10);
  }
  file.close();

  await followEngine(page, [page, await second!]);
  await rowOf(page, groups[4]!).getByText("陈志远：第999条").waitFor();
  const { Message } = await stateOf(page);
  const counts = Message.conversations.filter(({ conversationId }) => groups.includes(conversationId));
  expect(counts.map(({ unreadCount }) => unreadCount)).toEqual([160, 160, 160, 160, 160]);
});

test("ids of twenty digits that differ in the last one are two rows, each with its own chat", async () => {
  const { page } = await signedIn();
  const [one, other] = ["R:10000000000000000000", "R:10000000000000000001"] as [ConversationId, ConversationId];
  await ask(page, "message/sendMessage", { conversationId: other, texts: [{ type: "text", content: "只在这里" }] });
  await rowOf(page, other).getByText("只在这里").waitFor();
  await rowOf(page, one).click();
  await page.getByRole("option", { selected: true }).getByText("平台迁移专项组").waitFor();
  expect(await page.getByText("只在这里").count()).toBe(1);
});

test("after signing out, no window has data of the person, and the next one sees only their own", async () => {
  const { app, page } = await signedIn(WITH_RESERVE);
  const secret = await createGroup(page, "机密", [CHEN, ZHOU]);
  await rowOf(page, secret).click();
  await page.locator("[contenteditable=true]").fill("还没发出的话");
  const second = await openHistory(app);
  const settings = await openSettings(page);
  // The prepared window has already loaded its lists.
  const waiting = await eventually(async () => {
    const other = otherPages(app).find((other) => other !== second && other !== settings)!;
    await other.evaluate(async () =>
      ipcInvoke("send_msg_by_winId", await ipcInvoke("get_curWinId"), "setAppStatus", true),
    ); // using the store creates it
    expect(await recordIn(other, secret)).toBeDefined();
    return other;
  });

  await signOut(page, settings);
  await page.locator("#accountInput").waitFor();
  await eventually(async () => {
    expect([second.isClosed(), await recordIn(waiting, secret)]).toEqual([true, undefined]);
    for (const known of [page, ...otherPages(app)]) {
      expect(JSON.stringify(await stateOf(known))).not.toMatch(/林晓雨|20000001|R:\d/);
    }
  });

  await signIn(page, "xuwenbo");
  await page.getByRole("option").first().waitFor();
  await followEngine(page, [page, await openHistory(app)]);
  expect(await page.locator("body").textContent()).not.toMatch(/机密|还没发出的话|文件传输助手/);
  expect(await page.getByRole("option", { selected: true }).count()).toBe(0);
});
