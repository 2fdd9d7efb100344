import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { MeetingLaunchRecord } from "../../bridge/meetings.ts";
import { ExitReason } from "../../common/codes/meeting.ts";
import { openOrganisation } from "../data/organisation.ts";
import { leaveTalk } from "../testing/callWindow.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const ACCOUNTS = ["linxiaoyu", "chenzhiyuan", "xuwenbo"];
let clients: Client[];
let [lin, chen, xu] = [] as unknown as [Client, Client, Client];
let [LIN, CHEN, XU] = [] as unknown as [UserId, UserId, UserId];

beforeAll(async () => {
  clients = [lin, chen, xu] = (await Promise.all(ACCOUNTS.map(organisation.signedIn))) as [Client, Client, Client];
  [LIN, CHEN, XU] = clients.map((client) => client.heard("profile/finishLogining").at(-1)!.loginUserId!) as [
    UserId,
    UserId,
    UserId,
  ];
});
afterEach(async () => {
  for (const client of clients) await leaveTalk(client);
});
afterAll(() => organisation.close());

async function meet(...userIds: UserId[]): Promise<string> {
  const { data } = await lin.ask("meeting/startImmediately", { isVideo: true, userIds, mv_idlist: [] });
  expect((await enter(lin, data.meetingId)).code).toBe(0);
  return data.meetingId;
}

const enter = (client: Client, meeting_id: string) =>
  client.ask("meeting/kelvo_startupmeetingapp", {
    open_video: true,
    conference_info: { meeting_info: { meeting_id } },
  } as MeetingLaunchRecord);

test("nobody is in a call and in a meeting at once, whichever came first", async () => {
  const meetingId = await meet(CHEN);
  const called = { conversationId: `S:${CHEN}_${XU}` as ConversationId, userIds: [CHEN, XU], roomId: 0 as const };
  const { roomId } = await xu.ask("voip/createVoipRoom", { ...called, voipType: 0 });
  const entering = { roomId: roomId!, reenter: false, deviceType: 64, isOpenVideo: false } as const;
  await vi.waitFor(async () => expect((await chen.ask("voip/enterVoipRoom", entering)).code).toBe(0));

  const busy = "当前正在通话中";
  expect(await chen.ask("meeting/checkMeetingStatus")).toMatchObject({ message: busy });
  expect(await enter(chen, meetingId)).toMatchObject({ code: 1, data: busy });
  const atOnce = { isVideo: false, userIds: [], mv_idlist: [] };
  expect(await chen.ask("meeting/startImmediately", atOnce)).toMatchObject({ code: 1, data: busy });

  await chen.ask("voip/closeVoipRoom", { roomId: roomId!, reason: 1 });
  expect((await enter(chen, meetingId)).code).toBe(0);
  expect((await chen.ask("voip/createVoipRoom", { ...called, voipType: 0 })).code).toBe(34);
  await xu.ask("voip/closeVoipRoom", { roomId: roomId!, reason: 1 });
});

const callBy = async (caller: Client, from: UserId, to: UserId): Promise<string> => {
  const conversationId = `S:${[from, to].sort().join("_")}` as ConversationId;
  return (await caller.ask("voip/createVoipRoom", { conversationId, userIds: [from, to], roomId: 0, voipType: 0 }))
    .roomId!;
};
/** The rooms in which somebody was rung, in that order. */
const rungIn = (client: Client): string[] => client.heard("voip/invite").map(({ data }) => JSON.parse(data!).roomId);

test.each([
  ["meeting", "call"],
  ["meeting", "meeting"],
  ["call", "call"],
  ["call", "meeting"],
])("somebody is rung by a meeting and a call, first by the %s, and answers the %s", async (first, answered) => {
  const before = rungIn(chen).length;
  const rung = () => rungIn(chen).slice(before);
  let [meetingId, called] = ["", ""];
  const ways = [async () => (meetingId = await meet(CHEN)), async () => (called = await callBy(xu, XU, CHEN))];
  for (const [at, ring] of (first === "meeting" ? ways : ways.toReversed()).entries()) {
    await ring();
    await vi.waitFor(() => expect(rung()).toHaveLength(at + 1));
  }
  const meeting = rung().find((room) => room !== called)!;

  if (answered === "call") {
    const entering = { roomId: called, reenter: false, deviceType: 64, isOpenVideo: false } as const;
    expect((await chen.ask("voip/enterVoipRoom", entering)).code).toBe(0);
    await vi.waitFor(() => expect(chen.heard("voip/roomInviteTimeOut")).toContainEqual({ roomId: meeting }));
    await leaveTalk(chen);
    await vi.waitFor(() => expect(rung().slice(2)).toEqual([meeting]), 5000);
  } else {
    expect((await enter(chen, meetingId)).code).toBe(0);
    await vi.waitFor(() => expect(chen.heard("voip/roomInviteTimeOut")).toContainEqual({ roomId: called }));
    const { memberList } = await xu.ask("voip/getCurrentRoom");
    expect(memberList!.find(({ userId }) => userId === CHEN)).toMatchObject({ exitReason: ExitReason.kBusy });
  }
});

test("when the host leaves, the person who has been in the meeting longest becomes the host", async () => {
  const meetingId = await meet(CHEN, XU);
  const { data } = await enter(chen, meetingId);
  await enter(xu, meetingId);
  const host = async () => (await xu.ask("voip/getCurrentRoom")).pvConference?.presenterId;
  expect(await host()).toBe(LIN);
  await xu.news();
  await lin.ask("voip/closeVoipRoom", { roomId: data.roomId, reason: 1 });
  expect(await host()).toBe(CHEN);
  expect(await xu.news()).toEqual(expect.arrayContaining(["meeting/update", "voip/memberChange"]));
});

test("a meeting has room for sixteen people, and the next one can enter once somebody has left", async () => {
  const meetingId = await meet(CHEN, XU);
  const { data } = await enter(chen, meetingId);
  const file = openOrganisation(organisation.file);
  file.commit(
    (change) => change.run`
      INSERT INTO call_members (room, person, place, status, rung, has_video)
      SELECT ${data.roomId}, id, 9, 2, 0, 0 FROM people WHERE id NOT IN (${LIN}, ${CHEN}, ${XU}) LIMIT 14`,
  );
  file.close();
  const full = "会议人数已满，最多支持16人同时参加";
  expect(await enter(xu, meetingId)).toMatchObject({ code: 1, data: full });
  await leaveTalk(chen);
  expect((await enter(xu, meetingId)).code).toBe(0);
});
