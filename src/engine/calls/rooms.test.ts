/*
 * Plays whole calls through between signed-in clients of one shared organisation and checks them
 * from the outside: by the answers to commands, the pushes each person hears and the orders each
 * call window gets. A command of one person reaches the others a little later, so what they hear
 * is awaited, and a check that somebody heard nothing often waits for outstanding news first.
 * Before each test the four regular people mark how much they have heard so far, and afterwards
 * they leave their rooms. The data of the organisation outlives a test, so a test that changes a
 * right or a setting has to put it back.
 */
import { DatabaseSync } from "node:sqlite";
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { Invitation } from "../../bridge/commands/calls.ts";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { MediaHolder, MediaOrder, RemoteOperation } from "../../bridge/media.ts";
import type { ArgsOf } from "../../bridge/native.ts";
import type { MemberChange, Pushes } from "../../bridge/pushes.ts";
import { DeviceError } from "../../common/codes/call.ts";
import { type Change, openOrganisation } from "../data/organisation.ts";
import { openCallWindow } from "../testing/callWindow.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

/**
 * A signed-in client together with marks in its growing lists of pushes and orders. The lists
 * themselves are never emptied; the marks hide what came before the present test.
 */
interface Person {
  userId: UserId;
  client: Client;
  ask: Client["ask"];
  /** The pushes since the test has begun. */
  heard<Name extends keyof Pushes>(name: Name): Pushes[Name][];
  /**
   * What the engine has told this person's call window to do since the last `begin`, oldest first.
   */
  orders(): (MediaOrder & { holder: MediaHolder })[];
  /**
   * The latest news about the members, already parsed, or undefined if none has come since
   * `begin`.
   */
  change(): MemberChange | undefined;
  /**
   * Moves the marks to the present end of the lists. Whatever arrives after this counts for the
   * running test, even if an earlier one caused it.
   */
  begin(): void;
}

/**
 * Rooms, chat lines, unread counts and the moved clock all stay in here from test to test, so a
 * test compares with an earlier count or looks only at new pushes.
 */
const organisation = createOrganisation();
/**
 * These are filled in `beforeAll`, but the tables of `test.each` are built earlier, while the
 * tests are being collected. A table may therefore mention a person only inside a function.
 */
let lin: Person;
let chen: Person;
let zhou: Person;
let he: Person;
let group: ConversationId;
/** The answers of the call's window to commands about devices. */
let deviceCode = 0;
/**
 * Kept apart from `deviceCode`, so that a screen can fail while microphone and camera still answer
 * 0.
 */
let screenCode = 0;

beforeAll(async () => {
  lin = await personOf("linxiaoyu", "20000001");
  chen = await personOf("chenzhiyuan", "20000002");
  zhou = await personOf("zhouruotong", "20000003");
  he = await personOf("hejingyi", "20000004");
  const userIds = [lin, chen, zhou].map(({ userId }) => userId);
  // The group has lin, chen and zhou as members. He stays outside, which lets him play the
  // stranger in later tests.
  group = (await lin.ask("conversation/createConversation", { userIds, conversationName: "" })).data.conversationId;
});

// Both codes go back to 0 here, because a test that makes a device fail does not clean up after
// itself.
beforeEach(() => {
  deviceCode = screenCode = 0;
  for (const person of [lin, chen, zhou, he]) person.begin();
});

// `getCurrentRoom` without an id does not give a room that is merely ringing, so the ids from the
// invitations are closed as well. Otherwise somebody could still be rung, and thus busy, when the
// next test calls them.
afterEach(async () => {
  for (const { ask, heard } of [lin, chen, zhou, he]) {
    const { roomId } = await ask("voip/getCurrentRoom");
    const rung = heard("voip/invite").map(({ data }) => JSON.parse(data!).roomId);
    for (const id of [roomId, ...rung]) if (id) await ask("voip/closeVoipRoom", { roomId: id, reason: 1 });
  }
  // What the end of a call brings would be heard by the next test.
  await Promise.all([lin, chen, zhou, he].map(({ client }) => client.news()));
});

afterAll(() => organisation.close());

/**
 * Signs the account in and opens a call window that answers at once in place of real devices. The
 * id must belong to the account: it is taken as given and not compared with the client.
 */
async function personOf(account: string, userId: string): Promise<Person> {
  const client = await organisation.signedIn(account);
  // The codes are read anew for each command, so a test can change them in the middle of a call.
  // Commands other than `device` and `screen` succeed with 0.
  const given = openCallWindow(client, ({ do: name }) =>
    name === "device" ? deviceCode : name === "screen" ? screenCode : 0,
  );
  // For each push name, how many had been heard at the last `begin`. With 5 heard before and 7
  // now, `heard` returns the last 2; a name without an entry counts from the start.
  const begun = new Map<string, number>();
  let ordered = 0;
  const heard: Person["heard"] = (name) => client.heard(name).slice(begun.get(name) ?? 0);
  return {
    userId: userId as UserId,
    client,
    ask: client.ask,
    heard,
    // `given` goes on growing after the window has opened, so the slice is taken at each call and
    // a result kept from earlier does not change.
    orders: () => given.slice(ordered),
    // The push carries its data as a JSON text. Without a push there is nothing to parse, and
    // undefined lets a waiting check simply try again.
    change() {
      const data = heard("voip/memberChange").at(-1)?.data;
      return typeof data === "string" ? JSON.parse(data) : undefined;
    },
    begin() {
      for (const name of LISTENED) begun.set(name, client.heard(name).length);
      ordered = given.length;
    },
  };
}

/**
 * `begin` sets marks only for these names. A push that is missing here would also show what
 * earlier tests have caused, so a test that listens through `heard` to another push needs it
 * added. `satisfies` checks the names against the known pushes.
 */
const LISTENED = [
  "voip/invite",
  "voip/memberChange",
  "voip/roomClearWithId",
  "voip/roomInviteTimeOut",
  "voip/transferToAudio",
  "voip/shareDesktopStart",
  "voip/shareDesktopEnd",
  "voip/docShareDrawLine",
  "voip/docShareJumpToPage",
  "voip/assistFetchDataFailed",
  "voip/assistOperationsRefused",
  "meeting/bannerDidUpdated",
  "message/receiveEnd",
] as const satisfies (keyof Pushes)[];

type VoipType = ArgsOf<"voip/createVoipRoom">["voipType"];

/**
 * Starts a call with the caller first in the list and returns the id of its room. It does not wait
 * until anybody rings. Without a conversation it uses the chat with the first of the others, so
 * there must be at least one.
 */
async function call(from: Person, others: Person[], voipType: VoipType, conversationId = chatOf(from, others[0]!)) {
  const userIds = [from, ...others].map(({ userId }) => userId);
  const created = await from.ask("voip/createVoipRoom", { conversationId, userIds, voipType, roomId: 0 });
  expect(created.code).toBe(0);
  return created.roomId!;
}

/**
 * The ids are sorted so that both sides get the same chat: 20000002 with 20000001 gives
 * `S:20000001_20000002`, whoever asks.
 */
const chatOf = (one: Person, other: Person) => `S:${[one.userId, other.userId].sort().join("_")}` as ConversationId;

/**
 * Somebody who was rung enters with the defaults. Somebody who joins a running group call without
 * having been called passes `reenter: true`.
 */
const enter = (person: Person, roomId: string, { isOpenVideo = true, reenter = false } = {}) =>
  person.ask("voip/enterVoipRoom", { roomId, reenter, deviceType: 64, isOpenVideo });

/**
 * Serves for hanging up, for cancelling a call that still rings and for cleaning up. The answer is
 * not checked here, and tests also use it on rooms that the person has already left.
 */
const leave = (person: Person, roomId: string) => person.ask("voip/closeVoipRoom", { roomId, reason: 1 });

/**
 * While no invitation has come, `at(-1)!` is undefined and reading `data` from it throws.
 * `waitFor` takes that as a reason to try again, so the missing push needs no check of its own.
 */
function invitation({ heard }: Person): Promise<Invitation> {
  return vi.waitFor(() => JSON.parse(heard("voip/invite").at(-1)!.data!));
}

/** The present state of all members, as this person was told. */
const statuses = (person: Person) =>
  person.change()?.memberList.map(({ status, exitReason }) => (exitReason ? `${status}:${exitReason}` : status));

/**
 * Waits until the whole list matches, in the order of the members with the caller first. `2,
 * "3:100"` means that the first is in the room and the second has left it with reason 100. The
 * long limit leaves time for reasons that the engine tells only after a delay.
 */
const heardOf = (person: Person, ...expected: (string | number)[]) =>
  vi.waitFor(() => expect(statuses(person)).toEqual(expected), { timeout: 15_000 });

// ---------- Ringing ----------

test("a called person is rung, answers, and both are in the room until they leave", async () => {
  const roomId = await call(lin, [chen], 1);

  expect(await invitation(chen)).toEqual({ invitorId: lin.userId, roomId, conversationId: chatOf(lin, chen) });
  // Somebody who is rung may look at the room if they name it, but it is not their current room
  // before they have answered. That is why the next question, without an id, gets code 1.
  expect(await chen.ask("voip/getCurrentRoom", { roomId })).toMatchObject({ code: 0, roomType: 1, name: "林晓雨" });
  expect(await chen.ask("voip/getCurrentRoom")).toMatchObject({ code: 1 });

  // The id goes in as a number here, though it was handed out as a string: both forms have to find
  // the room.
  expect(await chen.ask("voip/enterVoipRoom", enteringBy(Number(roomId)))).toMatchObject({ code: 0, roomType: 1 });

  await heardOf(lin, 2, 2);
  expect(await chen.ask("voip/getCurrentRoom")).toMatchObject({ code: 0, roomId, otherDevice: 64 });
  await leave(chen, roomId);
  // The one who stays is still in the room after the other has gone, and the room is closed to
  // questions only when they leave too.
  await heardOf(lin, 2, "3:100");
  await leave(lin, roomId);
  expect(await lin.ask("voip/getCurrentRoom", { roomId })).toMatchObject({ code: 1 });
});

test.each([
  [1, 1, true],
  [0, 0, true],
  [1, 0, false],
] as const)(
  "two people who call each other, with the kinds %i and %i, come into one room: %s",
  async (one, other, isOne) => {
    const first = await call(lin, [chen], one);
    // At this moment chen is being rung by lin. With the same kind, chen's own call is taken as an
    // answer and gives the id of lin's room; with another kind it opens a second room.
    const second = await call(chen, [lin], other);
    expect(second === first).toBe(isOne);
    // In a room of his own, chen now waits for lin, who already sits in the first room. So lin
    // counts as busy, and chen is told 5001.
    if (!isOne) return heardOf(chen, 2, "3:5001");
    // Chen has entered by calling and not by answering, so his client must also be told to stop
    // ringing for that room.
    await vi.waitFor(() => expect(chen.heard("voip/roomInviteTimeOut")).toEqual([{ roomId: first }]));
    for (const person of [lin, chen]) await heardOf(person, 2, 2);
  },
);

const enteringBy = (roomId: number) => ({ roomId, reenter: false, deviceType: 64, isOpenVideo: true }) as const;

test("a moment after the call, the caller is told who is busy or not signed in", async () => {
  // This makes two people busy in different ways: zhou is in a room, while he is only being rung.
  await call(zhou, [he], 0);
  // Only the id of this copy is different. Its methods still belong to he, so it is good for being
  // called and for nothing else.
  const away = { ...he, userId: "20000005" as UserId };

  await call(lin, [chen, zhou, he, away], 1, group);

  // In order: lin is in the room, chen still rings, zhou and he are busy, and the last one is not
  // signed in. The reasons are stored when the call begins, but the members leave about a second
  // later.
  await heardOf(lin, 2, 1, "3:5001", "3:5001", "3:5003");
  expect(zhou.heard("voip/invite")).toEqual([]);
});

test("ringing ends after a minute", async () => {
  const roomId = await call(lin, [chen], 1);
  await invitation(chen);

  // One second more than the 60 for which a call rings. The clock belongs to the organisation, so
  // somebody outside the call can move it.
  await zhou.ask("debug/moveClock", { seconds: 61 });

  await heardOf(lin, 2, "3:2");
  await vi.waitFor(() => expect(chen.heard("voip/roomInviteTimeOut")).toEqual([{ roomId }]));
});

// Each row has the way a call ends, the kind of its chat line, the text for the caller, the text
// for the person called, and whether the line is unread for the latter.
test.each<[string, (roomId: string) => Promise<unknown>, number, string, string, isNews: boolean]>([
  ["cancelled", (roomId) => leave(lin, roomId), 1, "已取消", "对方已取消", true],
  [
    "refused",
    (roomId) => chen.ask("voip/rejectEnterVoipRoom", { roomId, reason: 1 }),
    2,
    "对方已拒绝",
    "已拒绝",
    false,
  ],
  [
    "missed",
    async (roomId) => {
      await he.ask("debug/moveClock", { seconds: 61 });
      // Without this wait lin could hang up before the ringing has run out, and the line would say
      // that the call was cancelled.
      await vi.waitFor(() => expect(chen.heard("voip/roomInviteTimeOut")).toContainEqual({ roomId }));
    },
    3,
    "对方未接听",
    "未接听",
    true,
  ],
  [
    "finished",
    async (roomId: string) => {
      await enter(chen, roomId);
      // 3723 seconds are 1 × 3600 + 2 × 60 + 3, which the line has to show as 01:02:03.
      await he.ask("debug/moveClock", { seconds: 3723 });
      await leave(chen, roomId);
    },
    5,
    "通话时长 01:02:03",
    "通话时长 01:02:03",
    false,
  ],
])(
  "a call that was %s is shown once in the chat, with a text for each side",
  async (_, end, recordType, own, others, isNews) => {
    // The rows share one chat, so earlier lines may still be unread there. Only the difference
    // counts.
    const unread = await unreadOf(chen, chatOf(lin, chen));
    const roomId = await call(lin, [chen], 0);
    await invitation(chen);
    await end(roomId);
    // The call may already be over here. Hanging up again, from either side, must not write
    // another line.
    await leave(lin, roomId);
    await leave(lin, roomId);
    await leave(chen, roomId);

    const said = (person: Person) => person.heard("message/receiveEnd").flatMap(({ messages }) => messages);
    // `toMatchObject` also compares the length of an array, so a second line for the same call
    // would fail here.
    await vi.waitFor(() =>
      expect(said(lin)).toMatchObject([{ contentType: 40, inviteType: 2, recordType, word: own }]),
    );
    await vi.waitFor(() => expect(said(chen)).toMatchObject([{ recordType, word: others, hasRead: isNews ? 0 : 1 }]));
    expect(await unreadOf(chen, chatOf(lin, chen))).toBe(unread + Number(isNews));
  },
);

/**
 * A chat that is not in the answer counts as having nothing unread, so this also works before its
 * first message.
 */
async function unreadOf({ ask }: Person, id: ConversationId): Promise<number> {
  const { data } = await ask("conversation/getConversations", { filterType: "ids", conversationIds: [id] });
  return data.conversations[0]?.unreadCount ?? 0;
}

test("a call from a group to one member is shown in their own chat, and not in the group", async () => {
  const roomId = await call(lin, [chen], 0, group);
  // The group was given, but since only one person is called the room belongs to the chat of the
  // two.
  expect(await invitation(chen)).toMatchObject({ conversationId: chatOf(lin, chen) });
  await leave(lin, roomId);
  const heardBy = (person: Person) => person.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  await vi.waitFor(() => expect(heardBy(chen)).toMatchObject([{ conversationId: chatOf(lin, chen), recordType: 1 }]));
  // Zhou is in the group and would hear a line written there. Waiting for the news first gives
  // such a line time to arrive.
  await zhou.client.news();
  expect(heardBy(zhou)).toEqual([]);
});

test("a call of several without a group is shown to those who missed it, each in their own chat", async () => {
  const roomId = await call(lin, [chen, zhou, he], 0, "" as ConversationId);
  await invitation(he);
  // He answers and leaves before lin hangs up, so he has missed nothing. For chen and zhou it
  // still rings at the end, which makes the call a cancelled one for them.
  await enter(he, roomId);
  await leave(he, roomId);
  await leave(lin, roomId);
  const missed = { recordType: 1, inviteType: 2, word: "对方已取消" };
  const heardBy = (person: Person) => person.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  for (const one of [chen, zhou]) {
    await vi.waitFor(() => expect(heardBy(one)).toMatchObject([{ ...missed, conversationId: chatOf(lin, one) }]));
  }
  await he.client.news();
  expect(heardBy(he)).toEqual([]);
});

// ---------- Groups ----------

test("in a group call somebody can leave and return, and members who were not called can join", async () => {
  const roomId = await call(lin, [chen, he], 0, group);
  await enter(chen, roomId, { isOpenVideo: false });
  await enter(he, roomId, { isOpenVideo: false });
  await heardOf(lin, 2, 2, 2);
  await leave(chen, roomId);
  await heardOf(lin, 2, "3:100", 2);

  // `ring` passes over those who are in the room or already being rung, but somebody who has left
  // is rung again and keeps their place in the list. Hence the second invitation for chen.
  await lin.ask("voip/voipAddMember", { roomId, userIds: [chen.userId] });
  await vi.waitFor(() => expect(chen.heard("voip/invite")).toHaveLength(2));
  await enter(chen, roomId, { isOpenVideo: false });
  await heardOf(lin, 2, 2, 2);

  // Zhou was not called, but as a member of the group hears that a call is going on there.
  await vi.waitFor(() => expect(zhou.heard("meeting/bannerDidUpdated").length).toBeGreaterThan(0));
  const { data: banner } = await zhou.ask("voip/checkVoipMeetingBar", { conversationId: group });
  expect(banner).toMatchObject({ roomId, isShow: true, isVideo: false, voipMeetingBarTips: "3人正在语音通话" });
  expect(await enter(zhou, roomId, { reenter: true, isOpenVideo: false })).toMatchObject({ code: 0, roomType: 4 });
  await heardOf(lin, 2, 2, 2, 2);

  for (const person of [lin, chen, he, zhou]) await leave(person, roomId);
  const lines = () => zhou.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  // The group gets one line for the beginning and one for the end. All the coming and going in
  // between, and zhou's late entry, must add none.
  await vi.waitFor(() =>
    expect(lines()).toMatchObject([
      { word: "林晓雨发起了语音通话" },
      { contentType: 1018, controlContent: "语音通话已结束" },
    ]),
  );
  expect(await zhou.ask("voip/checkVoipMeetingBar", { conversationId: group })).toMatchObject({ code: 1 });
});

test("a third person turns a call into a group call, which has room for 16", async () => {
  const roomId = await call(lin, [chen], 1);
  await enter(chen, roomId);
  await lin.ask("voip/voipAddMember", { roomId, userIds: [zhou.userId] });
  expect(await lin.ask("voip/getCurrentRoom")).toMatchObject({ roomType: 3 });

  // These are the ids 20000005 to 20000018. With the three who are there they would make 17, one
  // too many, and then nobody is added at all: the list still has three members afterwards.
  const fourteen = Array.from({ length: 14 }, (_, place) => String(20_000_005 + place) as UserId);
  expect(await lin.ask("voip/voipAddMember", { roomId, userIds: fourteen })).toMatchObject({ code: 1 });
  expect((await lin.ask("voip/getCurrentRoom")).memberList).toHaveLength(3);
});

// ---------- Codes and rights ----------

const QIAO = "20000056" as UserId;

// Each `make` prepares the data for one refusal. In the rows for 62 and 63 there is no contact
// either, so these codes also show that the right to talk to outsiders is looked at before the
// contacts.
test.each<[code: number, why: string, make: (change: Change) => void]>([
  [61, "is no contact of mine", () => {}],
  [6, "has no contact in me", ({ run }) => run`INSERT INTO outside_contacts VALUES (${lin.userId}, ${QIAO})`],
  [62, "is out of reach for me", ({ run }) => run`UPDATE people SET may_go_outside = 0 WHERE id = ${lin.userId}`],
  [63, "may not talk to us", ({ run }) => run`UPDATE people SET may_go_outside = 0 WHERE id = ${QIAO}`],
])("a call is refused with code %i: the person outside %s", async (code, _, make) => {
  const file = openOrganisation(organisation.file);
  file.commit(make);
  const conversationId = "" as ConversationId;
  const asked = { conversationId, userIds: [lin.userId, QIAO], voipType: 0, roomId: 0 } as const;

  // The list is copied because `as const` has made it readonly, which the command's type does not
  // take.
  expect(await lin.ask("voip/createVoipRoom", { ...asked, userIds: [...asked.userIds] })).toMatchObject({ code });

  // The next row starts from the same data, so the rights and contacts must be as before.
  // Otherwise lin's lost right from the row for 62 would also decide the answer in the row for 63.
  file.commit(({ run }) => {
    run`UPDATE people SET may_go_outside = 1`;
    run`DELETE FROM outside_contacts WHERE person = ${QIAO}`;
  });
  file.close();
});

test("somebody who is not in the call can neither read nor change it", async () => {
  const roomId = await call(lin, [chen], 1);
  await enter(chen, roomId);
  // With a presentation running, the attempts to draw, capture or stop have something they could
  // disturb.
  await lin.ask("voip/startShareDesktop", { appName: "" });
  const before = await lin.ask("voip/getCurrentRoom");
  await lin.client.news(); // by now the messages of the call itself have arrived
  const heardBefore = lin.heard("voip/memberChange").length;
  expect(await he.ask("voip/createVoipRoom", { ...foreign, userIds: [he.userId, chen.userId] })).toMatchObject({
    code: 0,
  });
  // Many of the commands below name no room and work on the current one. He must have left his
  // own, or they would be answered from there.
  await he.ask("voip/closeVoipRoom", { roomId: (await he.ask("voip/getCurrentRoom")).roomId!, reason: 1 });

  const input = { connectionId: "1", operations: [], picture: { width: 1, height: 1 } };
  const attempts = [
    he.ask("voip/enterVoipRoom", { roomId, reenter: true, deviceType: 64, isOpenVideo: true }),
    he.ask("voip/getCurrentRoom", { roomId }),
    he.ask("voip/voipAddMember", { roomId, userIds: [he.userId] }),
    he.ask("voip/checkVoipMeetingBar", { conversationId: chatOf(lin, chen) }),
    he.ask("voip/mute", { mute: true }),
    he.ask("voip/openAudio", { isEnd: false }),
    he.ask("voip/openVideo", { isEnd: true }),
    he.ask("voip/pullVoipStream", { userIds: [lin.userId], needVideo: true }),
    he.ask("voip/setSpeaker", { speakerOn: true }),
    he.ask("voip/setSpeakerVolume", { volume: 1 }),
    he.ask("voip/videoSwitchLocalToBig", { localToBig: true }),
    he.ask("voip/startShareDesktop", { appName: "" }),
    he.ask("voip/getDesktopSharer"),
    he.ask("voip/endShareDesktop"),
    he.ask("voip/captureScreen", { drawMouse: true, end: false }),
    he.ask("voip/docShareFromFile", { filePath: "/etc/hostname" }),
    he.ask("voip/startShareDoc", { topic: "" }),
    he.ask("voip/stopShareDoc"),
    he.ask("voip/getDocShareInfo"),
    he.ask("voip/docShareDownloadPage", { startIndex: 0, endIndex: 1 }),
    he.ask("voip/docShareJumpToPage", { pageIndex: 0 }),
    he.ask("voip/docShareDrawLine", { pageIndex: 0, color: "#ff0000", lines: [] }),
    he.ask("voip/sendRemoteAssistOperations", { operations: [] }),
    he.ask("voip/sendRemoteAssistQuality", { isLowQuality: true }),
    he.ask("media/signal", { connectionId: "1", signal: { kind: "offer", sdp: "" } }),
    he.ask("media/report", { isTalking: true }),
    he.ask("media/operations", input),
  ];
  const codes = (await Promise.all(attempts)).map(({ code }) => code);
  // The answers to refusing and leaving are not looked at. What counts is that lin's view of the
  // room stays the same and no news about members goes out.
  await he.ask("voip/rejectEnterVoipRoom", { roomId, reason: 1 });
  await he.ask("voip/closeVoipRoom", { roomId, reason: 1 });

  // One expected code per attempt, in the same order, so a failure shows by its position which
  // command was let through.
  expect(codes).toEqual(attempts.map(() => 1));
  expect(await lin.ask("voip/getCurrentRoom")).toEqual(before);
  await lin.client.news();
  expect(lin.heard("voip/memberChange")).toHaveLength(heardBefore);
});

const foreign = { conversationId: "" as ConversationId, voipType: 0, roomId: 0 } as const;

test("somebody who has not authorised the call service is asked to do so and does not ring", async () => {
  const tang = await organisation.signedIn("tangyutong");
  await call(lin, [{ ...he, userId: "20000009" as UserId }], 0);
  // Tang is signed in, but without the authorisation counts as out of reach, with the same code as
  // somebody who is not signed in.
  await heardOf(lin, 2, "3:5003");
  const news = tang.heard("profile/loginToUseSaasServiceNoti");
  expect(news).toMatchObject([{ messages: [{ iconType: 2, sender: lin.userId }] }]);
  expect(tang.heard("voip/invite")).toEqual([]);
});

// ---------- Clients that go away ----------

test("signing out, quitting or a crash removes the person from the call, also while it rings", async () => {
  const [signedOut, killed, killedRinging] = [
    await organisation.signedIn("xuwenbo"),
    await organisation.signedIn("shenjiashu"),
    await organisation.signedIn("gusiqi"),
  ];
  const userIds = ["20000001", "20000005", "20000006", "20000007"] as UserId[];
  const asked = { conversationId: "" as ConversationId, userIds, voipType: 0, roomId: 0 } as const;
  const { roomId = "" } = await lin.ask("voip/createVoipRoom", asked);
  // The third one stays rung on purpose, so that the end of the ringing is covered too.
  for (const client of [signedOut, killed]) await client.ask("voip/enterVoipRoom", enteringBy(Number(roomId)));
  await heardOf(lin, 2, 2, 2, 1);

  await Promise.all([signedOut.ask("profile/logout"), killed.stop(), killedRinging.stop()]);

  // Those who were in the room have left it with 100, no matter whether they signed out or
  // stopped. The one who was still being rung becomes unreachable, 5003, instead of ringing on for
  // a minute.
  await heardOf(lin, 2, "3:100", "3:100", "3:5003");
}, 60_000);

test("hanging up while the organisation's file is unreachable takes effect once it is back", async () => {
  const roomId = await call(lin, [chen], 0);
  await enter(chen, roomId, { isOpenVideo: false });
  const other = new DatabaseSync(organisation.file, { timeout: 30_000 });
  // This takes the write lock of the database at once, so nobody else can commit until the
  // rollback. Hanging up must still answer 0, because the person has left as far as they can tell.
  other.exec("BEGIN IMMEDIATE");
  expect(await chen.ask("voip/closeVoipRoom", { roomId, reason: 1 })).toMatchObject({ code: 0 });
  other.exec("ROLLBACK");
  other.close();
  await heardOf(lin, 2, "3:100");
});

// ---------- Sound and pictures ----------

test("a new member connects to those who are ready, and signals reach only the other side", async () => {
  const roomId = await call(lin, [chen], 1);
  await enter(chen, roomId);
  const pull = { userIds: [lin.userId, chen.userId], needVideo: true };
  await lin.ask("voip/pullVoipStream", pull);
  // The first one who is ready finds nobody to connect to. Only when chen is ready too does a
  // connection begin, and the later one is the side that calls.
  expect(lin.orders()).toEqual([]);
  await chen.ask("voip/pullVoipStream", pull);

  const [connect] = chen.orders();
  expect(connect).toMatchObject({ do: "connect", userId: lin.userId, calls: true, holder: "voip" });
  // Both windows get the same connection id, each with the other person as its partner, and
  // exactly one of them has `calls: true`.
  await vi.waitFor(() => expect(lin.orders()).toEqual([{ ...connect, userId: chen.userId, calls: false }]));
  const { connectionId } = connect as { connectionId: string };
  const signal = { kind: "offer", sdp: "v=0" } as const;
  await chen.ask("media/signal", { connectionId, signal });
  await vi.waitFor(() => expect(lin.orders().at(-1)).toMatchObject({ do: "signal", connectionId, signal }));

  // When the connection between two members breaks, the one who has called makes a new one.
  for (const { ask } of [lin, chen]) await ask("media/report", { connections: [{ connectionId, state: "gone" }] });
  const renewed = chen.orders().at(-1) as { connectionId: string };
  expect(renewed).toMatchObject({ do: "connect", userId: lin.userId, calls: true });
  expect(renewed.connectionId).not.toBe(connectionId);
  await vi.waitFor(() => expect(lin.orders().at(-1)).toEqual({ ...renewed, userId: chen.userId, calls: false }));

  await leave(chen, roomId);
  expect(chen.orders().at(-1)).toMatchObject({ do: "end" });
  await vi.waitFor(() => expect(lin.orders().at(-1)).toMatchObject({ do: "disconnect", ...idOf(renewed) }));
});

const idOf = ({ connectionId }: { connectionId: string }) => ({ connectionId });

test("when one of two people closes the camera, the video call becomes a voice call for both", async () => {
  const roomId = await call(lin, [chen], 1);
  await enter(chen, roomId);
  for (const { ask } of [lin, chen]) expect(await ask("voip/openVideo", { isEnd: false })).toMatchObject({ code: 0 });

  await chen.ask("voip/openVideo", { isEnd: true });

  await vi.waitFor(() => expect(lin.heard("voip/transferToAudio")).toEqual([{ isCameraOn: false }]));
  // Lin has not asked for this: the engine closes the camera of the other side as well.
  await vi.waitFor(() => expect(lin.orders().at(-1)).toMatchObject({ device: "camera", isOpen: false }));
  await vi.waitFor(() => expect(lin.change()?.memberList.map(({ video }) => video)).toEqual([false, false]));
  expect(await lin.ask("voip/getCurrentRoom")).toMatchObject({ roomType: 2 });
});

test("the other one need not wait until a camera that is slow or stuck has closed", async () => {
  const roomId = await call(lin, [chen], 1);
  await enter(chen, roomId);
  // Set only after both are in the room, so that nothing but the closing of the camera fails. Lin
  // must be told even though chen's own command answers with the failure.
  deviceCode = 1;
  expect((await chen.ask("voip/openVideo", { isEnd: true })).code).toBe(1);
  await vi.waitFor(() => expect(lin.heard("voip/transferToAudio")).toHaveLength(1));
});

test("answering a video call by voice makes it a voice call", async () => {
  const roomId = await call(lin, [chen], 1);
  // The answer already has the new type, so the window of the one who answers never has to start
  // as a video call.
  expect(await enter(chen, roomId, { isOpenVideo: false })).toMatchObject({ code: 0, roomType: 2 });
  await vi.waitFor(() => expect(lin.heard("voip/transferToAudio")).toHaveLength(1));
});

test("a device's failure is answered with its code and does not affect the others", async () => {
  await call(lin, [chen], 1);
  deviceCode = 163;
  expect(await lin.ask("voip/openVideo", { isEnd: false })).toMatchObject({ code: 163 });
  deviceCode = 168;
  expect(await lin.ask("voip/openAudio", { isEnd: false })).toMatchObject({ code: 168 });
  // A device that did not open must not appear as open to others, so no news about the members may
  // go out.
  expect(lin.heard("voip/memberChange")).toEqual([]);
});

// ---------- Presenting ----------

test("only one person can present, latecomers are told, and it ends when the presenter leaves", async () => {
  const roomId = await call(lin, [chen, zhou], 0, group);
  await enter(chen, roomId, { isOpenVideo: false });
  expect(await lin.ask("voip/startShareDesktop", { appName: "" })).toMatchObject({ code: 0 });
  await vi.waitFor(() => expect(chen.heard("voip/shareDesktopStart")).toEqual([{ userId: lin.userId }]));

  expect(await chen.ask("voip/startShareDesktop", { appName: "" })).toMatchObject({ code: 1 });
  // Asking for the screen is refused too, not just the announcement: both belong to the one who
  // presents.
  expect(await chen.ask("voip/captureScreen", { drawMouse: true, end: false })).toMatchObject({ code: 1 });
  expect(await lin.ask("voip/captureScreen", { drawMouse: true, end: false })).toMatchObject({ code: 0 });
  await enter(zhou, roomId, { isOpenVideo: false });
  // Zhou came after the start, and learns who presents by asking.
  expect(await zhou.ask("voip/getDesktopSharer")).toMatchObject({ code: 0, data: { userId: lin.userId } });

  await leave(lin, roomId);

  await vi.waitFor(() => expect(chen.heard("voip/shareDesktopEnd")).toHaveLength(1));
  expect(await zhou.ask("voip/getDesktopSharer")).toMatchObject({ code: 1 });
  expect(lin.heard("voip/shareDesktopStart")).toEqual([]);
});

test("the presenter turns a document's pages, and everybody can draw on them", async () => {
  const roomId = await call(lin, [chen], 0);
  await enter(chen, roomId, { isOpenVideo: false });
  const document = JSON.stringify({ id: "1", topic: "方案.pdf", pageCount: 3, page: 0 });
  const file = openOrganisation(organisation.file);
  // The document is written straight into the room, so the test needs no real file to present.
  file.commit(({ run }) => run`UPDATE call_rooms SET presenter = ${lin.userId}, document = ${document}`);
  file.close();
  const line = { start: { x: 0, y: 1 }, end: { x: 10_000, y: 2 } };
  const draw = ({ ask }: Person, lines: unknown) =>
    ask("voip/docShareDrawLine", { pageIndex: 0, color: "#ff0000", lines: lines as (typeof line)[], complete: true });

  expect(await chen.ask("voip/docShareJumpToPage", { pageIndex: 1 })).toMatchObject({ code: 1 });
  // With three pages the last index is 2, so 3 is the first one that must be refused.
  expect(await lin.ask("voip/docShareJumpToPage", { pageIndex: 3 })).toMatchObject({ code: 1 });
  expect(await lin.ask("voip/docShareJumpToPage", { pageIndex: 2 })).toMatchObject({ code: 0 });
  // No list, no objects in it, an incomplete line, and far too many lines. Each has to be refused
  // as a whole, so that none of it reaches the others.
  for (const wrong of ["x", [5], [{ start: { x: "1" } }], Array(100_000).fill(line)]) {
    expect(await draw(chen, wrong)).toMatchObject({ code: 1 });
  }
  expect(await draw(chen, [line])).toMatchObject({ code: 0 });

  const stroke = { userId: chen.userId, color: "#ff0000", lines: [line], complete: true };
  await vi.waitFor(() => expect(lin.heard("voip/docShareDrawLine")).toEqual([stroke]));
  expect(chen.heard("voip/docShareJumpToPage")).toEqual([{ pageIndex: 2 }]);
  // Whoever draws already sees the line in their own window, so it is not sent back to them.
  expect(chen.heard("voip/docShareDrawLine")).toEqual([]);
});

// ---------- Remote help ----------

test.each([
  ["asked for", 2, 5],
  ["offered", 3, 6],
] as const)(
  "a desktop that was %s can be controlled by the other person from the first picture to the end",
  async (_, voipType, roomType) => {
    const roomId = await call(lin, [chen], voipType);
    expect(await enter(chen, roomId, { isOpenVideo: false })).toMatchObject({ code: 0, roomType });
    // With kind 2 the caller asks for the other's desktop and will control it. With kind 3 the
    // caller offers their own, so the roles are swapped.
    const [controller, controlled] = voipType === 2 ? [lin, chen] : [chen, lin];
    const operations = [{ opType: 1, keyOp: 0, keyCode: 65 }] as const;

    expect(await controller.ask("voip/captureScreen", { drawMouse: false, end: false })).toMatchObject({ code: 1 });
    expect(await controlled.ask("voip/captureScreen", { drawMouse: false, end: false })).toMatchObject({ code: 0 });
    await controller.ask("voip/pullVoipStream", { voipType: 2 });
    await controlled.ask("voip/pullVoipStream", { voipType: 3 });
    expect(controlled.orders()).toMatchObject([
      { do: "connect", holder: "beRemote" },
      { do: "screen", isOpen: true },
    ]);
    const { connectionId } = controlled.orders()[0] as { connectionId: string };
    // Plays the window of the controlled person, which passes on operations that came in over the
    // connection. `by` lets the other side try the same, and `given` can have any shape.
    const arrive = (given: unknown = operations, by = controlled) =>
      by.ask("media/operations", {
        connectionId,
        operations: given as RemoteOperation[],
        picture: { width: 1920, height: 1080 },
      });

    // Remote help is only for two, because a third person could see and control everything too.
    expect(await controller.ask("voip/voipAddMember", { roomId, userIds: [zhou.userId] })).toMatchObject({ code: 1 });
    expect(await arrive()).toMatchObject({ code: 1 }); // the screen is not being sent yet
    // Operations are accepted only from here on: nobody may control a desktop that they cannot see
    // yet.
    await controlled.ask("media/report", { isScreenSent: true });
    expect(await arrive()).toMatchObject({ code: 0 });
    expect(await arrive(operations, controller)).toMatchObject({ code: 1 });
    for (const wrong of [
      Array(100_000).fill(operations[0]),
      [null],
      [{ opType: 0, mouseOp: 9, xPos: 1, yPos: 1 }],
      "x",
    ]) {
      expect(await arrive(wrong)).toMatchObject({ code: 1 });
    }
    expect(await controlled.ask("voip/sendRemoteAssistOperations", { operations: [...operations] })).toMatchObject({
      code: 1,
    });
    await controller.ask("voip/sendRemoteAssistOperations", { operations: [...operations] });
    // The operations go to the controller's own window, which has the connection to the other
    // side.
    await vi.waitFor(() =>
      expect(controller.orders().at(-1)).toMatchObject({ do: "operate", holder: "remote", operations }),
    );

    // The controlled side reports that its screen can be seen but not operated, and the controller
    // has to learn this.
    await controlled.ask("media/report", { isOnlyShown: true });
    await vi.waitFor(() => expect(controller.heard("voip/assistOperationsRefused")).toHaveLength(1));

    await leave(controller, roomId);
    await vi.waitFor(() => expect(controlled.change()).toMatchObject({ eventType: 2 }));
    expect(await arrive()).toMatchObject({ code: 1 });
  },
);

test("people who have switched remote help off are not asked, and the other side is told", async () => {
  await chen.ask("profile/setOpenRemoteAssist", { isOpen: false });
  await call(lin, [chen], 2);
  await heardOf(lin, 2, "3:5005");
  const said = () => lin.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  // The call never rang, yet it leaves a line in the chat that gives the caller the reason in
  // words.
  await vi.waitFor(() => expect(said()).toMatchObject([{ recordType: 3, word: "对方未开启远程协助" }]));
  expect(chen.heard("voip/invite")).toEqual([]);
  await chen.ask("profile/setOpenRemoteAssist", { isOpen: true });
});

test("where calls are switched off, remote help still works: it has a switch of its own", async () => {
  const file = openOrganisation(organisation.file);
  const allowCalls = (value: string) =>
    file.commit((change) => change.run`UPDATE policies SET value = ${value} WHERE key = 'allowsCalls'`);
  // Registered before the switch is changed, so that calls are allowed again even if an
  // expectation fails. The file is closed last, because the first step still writes to it.
  onTestFinished(() => {
    allowCalls("true");
    file.close();
  });
  allowCalls("false");
  const userIds = [lin.userId, chen.userId];
  const given = { conversationId: chatOf(lin, chen), userIds, voipType: 0 as const, roomId: 0 as const };
  expect((await lin.ask("voip/createVoipRoom", given)).code).not.toBe(0);
  const roomId = await call(lin, [chen], 2);
  expect((await enter(chen, roomId, { isOpenVideo: false })).code).toBe(0);
});

test.each([
  ["cannot be shown", 1, false],
  ["is not given by its person", DeviceError.kNoScreenGiven, true],
])("if the desktop %s, the other side stops waiting, also if its window opens later", async (_, code, isDeclined) => {
  const roomId = await call(lin, [chen], 2);
  await enter(chen, roomId, { isOpenVideo: false });
  await chen.ask("voip/captureScreen", { drawMouse: false, end: false });
  // The screen is ordered only when chen's window pulls the stream, so the code has to be set
  // before that and not before `captureScreen`.
  screenCode = code;
  expect(await chen.ask("voip/pullVoipStream", { voipType: 3 })).toMatchObject({ code });
  await vi.waitFor(() => expect(lin.heard("voip/assistFetchDataFailed")).toEqual([{ isDeclined }]));
  // Lin's window had not asked for the stream when the failure came. Asking now must bring the
  // news again, or a window that opens late would wait for a picture without end.
  await lin.ask("voip/pullVoipStream", { voipType: 2 });
  await vi.waitFor(() => expect(lin.heard("voip/assistFetchDataFailed")).toEqual([{ isDeclined }, { isDeclined }]));
});
