import { afterAll, expect, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { post } from "../message/posting.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { type RoomId, roomOf } from "./rooms.ts";
import { tellRoom } from "./seats.ts";

const organisation = createOrganisation();
const [LIN, CHEN, JI] = ["20000001", "20000002", "20000055"] as [UserId, UserId, UserId];
const [OUTSIDE, APPS, MENU] = ["Y:11002", "HIDDEN_APP_CONVERGE", "O:3003"] as ConversationId[] as [
  ConversationId,
  ConversationId,
  ConversationId,
];

afterAll(() => organisation.close());
const lin = await organisation.signedIn("linxiaoyu");
const chen = await organisation.signedIn("chenzhiyuan");
const ji = await organisation.signedIn("jimingxuan");

const list = async (client: Client, filterType: "allActive" | "hiddenApp" | "outerActive") =>
  (await client.ask("conversation/getConversations", { filterType })).data.conversations;
const find = async (id: ConversationId) => (await list(lin, "allActive")).find((one) => one.conversationId === id);
const say = (client: Client, conversationId: ConversationId, text: string) =>
  client.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: text }] });

test("every conversation is in exactly one of the three lists", async () => {
  const lists = await Promise.all((["allActive", "hiddenApp", "outerActive"] as const).map((type) => list(lin, type)));
  const ids = lists.flat().map(({ conversationId }) => conversationId);
  expect(ids).toHaveLength(new Set(ids).size);
  expect(lists[2]!.every(({ externalType }) => externalType !== "none")).toBe(true);
  expect(ids).toEqual(expect.arrayContaining([OUTSIDE, APPS, MENU, "FILEASSIST"]));
});

test("a message from another company changes its conversation and the folder, unless it is muted", async () => {
  const { data } = await lin.ask("conversation/createConversation", {
    userIds: [CHEN, JI],
    conversationName: "联合设计",
  });
  const id = data.conversationId;
  expect(id).toMatch(/^E:/);
  const before = (await find(OUTSIDE))!.unreadCount;
  await lin.news();

  await ji.ask("message/sendMessage", {
    conversationId: id,
    texts: [
      { type: "atUser", content: LIN },
      { type: "text", content: "初稿好了" },
    ],
  });
  expect(await lin.news()).toEqual(["message/receiveEnd", "conversation/update", "conversation/update"]);
  const [own, folder] = lin
    .heard("conversation/update")
    .slice(-2)
    .flatMap(({ conversations }) => conversations);
  expect(own).toMatchObject({ conversationId: id, unreadCount: 1, hasAtMe: true });
  expect(folder).toMatchObject({
    conversationId: OUTSIDE,
    unreadCount: before + 1,
    hasAtMe: true,
    lastMessageId: own!.lastMessageId,
    memberList: [],
  });

  await lin.ask("conversation/blockConversation", { conversationId: id, isBlocked: true });
  expect((await find(OUTSIDE))!.unreadCount).toBe(before);
  // The marks of the folder have been seen, those inside still wait.
  await lin.ask("conversation/clearConfirmInviteMessageCount", { conversationId: OUTSIDE });
  expect((await find(OUTSIDE))!.hasAtMe).toBe(false);
  expect((await list(lin, "outerActive")).find((one) => one.conversationId === id)!.hasAtMe).toBe(true);
});

test("the folder of applications counts by itself", async () => {
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId: APPS });
  const file = openOrganisation(organisation.file);
  file.commit((change) => {
    const room: RoomId = roomOf(MENU, LIN);
    const content = { contentType: 0 as const, richMessage: [{ text: "今日推荐：番茄牛腩" }] };
    post(change, { room, sender: "3003" as UserId, content, session: undefined });
    tellRoom(change, room);
  });
  file.close();

  expect(await find(APPS)).toMatchObject({ unreadCount: 1 });
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId: APPS });
  expect(await find(APPS)).toMatchObject({ unreadCount: 0 });
  expect((await list(lin, "hiddenApp")).find((one) => one.conversationId === MENU)!.unreadCount).toBe(1);
  expect(await list(chen, "allActive")).toContainEqual(expect.objectContaining({ conversationId: APPS }));
});

test.each([
  ["conversation", `S:${LIN}_${CHEN}`, chen, `S:${LIN}_${CHEN}`],
  ["folder", OUTSIDE, ji, `S:${LIN}_${JI}`],
] as [string, ConversationId, Client, ConversationId][])(
  "a removed %s comes back with the next message",
  async (_, id, speaker, place) => {
    await lin.ask("conversation/removeConversation", { conversationId: id });
    await lin.news();
    expect(lin.heard("conversation/update").at(-1)!.conversations).toMatchObject([{ conversationId: id, status: 1 }]);
    expect(await find(id)).toBeUndefined();

    await say(speaker, place, "还在吗？");
    expect(await find(id)).toMatchObject({ status: 0 });
  },
);

test("ids that differ in their last digit are two conversations", async () => {
  const [one, other] = ["R:10000000000000000000", "R:10000000000000000001"] as ConversationId[];
  await lin.ask("conversation/topConversation", { conversationId: one!, isTop: false });
  await lin.ask("conversation/topConversation", { conversationId: other!, isTop: true });
  expect([(await find(one!))!.isStickied, (await find(other!))!.isStickied]).toEqual([false, true]);
});
