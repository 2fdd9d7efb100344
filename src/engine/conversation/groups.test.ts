import { afterAll, expect, test, vi } from "vitest";
import { addCrowd } from "../../../scripts/makeOrganisation.ts";
import type { ConversationId, MessageId, UserId } from "../../bridge/ids.ts";
import { MessageFlag } from "../../common/codes/message.ts";
import { openOrganisation } from "../data/organisation.ts";
import { Hidden } from "../profile/hidden.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { roomOf } from "./rooms.ts";
import { seatPeople } from "./seats.ts";

const organisation = createOrganisation();
const [LIN, CHEN, ZHOU, HE, XU] = ["20000001", "20000002", "20000003", "20000004", "20000005"] as [
  UserId,
  UserId,
  UserId,
  UserId,
  UserId,
];

afterAll(() => organisation.close());
const lin = await organisation.signedIn("linxiaoyu");
const chen = await organisation.signedIn("chenzhiyuan");
const zhou = await organisation.signedIn("zhouruotong");
/** This person is in no conversation with the others. */
const xu = await organisation.signedIn("xuwenbo");

const everybody = () => ({ lin, chen, zhou, xu });
const createGroup = async (userIds = [CHEN, ZHOU], conversationName = "迁移演练") => {
  const { data } = await lin.ask("conversation/createConversation", { userIds, conversationName });
  return data.conversationId;
};
const read = async (client: Client, conversationId: ConversationId) => {
  const { data } = await client.ask("conversation/getConversations", {
    filterType: "ids",
    conversationIds: [conversationId],
  });
  return data.conversations[0]!;
};
/** The pushes that each client receives because of `act`. */
const newsOf = async (act: () => Promise<{ code: number }>) => {
  const hearAll = async () => {
    const heard = Object.entries(everybody()).map(async ([name, client]) => [name, await client.news()] as const);
    return Object.fromEntries((await Promise.all(heard)).filter(([, names]) => names.length > 0));
  };
  await hearAll();
  const { code } = await act();
  return { code, news: await hearAll() };
};

test("a new group is there at once for its members, each with an own record", async () => {
  const id = await createGroup([CHEN, LIN, ZHOU, CHEN], "");
  await chen.news();

  expect(await read(lin, id)).toMatchObject({
    name: "",
    isDefaultName: true,
    titleIdList: [LIN, CHEN, ZHOU],
    creatorId: LIN,
    count: 3,
    unreadCount: 0,
    status: 0,
  });
  expect(chen.heard("conversation/update").at(-1)?.conversations).toEqual([await read(chen, id)]);
  expect(await read(xu, id)).toBeUndefined();
});

const UPDATE = "conversation/update";
const SENT = ["message/sendEnd", UPDATE];
const RECEIVED = ["message/receiveEnd", UPDATE];

test.each<[string, (id: ConversationId) => Promise<{ code: number }>, Record<string, string[]>]>([
  [
    "a name",
    (conversationId) => lin.ask("conversation/updateConversationName", { conversationId, conversationName: "割接" }),
    { lin: SENT, chen: RECEIVED, zhou: RECEIVED },
  ],
  [
    "the longest notice",
    (conversationId) =>
      chen.ask("conversation/publishConversationNotice", {
        conversationId,
        notice: [{ type: "text", content: "割".repeat(4000) }],
      }),
    { lin: RECEIVED, chen: SENT, zhou: RECEIVED },
  ],
  [
    "an administrator",
    (conversationId) => lin.ask("conversation/addConversationAdmin", { conversationId, userIds: [CHEN] }),
    { lin: SENT, chen: RECEIVED, zhou: RECEIVED },
  ],
  [
    "a new member",
    (conversationId) => chen.ask("conversation/addConversationMembers", { conversationId, userIds: [XU, ZHOU] }),
    { lin: RECEIVED, chen: SENT, zhou: RECEIVED, xu: RECEIVED },
  ],
  [
    "a removed member",
    (conversationId) => lin.ask("conversation/removeConversationMembers", { conversationId, userIds: [ZHOU] }),
    { lin: SENT, chen: RECEIVED, zhou: RECEIVED },
  ],
  [
    "somebody who leaves",
    (conversationId) => zhou.ask("conversation/exitGroupConversation", { conversationId }),
    { lin: [UPDATE], chen: [UPDATE], zhou: [UPDATE] },
  ],
  [
    "the end of the group",
    (conversationId) => lin.ask("conversation/dismissGroupConversation", { conversationId }),
    { lin: SENT, chen: RECEIVED, zhou: RECEIVED },
  ],
  [
    "an invitation that waits for the owner",
    (conversationId) => chen.ask("conversation/requestAddMemebers", { conversationId, userIds: [XU], reason: "压测" }),
    { lin: RECEIVED },
  ],
  [
    "a pin",
    (conversationId) => chen.ask("conversation/topConversation", { conversationId, isTop: true }),
    { chen: [UPDATE] },
  ],
])("%s is reported once to the people concerned", async (_, act, news) => {
  const id = await createGroup();
  expect(await newsOf(() => act(id))).toEqual({ code: 0, news });
});

test.each<[string, (id: ConversationId) => Promise<{ code: number; message?: string }>]>([
  [
    "the name",
    (conversationId) => xu.ask("conversation/updateConversationName", { conversationId, conversationName: "x" }),
  ],
  ["the members", (conversationId) => xu.ask("conversation/addConversationMembers", { conversationId, userIds: [XU] })],
])("people outside the group cannot change %s", async (_, act) => {
  const id = await createGroup();
  const before = await read(lin, id);

  const { code, news } = await newsOf(() => act(id));

  expect(code).not.toBe(0);
  expect(news).toEqual({});
  expect(await read(lin, id)).toEqual(before);
});

test.each<[string, string, (client: Client, conversationId: ConversationId) => Promise<{ code: number }>]>([
  [
    "appoint administrators",
    "owner",
    (client, conversationId) => client.ask("conversation/addConversationAdmin", { conversationId, userIds: [HE] }),
  ],
  [
    "dismiss administrators",
    "owner",
    (client, conversationId) => client.ask("conversation/removeConversationAdmin", { conversationId, userIds: [ZHOU] }),
  ],
  [
    "hand the group over",
    "owner",
    (client, conversationId) => client.ask("conversation/changeConversationMaster", { conversationId, newAdminId: HE }),
  ],
  [
    "end it",
    "owner",
    (client, conversationId) => client.ask("conversation/dismissGroupConversation", { conversationId }),
  ],
  [
    "keep its management to those who manage it",
    "administrator",
    (client, conversationId) =>
      client.ask("conversation/changeConversationMasterControl", { conversationId, isMasterControl: true }),
  ],
  [
    "forbid leaving",
    "administrator",
    (client, conversationId) =>
      client.ask("conversation/changeConversationForbiddenQuitRoom", { conversationId, isForbid: true }),
  ],
  [
    "have invitations confirmed",
    "administrator",
    (client, conversationId) =>
      client.ask("conversation/openConversationAddMemberConfir", { conversationId, isOpenConfirm: true }),
  ],
  [
    "allow nicknames",
    "administrator",
    (client, conversationId) =>
      client.ask("conversation/openConversationNickName", { conversationId, isOpenNickName: true }),
  ],
  [
    "mute everybody",
    "administrator",
    (client, conversationId) => client.ask("conversation/changeConversationGag", { conversationId, isOpen: true }),
  ],
  [
    "mute somebody",
    "administrator",
    (client, conversationId) =>
      client.ask("conversation/modifyConversationMemberGapType", {
        conversationId,
        userIds: [HE],
        disableSendMsg: true,
      }),
  ],
  [
    "remove somebody",
    "administrator",
    (client, conversationId) => client.ask("conversation/removeConversationMembers", { conversationId, userIds: [HE] }),
  ],
  [
    "order the members",
    "administrator",
    (client, conversationId) => client.ask("conversation/resortConversationMember", { conversationId, userIds: [HE] }),
  ],
])("whoever wants to %s has to be at least the group's %s", async (_, needed, act) => {
  const conversationId = await createGroup([CHEN, ZHOU, HE]);
  await lin.ask("conversation/addConversationAdmin", { conversationId, userIds: [ZHOU] });
  const before = await read(lin, conversationId);

  const refused = needed === "owner" ? [chen, zhou] : [chen];
  for (const client of refused) {
    expect(await newsOf(() => act(client, conversationId))).toEqual({ code: 1, news: {} });
  }
  expect(await read(lin, conversationId)).toEqual(before);
  expect(await act(needed === "owner" ? lin : zhou, conversationId)).toMatchObject({ code: 0 });
});

test("nicknames can only be set in groups that allow them", async () => {
  const conversationId = await createGroup();
  const change = { conversationId, nickName: "小陈" };
  expect(await chen.ask("conversation/modifyConversationNickName", change)).toMatchObject({ code: 1 });
  await lin.ask("conversation/openConversationNickName", { conversationId, isOpenNickName: true });
  expect(await chen.ask("conversation/modifyConversationNickName", change)).toMatchObject({ code: 0 });
  expect((await read(lin, conversationId)).memberList[1]).toMatchObject({ userId: CHEN, nickName: "小陈" });
});

test("in a group with outsiders, administrators write the notice and decide who may rename it", async () => {
  const conversationId = await createGroup([CHEN, ZHOU, "20000055" as UserId]);
  await lin.ask("conversation/addConversationAdmin", { conversationId, userIds: [ZHOU] });
  const publish = (client: Client) =>
    client.ask("conversation/publishConversationNotice", {
      conversationId,
      notice: [{ type: "text", content: "割接" }],
    });
  const rename = (client: Client) =>
    client.ask("conversation/updateConversationName", { conversationId, conversationName: "割接" });
  const keepName = (client: Client) =>
    client.ask("conversation/forbidConversationModifyName", { conversationId, isForbid: true });

  expect([(await publish(chen)).code, (await publish(zhou)).code]).toEqual([1, 0]);
  expect([(await keepName(chen)).code, (await rename(chen)).code]).toEqual([1, 0]);
  expect([(await keepName(zhou)).code, (await rename(chen)).code, (await rename(zhou)).code]).toEqual([0, 1, 0]);
});

test("a muted member cannot write until an administrator ends that; the others can", async () => {
  const conversationId = await createGroup();
  const mute = { conversationId, userIds: [ZHOU], disableSendMsg: true };
  const writes = async (client: Client) =>
    (await client.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: "我说" }] })).code ===
    0;

  await lin.ask("conversation/modifyConversationMemberGapType", mute);
  await zhou.ask("conversation/modifyConversationMemberGapType", { ...mute, isRemove: true });
  expect([await writes(zhou), await writes(chen)]).toEqual([false, true]);
  await lin.ask("conversation/modifyConversationMemberGapType", { ...mute, isRemove: true });
  expect(await writes(zhou)).toBe(true);
});

test("a removed member can neither write into the group nor change it", async () => {
  const conversationId = await createGroup();
  await lin.ask("conversation/removeConversationMembers", { conversationId, userIds: [ZHOU] });
  const before = await read(lin, conversationId);

  const answers = [
    await zhou.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: "我还在" }] }),
    await zhou.ask("conversation/updateConversationName", { conversationId, conversationName: "x" }),
    await zhou.ask("conversation/addConversationMembers", { conversationId, userIds: [ZHOU] }),
  ];

  expect(answers.map(({ code }) => code)).not.toContain(0);
  expect(await read(lin, conversationId)).toEqual(before);
});

test("a removed member keeps the former messages and gets no new ones", async () => {
  const id = await createGroup();
  const say = (text: string) =>
    lin.ask("message/sendMessage", { conversationId: id, texts: [{ type: "text", content: text }] });
  await say("以前");
  await lin.ask("conversation/removeConversationMembers", { conversationId: id, userIds: [ZHOU] });
  let later = "" as MessageId;
  const { news } = await newsOf(async () => {
    const answer = await say("以后");
    later = answer.data.messageId;
    return answer;
  });
  expect(Object.keys(news)).toEqual(["lin", "chen"]);
  expect((await zhou.ask("message/getMessages", { messageIds: [later] })).data.messages).toEqual([]);

  // Later messages do not count for the page either.
  const page = { conversationId: id, firstMessageId: "0", isNew: false, count: 3 } as const;
  const { messages } = (await zhou.ask("message/getConversationMessages", page)).data;
  expect(messages.map(({ contentType }) => contentType)).toEqual([1004, 0, 1006]);
  expect(await read(zhou, id)).toMatchObject({
    status: 2,
    isNotInConversation: true,
    lastMessageId: messages[0]!.messageId,
  });
});

test("a new member cannot read earlier messages, not even by their id", async () => {
  const conversationId = await createGroup();
  const said = await lin.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: "以前" }] });
  await lin.ask("conversation/addConversationMembers", { conversationId, userIds: [XU] });
  const found = async (client: Client) =>
    (await client.ask("message/getMessages", { messageIds: [said.data.messageId] })).data.messages.length;
  expect([await found(chen), await found(xu)]).toEqual([1, 0]);
});

test("when the owner leaves, the earliest administrator becomes the owner", async () => {
  const id = await createGroup([CHEN, ZHOU, HE]);
  await lin.ask("conversation/addConversationAdmin", { conversationId: id, userIds: [ZHOU] });
  await lin.ask("conversation/exitGroupConversation", { conversationId: id });
  expect(await read(chen, id)).toMatchObject({ creatorId: ZHOU, count: 3 });
});

test("whoever has just left does not become the owner, and the owner reads why", async () => {
  const id = await createGroup([CHEN, ZHOU]);
  await chen.ask("conversation/exitGroupConversation", { conversationId: id });
  const answer = await lin.ask("conversation/changeConversationMaster", { conversationId: id, newAdminId: CHEN });
  expect(answer).toMatchObject({ code: 1, message: "对方已不在该群聊中" });
  expect(await read(lin, id)).toMatchObject({ creatorId: LIN, count: 2 });
});

test("a pending invitation is shown to administrators until they have seen it, and is decided once", async () => {
  const id = await createGroup();
  await lin.ask("conversation/openConversationAddMemberConfir", { conversationId: id, isOpenConfirm: true });
  expect((await chen.ask("conversation/addConversationMembers", { conversationId: id, userIds: [XU] })).code).not.toBe(
    0,
  );
  await chen.ask("conversation/requestAddMemebers", { conversationId: id, userIds: [XU], reason: "压测\n" });
  expect([(await read(lin, id)).inviteMsgCount, (await read(zhou, id)).inviteMsgCount]).toEqual([1, 0]);

  await lin.news();
  const record = lin.heard("message/receiveEnd").at(-1)!.messages[0]!;
  if (!("ticket" in record)) throw new Error("No invitation");
  expect(record).toMatchObject({ confirmAddMemberMessageInfo: { reason: "压测" } });
  await lin.ask("conversation/clearConversationUnreadCount", { conversationId: id, seenIds: [record.messageId] });
  expect((await read(lin, id)).inviteMsgCount).toBe(0);
  const { serverId, ticket } = record;
  const allow = (newMemberIds: UserId[], client = lin) =>
    client.ask("conversation/allowAddMembers", { conversationId: id, requestId: CHEN, newMemberIds, serverId, ticket });
  expect((await allow([XU], chen)).code).not.toBe(0);
  // Only invited people can be accepted.
  expect((await allow([XU, HE])).code).toBe(0);
  expect((await allow([HE])).code).not.toBe(0);
  expect(await read(lin, id)).toMatchObject({ count: 4, inviteMsgCount: 0 });
  await lin.news();
  // Whoever has invited them stands in the chat, not whoever has agreed.
  const said = lin.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  expect(said).toContainEqual(expect.objectContaining({ conversationId: id, sender: CHEN, invitees: XU }));
});

test("inviting somebody from another company creates an external group with all members, once for each of them", async () => {
  const conversationId = await createGroup([CHEN, ZHOU, HE]);
  const [outsider, other] = ["20000055", "20000056"] as [UserId, UserId];
  const file = openOrganisation(organisation.file);
  for (const one of [outsider, other]) {
    file.commit((change) => change.run`INSERT INTO outside_contacts VALUES (${one}, ${CHEN})`);
  }
  file.close();
  const invite = async (outsider: UserId) => {
    await chen.ask("conversation/requestAddMemebers", { conversationId, userIds: [outsider], reason: "" });
    await lin.news();
    const record = lin.heard("message/receiveEnd").at(-1)!.messages[0]!;
    if (!("ticket" in record)) throw new Error("No invitation");
    const { serverId, ticket } = record;
    const allowed = { conversationId, requestId: CHEN, newMemberIds: [outsider], serverId, ticket };
    const { data } = await lin.ask("conversation/allowAddMembers", allowed);
    return { record, joined: data.conversationId };
  };
  const { record, joined } = await invite(outsider);
  expect(joined).not.toBe(conversationId);
  expect((await invite(outsider)).joined).toBe(joined);

  await lin.news();
  expect(lin.heard("conversation/update").flatMap(({ conversations }) => conversations)).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ conversationId: joined, externalType: "outerConv", count: 5 }),
      await read(lin, conversationId),
    ]),
  );
  expect(await read(lin, conversationId)).toMatchObject({ count: 4, inviteMsgCount: 0 });
  // The messages in the old group do not change when the invitation is settled.
  const rewritten = lin.heard("conversation/sysMessageUpdate").find(({ messageId }) => messageId === record.messageId);
  expect(rewritten!.flag & MessageFlag.kHasRead).toBe(MessageFlag.kHasRead);

  // Two suppliers do not meet each other, and the titles of the two groups tell them apart.
  const another = (await invite(other)).joined;
  expect(another).not.toBe(joined);
  expect((await read(lin, joined)).titleIdList.slice(0, 2)).toEqual([LIN, outsider]);
  expect((await read(lin, another)).titleIdList.slice(0, 2)).toEqual([LIN, other]);
});

test("people who must be asked first cannot be added to a group, and former employees are left out", async () => {
  const [closed, gone, asking] = ["20000010", "20000011", "20000019"] as [UserId, UserId, UserId];
  const conversationId = await createGroup([CHEN, gone]);
  const file = openOrganisation(organisation.file);
  file.commit((change) => {
    change.run`UPDATE people SET chat_rule = 'closed' WHERE id = ${closed}`;
    change.run`UPDATE people SET status = 'left' WHERE id = ${gone}`;
  });
  file.close();

  const { name } = (await lin.ask("profile/getUser", { userId: closed })).data;
  for (const [barred, reason] of [
    [closed, `你没有权限邀请${name}进入群聊`],
    [asking, "你没有权限邀请俞清和进入群聊"],
  ] as const) {
    const userIds = [ZHOU, barred];
    expect(await lin.ask("conversation/createConversationBeforeVerifyUserId", { agentId: "", userIds })).toMatchObject({
      code: 4,
      data: { userList: [ZHOU], userIdList: [] },
    });
    const refused = { code: 1, message: reason };
    expect(await lin.ask("conversation/createConversation", { userIds, conversationName: "" })).toMatchObject(refused);
    expect(await lin.ask("conversation/addConversationMembers", { conversationId, userIds })).toMatchObject(refused);
  }
  const former = (await lin.ask("profile/getUser", { userId: gone })).data.name;
  const withFormer = { userIds: [ZHOU, gone], conversationName: "" };
  expect(await lin.ask("conversation/createConversation", withFormer)).toMatchObject({
    code: 1,
    message: `管理员已将${former}从单位中删除`,
  });
  await lin.ask("conversation/reportReginedMembers", { conversationId, userIds: [gone, CHEN] });
  expect((await read(chen, conversationId)).memberList.map(({ userId }) => userId)).toEqual([LIN, CHEN]);
});

test("the owner's restrictions apply to members, but not to administrators", async () => {
  const conversationId = await createGroup([CHEN, ZHOU, HE]);
  await lin.ask("conversation/addConversationAdmin", { conversationId, userIds: [ZHOU] });
  await lin.ask("conversation/changeConversationMasterControl", { conversationId, isMasterControl: true });
  const forbid = () => lin.ask("conversation/changeConversationForbiddenQuitRoom", { conversationId, isForbid: true });
  expect([(await forbid()).code, (await forbid()).code]).toEqual([0, 151]);

  const tryAll = async (client: Client) => {
    const answers = [
      await client.ask("conversation/updateConversationName", { conversationId, conversationName: "x" }),
      await client.ask("conversation/publishConversationNotice", { conversationId, notice: [] }),
      await client.ask("conversation/addConversationMembers", { conversationId, userIds: [XU] }),
      await client.ask("conversation/resortConversationMember", { conversationId, userIds: [HE, ZHOU] }),
      await client.ask("conversation/exitGroupConversation", { conversationId }),
    ];
    return answers.map(({ code }) => code === 0);
  };
  expect(await tryAll(chen)).toEqual([false, false, false, false, false]);
  const removeOwner = await zhou.ask("conversation/removeConversationMembers", { conversationId, userIds: [LIN] });
  expect(removeOwner.code).not.toBe(0);
  expect(await tryAll(zhou)).toEqual([true, true, true, true, true]);
  const { users } = (await chen.ask("profile/getGroupMembersDisplayInfo", { conversationId })).data;
  expect(users.toSorted((a, b) => b.od - a.od).map(({ userId }) => userId)).toEqual([HE, LIN, CHEN, XU]);
});

test("a group's id for a web application is valid only for that application and for members", async () => {
  const roomId = await createGroup();
  const { chatId } = (await lin.ask("conversation/exchangeRoomIdToChatId", { roomId, agentId: 7 })).data;
  const back = (client: Client, agentId: string) =>
    client.ask("conversation/exchangeChatIdToRoomId", { chatId, agentId });
  expect((await back(chen, "7")).data).toEqual({ conversationId: roomId });
  expect([(await back(chen, "8")).code, (await back(xu, "7")).code]).not.toContain(0);
});

test("in a large group, the member list is not sent with each message, but once at the end", async () => {
  const conversationId = await createGroup();
  const room = roomOf(conversationId, LIN);
  const file = openOrganisation(organisation.file);
  await addCrowd(file, 300);
  file.commit((change) => {
    const everybody = change.rows<{ id: UserId }>`SELECT id FROM people WHERE id <> ${XU}`.map(({ id }) => id);
    seatPeople(change, room, everybody);
  });
  file.close();
  const records = () =>
    chen.heard("conversation/update").flatMap(({ conversations }) => conversations.filter(({ count }) => count > 200));

  const start = Date.now();
  for (let count = 0; count < 40; count++) {
    await lin.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: "收到" }] });
  }
  await vi.waitFor(() => expect(records().at(-1)?.unreadCount).toBe(40), 4000);
  expect(records().length).toBeLessThanOrEqual(4 * Math.ceil((Date.now() - start) / 500));
}, 30_000);

test("a group has as many members as the organisation allows", async () => {
  const crowded = createOrganisation();
  const file = openOrganisation(crowded.file);
  await addCrowd(file, 2000);
  const owner = await crowded.signedIn("linxiaoyu");
  const colleagues = file.rows<{ id: UserId }>`SELECT id FROM people ORDER BY id DESC LIMIT 2000`.map(({ id }) => id);
  const [last] = colleagues.splice(-1);
  const create = (userIds: UserId[]) => owner.ask("conversation/createConversation", { userIds, conversationName: "" });
  const add = (conversationId: ConversationId) =>
    owner.ask("conversation/addConversationMembers", { conversationId, userIds: [last!] });

  expect(await create([...colleagues, last!])).toMatchObject({ code: 1, message: "超过人数限制，无法创建群聊" });
  const { conversationId } = (await create(colleagues)).data;
  expect(await add(conversationId)).toMatchObject({ code: 1, message: "人数达上限，无法邀请成员加入" });
  file.commit((change) => change.run`UPDATE switches SET value = 'true' WHERE key = 'qz256_5000_crowd_chat'`);
  expect(await add(conversationId)).toMatchObject({ code: 0 });
  file.close();
  await crowded.close();
}, 30_000);

test("a group's name cannot be empty or have several lines", async () => {
  const conversationId = await createGroup();
  const rename = (conversationName: string) =>
    lin.ask("conversation/updateConversationName", { conversationId, conversationName });
  expect(await rename("\u202e周\n会 ")).toMatchObject({ code: 0 });
  expect(await rename("\u200b \n")).toMatchObject({ message: "群名称不能为空" });
  expect(await read(chen, conversationId)).toMatchObject({ name: "周 会" });
});

test("a message about an event shows the person's current name, and in English the one that its readers can read", async () => {
  const id = await createGroup();
  await chen.ask("conversation/updateConversationName", { conversationId: id, conversationName: "割接 {name}" });
  const line = async () => {
    const page = { conversationId: id, firstMessageId: "0" as const, isNew: false, count: 1 };
    const [message] = (await lin.ask("message/getConversationMessages", page)).data.messages;
    return message && "controlContent" in message ? message.controlContent : "";
  };
  const file = openOrganisation(organisation.file);
  const change = (name: string, hides = 0) =>
    file.commit((change) => change.run`UPDATE people SET name = ${name}, hides = ${hides} WHERE id = ${CHEN}`);
  expect(await line()).toBe("陈志远修改群名为“割接 {name}”");
  change("陈远");
  expect(await line()).toBe("陈远修改群名为“割接 {name}”");

  await lin.ask("profile/setPreferedLanguage", { lang: "en_US" });
  expect(await line()).toBe("Zhiyuan Chen renamed the group to “割接 {name}”");
  change("陈志远", Hidden.englishName);
  expect(await line()).toBe("陈志远 renamed the group to “割接 {name}”");
  await lin.ask("profile/setPreferedLanguage", { lang: "zh_CN" });
  change("陈志远");
  file.close();
});

test.each<[string, (id: ConversationId) => Promise<{ code: number }>]>([
  ["was removed", (id) => lin.ask("conversation/removeConversationMembers", { conversationId: id, userIds: [ZHOU] })],
  ["had left", (id) => zhou.ask("conversation/exitGroupConversation", { conversationId: id })],
])("somebody who %s and is added again sees the earlier messages, but not those in between", async (_, leave) => {
  const id = await createGroup();
  const say = async (client: Client, content: string) =>
    (await client.ask("message/sendMessage", { conversationId: id, texts: [{ type: "text", content }] })).data
      .messageId;
  const seenBy = async (client: Client) => {
    const page = { conversationId: id, count: 50, firstMessageId: "0", isNew: false } as const;
    const { messages } = (await client.ask("message/getConversationMessages", page)).data;
    return messages.flatMap((message) => ("richMessage" in message ? [message.messageId] : [])).reverse();
  };
  const foundBy = async (client: Client) => {
    const search = { conversationId: id, converKeywords: ["说"], isNeedKeyword: true, startTime: 0, endTime: 0 };
    const { data } = await client.ask("conversation/search", { searchType: "messagesInConver", ...search });
    return data.messages?.map(({ messageId }) => messageId);
  };
  const seen = [await say(lin, "之前说的"), await say(zhou, "自己说的")];
  for (let time = 0; time < 3; time++) {
    await leave(id);
    const missed = [await say(lin, "没听到说"), await say(chen, "也没听到说")];
    await lin.ask("conversation/addConversationMembers", { conversationId: id, userIds: [ZHOU] });
    expect((await read(zhou, id)).unreadCount).toBe(0);
    seen.push(await say(lin, "之后说的"));

    expect(await seenBy(zhou)).toEqual(seen);
    expect(await foundBy(zhou)).toEqual(seen);
    expect((await zhou.ask("message/getMessages", { messageIds: missed })).data.messages).toEqual([]);
    expect((await read(zhou, id)).unreadCount).toBe(1);
    expect((await zhou.ask("message/confirmMessage", { messageIds: missed })).code).toBe(0);
    const [first] = missed as [MessageId];
    const { data } = await lin.ask("message/getConfirmMessageUnreadUsers", { messageId: first });
    expect(data.userIdList).toEqual([CHEN]);
    expect((await lin.ask("message/getConfirmMessageReaders", { messageId: first })).data.users).toEqual([]);
  }
  expect(await seenBy(chen)).toHaveLength(11);
});

test("account names are sent only to colleagues", async () => {
  const outsider = "20000055" as UserId;
  const { data } = await lin.ask("conversation/getConversationMembersAccount", { userIds: [LIN, outsider, CHEN] });
  expect(data.userStr).toBe("linxiaoyu;chenzhiyuan");
});

test("a robot cannot manage a group", async () => {
  const file = openOrganisation(organisation.file);
  const kind = (type: number) => file.commit((change) => change.run`UPDATE people SET type = ${type} WHERE id = ${HE}`);
  const { conversationId } = (
    await lin.ask("conversation/createConversation", { userIds: [LIN, HE, CHEN], conversationName: "机器人" })
  ).data;
  kind(7);
  await lin.ask("conversation/addConversationAdmin", { conversationId, userIds: [HE] });
  expect((await lin.ask("conversation/changeConversationMaster", { conversationId, newAdminId: HE })).code).not.toBe(0);
  await lin.ask("conversation/exitGroupConversation", { conversationId });
  expect(await read(chen, conversationId)).toMatchObject({ creatorId: CHEN, count: 2 });
  kind(0);
  file.close();
});

test("former members still see the group's name, notice and members of that time, and find it by name", async () => {
  const [HEAD, GUEST] = ["知情范围", "新来的"];
  const conversationId = await createGroup([CHEN, ZHOU, HE], HEAD);
  const publish = (content: string) =>
    lin.ask("conversation/publishConversationNotice", { conversationId, notice: [{ type: "text", content }] });
  await publish("周三评审");
  const known = async (client: Client) => {
    const { name, notice, memberList, creatorId } = await read(client, conversationId);
    return { name, notice: notice[0]?.content, people: memberList.map(({ userId }) => userId), creatorId };
  };
  const found = async (client: Client, keyword: string) => {
    const search = { searchType: "userAndConversation", keyword, userCount: 0, conversationCount: 9 } as const;
    const { conversations = [] } = (await client.ask("conversation/searchUserAndConver", search)).data;
    return conversations.map(({ name, count }) => [name, count]);
  };

  await lin.ask("conversation/removeConversationMembers", { conversationId, userIds: [ZHOU] });
  const then = { name: HEAD, notice: "周三评审", people: [LIN, CHEN, HE], creatorId: LIN };
  expect(await known(zhou)).toEqual(then);
  await chen.ask("conversation/exitGroupConversation", { conversationId });
  await lin.ask("conversation/addConversationMembers", { conversationId, userIds: [XU] });
  await publish("底价");
  await lin.ask("conversation/updateConversationName", { conversationId, conversationName: GUEST });
  await lin.ask("conversation/changeConversationMaster", { conversationId, newAdminId: XU });

  expect(await known(zhou)).toEqual(then);
  expect(await known(chen)).toEqual({ ...then, people: [LIN, HE] });
  expect(await known(xu)).toEqual({ name: GUEST, notice: "底价", people: [LIN, HE, XU], creatorId: XU });
  expect([await found(zhou, HEAD), await found(zhou, GUEST)]).toEqual([[[HEAD, 3]], []]);
  expect([await found(xu, HEAD), await found(xu, GUEST)]).toEqual([[], [[GUEST, 3]]]);

  await lin.ask("conversation/addConversationMembers", { conversationId, userIds: [ZHOU] });
  expect(await known(zhou)).toEqual({ name: GUEST, notice: "底价", people: [LIN, HE, XU, ZHOU], creatorId: XU });
});

test("a group without a name keeps its title and is found by it when it is dissolved or all others leave", async () => {
  const titleFor = async (client: Client, id: ConversationId) => (await read(client, id)).titleIdList;
  const dissolved = await createGroup([CHEN, ZHOU], "");
  await lin.ask("conversation/dismissGroupConversation", { conversationId: dissolved });
  const left = await createGroup([CHEN, ZHOU], "");
  for (const client of [chen, zhou]) {
    await client.ask("conversation/exitGroupConversation", { conversationId: left });
  }
  for (const id of [dissolved, left]) expect(await titleFor(lin, id)).toEqual([LIN, CHEN, ZHOU]);
  expect(await titleFor(chen, dissolved)).toEqual([LIN, CHEN, ZHOU]);
  expect([await titleFor(chen, left), await titleFor(zhou, left)]).toEqual([
    [LIN, CHEN, ZHOU],
    [LIN, ZHOU],
  ]);

  const found = async (client: Client, keyword: string) => {
    const search = { searchType: "userAndConversation", keyword, userCount: 0, conversationCount: 999 } as const;
    const { conversations = [] } = (await client.ask("conversation/searchUserAndConver", search)).data;
    return conversations.map(({ conversationId }) => conversationId).filter((id) => [dissolved, left].includes(id));
  };
  for (const keyword of ["陈志远", "周若彤"])
    expect((await found(lin, keyword)).sort()).toEqual([dissolved, left].sort());
  expect(await found(zhou, "陈志远")).toEqual([dissolved]);
});

test("when the owner leaves, a colleague becomes the owner before an administrator of another company", async () => {
  const OUTSIDER = "20000055" as UserId;
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`INSERT OR IGNORE INTO outside_contacts VALUES (${OUTSIDER}, ${CHEN})`);
  const { conversationId } = (
    await chen.ask("conversation/createConversation", { userIds: [OUTSIDER, ZHOU, LIN], conversationName: "继任" })
  ).data;
  await chen.ask("conversation/addConversationAdmin", { conversationId, userIds: [OUTSIDER] });
  const setStatus = (status: string) =>
    file.commit((change) => change.run`UPDATE people SET status = ${status} WHERE id = ${CHEN}`);
  setStatus("left");
  await lin.ask("conversation/checkConversationLeaveMember", { conversationId });
  setStatus("member");
  file.close();

  expect(await read(lin, conversationId)).toMatchObject({ creatorId: ZHOU, count: 3 });
  await lin.news();
  const said = lin.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  expect(said).toContainEqual(expect.objectContaining({ conversationId, controlContent: "周若彤已成为新的群主" }));
});
