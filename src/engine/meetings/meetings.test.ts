/*
 * Drives meetings from booking to their end through the commands that clients send, and checks the
 * answers, cards and rings that come back. The tests share one organisation, its signed-in clients
 * and one clock, which moves on from test to test and is not reset between them. What clients have
 * heard accumulates as well, so checks select by meeting or room, or compare with a count taken
 * before. Changes of state that follow a move of the clock arrive later, which is why they are
 * polled with vi.waitFor.
 */
import { truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import type { Appointment, Meeting, MeetingLaunchRecord } from "../../bridge/meetings.ts";
import { MeetingStatus, MemberStatus } from "../../common/codes/meeting.ts";
import { openOrganisation } from "../data/organisation.ts";
import { leaveTalk } from "../testing/callWindow.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
const ZHOU = "20000003" as UserId;
let lin: Client;
let chen: Client;
let xu: Client;
let zhou: Client;
let LIN: UserId;
let CHEN: UserId;
let XU: UserId;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
  chen = await organisation.signedIn("chenzhiyuan");
  xu = await organisation.signedIn("xuwenbo");
  zhou = await organisation.signedIn("zhouruotong");
  // The ids come from the last login event of each client. The order of the clients must match the
  // order of the names on the left.
  [LIN, CHEN, XU] = [lin, chen, xu].map((client) => client.heard("profile/finishLogining").at(-1)!.loginUserId!) as [
    UserId,
    UserId,
    UserId,
  ];
});
afterAll(() => organisation.close());

/** How many seconds the clock of meetings is ahead. */
let ahead = 0;
/**
 * Whole seconds, as in the times of an appointment. Without the offset, a meeting booked after a
 * wait would begin in the engine's past and be refused.
 */
const now = () => Math.floor(Date.now() / 1000) + ahead;
async function wait(seconds: number): Promise<void> {
  // The offset follows once the engine has answered, so that both clocks move by the same amount.
  // Negative seconds turn them back.
  await lin.ask("debug/moveClock", { seconds });
  ahead += seconds;
}

/**
 * By default a meeting begins in one hour, lasts one hour and is announced 900 seconds before,
 * which is 2700 seconds after booking. The times are taken at the call, so call it after a wait
 * and not before.
 */
const appointment = (changes: Partial<Appointment> = {}): Appointment => ({
  topic: "周会",
  remark: "带上数据",
  beginTime: now() + 3600,
  endTime: now() + 7200,
  reminderType: 1,
  reminderTime: 900,
  userIds: [CHEN],
  isVideo: true,
  mv_idlist: [],
  attach_list: [],
  ...changes,
});

/**
 * Lin is the creator of each meeting booked here. A refusal fails the test at this point instead
 * of later with a missing id.
 */
async function book(changes: Partial<Appointment> = {}): Promise<string> {
  const { code, data } = await lin.ask("meeting/createAppointment", appointment(changes));
  expect(code).toBe(0);
  return data.meetingId;
}

const detail = async (client: Client, meeting_id: string): Promise<Meeting> =>
  (await client.ask("meeting/detail", { meeting_id })).data;
/**
 * Asks as Lin, so it suits meetings that Lin may read.
 */
const statusOf = async (id: string) => (await detail(lin, id)).meetingStatus;

/**
 * Gives just the fields needed to enter. The cast stands in for the rest of the launch record.
 */
const enter = (client: Client, meeting_id: string) =>
  client.ask("meeting/kelvo_startupmeetingapp", {
    open_video: true,
    conference_info: { meeting_info: { meeting_id } },
  } as MeetingLaunchRecord);

/**
 * Collects the cards of one meeting in the order of arrival, since the client signed in. Messages
 * of other kinds lack meetingAppoingType and are dropped.
 */
const cardsOf = (client: Client, id: string) =>
  client
    .heard("message/receiveEnd")
    .flatMap(({ messages }) => messages)
    .flatMap((message) => ("meetingAppoingType" in message && message.meetingId === id ? [message] : []));

/**
 * The cards of meetings count as unread in this conversation. Earlier tests leave cards there too,
 * so compare two readings instead of expecting a fixed number.
 */
async function unreadOf(client: Client): Promise<number> {
  const asked = { filterType: "ids" as const, conversationIds: ["Y:10085" as ConversationId] };
  return (await client.ask("conversation/getConversations", asked)).data.conversations[0]!.unreadCount;
}

test("all members get each change when a meeting is booked, answered, changed and cancelled", async () => {
  // Read before booking, to serve as the base for the comparison at the end.
  const [before, beforeOfChen] = [await unreadOf(lin), await unreadOf(chen)];
  const id = await book();
  await vi.waitFor(() => expect(cardsOf(chen, id)).toMatchObject([{ theme: "周会", meetingAppoingType: 1 }]));
  await vi.waitFor(() => expect(chen.heard("meeting/update")).toContainEqual({ meetingIdList: [id] }));

  const answered = await chen.ask("meeting/operateAppointmentStatus", {
    status: MemberStatus.Accept,
    meetingId: id,
    isFromTovm: false,
  });
  expect(answered.data.members).toMatchObject([
    { userId: LIN, status: 1 },
    { userId: CHEN, status: 1 },
  ]);

  // Exchanges Chen for Xu in a single update, so the two must get different cards: 6 for the
  // person who leaves the list, 8 for the one who joins it.
  await lin.ask("meeting/updateAppointment", { ...appointment({ userIds: [XU] }), meetingId: id });
  await vi.waitFor(() => expect(cardsOf(chen, id).at(-1)?.meetingAppoingType).toBe(6));
  await vi.waitFor(() => expect(cardsOf(xu, id)).toMatchObject([{ meetingAppoingType: 8 }]));
  // Chen stays in the list of members after the removal, marked by the flag, and keeps the place
  // before Xu.
  expect((await detail(chen, id)).members).toMatchObject([{}, { userId: CHEN, memberFlag: 9 }, { userId: XU }]);

  expect((await lin.ask("meeting/cancelAppointment", { meetingId: id })).code).toBe(0);
  await vi.waitFor(() => expect(cardsOf(xu, id).at(-1)?.meetingAppoingType).toBe(4));
  // Their first card shows the change too.
  await vi.waitFor(() =>
    expect(xu.heard("conversation/sysMessageUpdate")).toContainEqual(
      expect.objectContaining({ meetingId: id, meetingStatus: MeetingStatus.Quit }),
    ),
  );
  await vi.waitFor(() => expect(cardsOf(lin, id)).toHaveLength(3));
  // Lin got three cards, but caused them all by booking, changing and cancelling, so none is
  // unread. Chen got two, the invitation and the removal, and is not told of the cancellation.
  expect([await unreadOf(lin), await unreadOf(chen)]).toEqual([before, beforeOfChen + 2]);
});

// Each row spoils one field of a valid appointment. An end of 1001 lies before the default
// beginning, an hour from now. The 301 entries repeat one id, which shows that duplicates count
// towards the limit of 300.
test.each<[string, Partial<Appointment>, string]>([
  ["a topic of blanks", { topic: "  " }, "请输入会议主题"],
  ["a beginning in the past", { beginTime: 1000 }, "开始时间不可早于当前时间"],
  ["an end before its beginning", { endTime: 1001 }, "开始时间不能大于结束时间"],
  ["more people than fit", { userIds: Array(301).fill("20000002") }, "选择失败，参与人不可超过300人"],
  [
    "a file that never arrived",
    { attach_list: [{ tarnfile: { file_id: "x", file_name: "a", size: 1 }, file_name: "a", size: 1 }] },
    "上传失败",
  ],
])("%s is refused with a reason", async (_, changes, reason) => {
  // The reason travels in data, beside code 1.
  expect(await lin.ask("meeting/createAppointment", appointment(changes))).toMatchObject({ code: 1, data: reason });
});

test("an invitation names its organiser in letters that its readers know", async () => {
  // Xu reads English and Lin Chinese, so the same invitation must carry the creator's name in two
  // spellings.
  await xu.ask("profile/setPreferedLanguage", { lang: "en_US" });
  const { data } = await chen.ask("meeting/createAppointment", appointment({ userIds: [LIN, XU] }));
  await vi.waitFor(() => expect(cardsOf(xu, data.meetingId)).toMatchObject([{ creator: "Zhiyuan Chen" }]));
  await vi.waitFor(() => expect(cardsOf(lin, data.meetingId)).toMatchObject([{ creator: "陈志远" }]));
  // Xu's language is shared with the later tests and has to be put back.
  await xu.ask("profile/setPreferedLanguage", { lang: "zh_CN" });
  await chen.ask("meeting/cancelAppointment", { meetingId: data.meetingId });
});

test("with several clients, a meeting rings and reminds once, and ends with the last person in it", async () => {
  const id = await book({ userIds: [CHEN, XU] });
  // 2705 seconds, five past the reminder at 2700 and well before the beginning at 3600.
  await wait(3600 - 900 + 5);
  await vi.waitFor(() => expect(cardsOf(chen, id).map((card) => card.meetingAppoingType)).toEqual([1, 2]));
  // Now 3605 seconds after booking, five past the beginning.
  await wait(900);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.ReadyToProgress));
  // The news is awaited before counting, because a second ring still on its way would otherwise go
  // unnoticed.
  for (const client of [lin, chen, xu]) await client.news();
  const { voipGroupid } = await detail(lin, id);
  for (const client of [lin, chen, xu]) {
    const rings = client.heard("voip/invite").filter(({ data }) => data?.includes(voipGroupid));
    expect(rings).toHaveLength(1);
  }

  expect((await enter(lin, id)).code).toBe(0);
  expect(await statusOf(id)).toBe(MeetingStatus.InProgress);
  expect((await enter(chen, id)).code).toBe(0);
  expect(await chen.ask("meeting/checkMeetingStatus")).toMatchObject({ message: "当前正在会议中" });
  // Chen is in the meeting already, so beginning another one is refused with a text.
  const other = await chen.ask("meeting/startImmediately", { isVideo: false, userIds: [CHEN], mv_idlist: [] });
  expect(other).toMatchObject({ code: 1, data: "当前正在会议中" });

  await leaveTalk(lin);
  await lin.news();
  // Chen is still there, so Lin's leaving changes nothing.
  expect(await statusOf(id)).toBe(MeetingStatus.InProgress);
  await leaveTalk(chen);
  // The longer limit leaves time for the departure to be noticed. By default waitFor gives up
  // after one second.
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Finished), 5000);
  // Creator first, then the invited in their order: Xu never entered.
  expect((await detail(lin, id)).members.map(({ isAttend }) => isAttend)).toEqual([true, true, false]);
});

test("meetings that were begun or cancelled by a wrong clock are reset once it is right", async () => {
  // Near runs from 1 to 2 hours after now, far from 7.5 to 8.5. A jump of 8 hours therefore passes
  // the whole of near but only the beginning of far.
  const [near, far] = [await book(), await book({ beginTime: now() + 7.5 * 3600, endTime: now() + 8.5 * 3600 })];
  await wait(8 * 3600);
  await vi.waitFor(async () => expect(await statusOf(near)).toBe(MeetingStatus.Timeout));
  await vi.waitFor(async () => expect(await statusOf(far)).toBe(MeetingStatus.ReadyToProgress));
  // Back at the time of booking, both meetings lie ahead again. The missed one has to recover as
  // well as the begun one.
  await wait(-8 * 3600);
  for (const id of [near, far]) await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Waiting));

  const remindersOf = (id: string) =>
    cardsOf(chen, id).filter(({ meetingAppoingType }) => meetingAppoingType === 2).length;
  // The earlier jump may have left a reminder or not, so only the increase is checked.
  const before = remindersOf(near);
  // 3000 seconds lie between the reminder at 2700 and the beginning at 3600, so exactly one new
  // reminder is due.
  await wait(3600 - 600);
  await vi.waitFor(() => expect(remindersOf(near)).toBe(before + 1));
  await wait(600);
  await vi.waitFor(async () => expect(await statusOf(near)).toBe(MeetingStatus.ReadyToProgress));
  const { voipGroupid } = await detail(lin, near);
  await vi.waitFor(() => expect(rings(chen, voipGroupid)).toBe(1));
  // The clock is shared: far would begin 6.5 hours from here and could ring Chen in the middle of
  // a later test.
  for (const meetingId of [near, far]) await lin.ask("meeting/cancelAppointment", { meetingId });
});

/**
 * Counts the invitations whose data mentions the room. It is used above its definition, which
 * works because test bodies run after the whole module has been evaluated.
 */
const rings = (client: Client, room: string) =>
  client.heard("voip/invite").filter(({ data }) => data?.includes(room)).length;

test("a meeting stays open if only its creator has been in it, before or at the start time", async () => {
  const id = await book();
  await enter(lin, id);
  expect(await statusOf(id)).toBe(MeetingStatus.InProgress);
  await leaveTalk(lin);
  // Before the start time, a visit by the creator alone is undone on leaving: the meeting waits
  // again instead of ending.
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Waiting), 5000);

  await wait(3605);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.ReadyToProgress));
  const { voipGroupid } = await detail(lin, id);
  await vi.waitFor(() => expect(rings(chen, voipGroupid)).toBe(1));
  await enter(lin, id);
  await leaveTalk(lin);
  // After the start time the same visit leads back to ReadyToProgress, so the others can still
  // come.
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.ReadyToProgress), 5000);
  // Chen's client must not be told that the room is gone, since the meeting is still open.
  expect(chen.heard("voip/roomClearWithId")).not.toContainEqual({ roomId: voipGroupid });
  // Lin's two lonely visits do not count as attendance.
  expect((await detail(lin, id)).members.map(({ isAttend }) => isAttend)).toEqual([false, false]);

  // With a second person in the room it becomes a real meeting, and now the last departure
  // finishes it.
  await enter(chen, id);
  await enter(lin, id);
  await leaveTalk(chen);
  await leaveTalk(lin);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Finished), 5000);
});

test("a meeting that its creator begins early still reminds and rings the others once", async () => {
  const id = await book();
  // Lin enters an hour early, which puts the meeting in progress before its reminder and its rings
  // are due.
  await enter(lin, id);
  await wait(3600 - 900 + 5);
  await vi.waitFor(() => expect(cardsOf(chen, id).map((card) => card.meetingAppoingType)).toEqual([1, 2]));
  // Just the card from the booking: somebody who is already inside needs no reminder.
  expect(cardsOf(lin, id)).toHaveLength(1);
  await wait(900);
  const { voipGroupid } = await detail(lin, id);
  await vi.waitFor(() => expect(rings(chen, voipGroupid)).toBe(1));
  await wait(10);
  await chen.news();
  // Read again ten seconds later, to catch a repeated ring. Lin is in the room and is not rung at
  // all.
  expect([rings(chen, voipGroupid), rings(lin, voipGroupid)]).toEqual([1, 0]);
  expect(await statusOf(id)).toBe(MeetingStatus.InProgress);
  await leaveTalk(lin);
  await lin.ask("meeting/cancelAppointment", { meetingId: id });
});

test("no reminder is sent for a time that was announced just before", async () => {
  // The reminder would be due 900 seconds before a beginning that is 600 seconds away, so its time
  // has passed at booking.
  const id = await book({ beginTime: now() + 600 });
  await wait(60);
  // Moves the beginning by the minute that has gone by. It is 600 seconds away again, still inside
  // the 900, and the card about the change has just told people the time.
  await lin.ask("meeting/updateAppointment", { ...appointment({ beginTime: now() + 600 }), meetingId: id });
  await wait(60);
  await chen.news();
  // The invitation and the change, but no card of kind 2, the reminder.
  expect(cardsOf(chen, id).map((card) => card.meetingAppoingType)).toEqual([1, 5]);
  await lin.ask("meeting/cancelAppointment", { meetingId: id });
});

test("two meetings that begin in the same minute are both announced", async () => {
  const ids = [await book(), await book({ topic: "评审" })];
  // Counts invitations to any room, because the two meetings have different ones.
  const before = chen.heard("voip/invite").length;
  await wait(3605);
  await vi.waitFor(() => expect(chen.heard("voip/invite")).toHaveLength(before + 2));
  for (const meetingId of ids) await lin.ask("meeting/cancelAppointment", { meetingId });
});

test("a meeting that nobody has joined ends as missed and rings nobody", async () => {
  const id = await book();
  const before = chen.heard("voip/invite").length;
  // One jump past both the beginning at 3600 and the end at 7200. Ringing for a meeting that is
  // already over would be useless.
  await wait(7300);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Timeout));
  await chen.news();
  expect(chen.heard("voip/invite")).toHaveLength(before);
});

test("entering by the card ends the ringing, and a missing creator does not end the meeting", async () => {
  const id = await book({ userIds: [CHEN, XU] });
  await wait(3605);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.ReadyToProgress));
  const { voipGroupid: roomId } = await detail(lin, id);
  expect((await enter(chen, id)).code).toBe(0);
  // Entering by the card must stop the ringing on Chen's side. Xu has not reacted and gets no such
  // event.
  await vi.waitFor(() => expect(chen.heard("voip/roomHasHandle")).toContainEqual({ roomId }));
  expect(xu.heard("voip/roomHasHandle")).not.toContainEqual({ roomId });

  // 7205 seconds after booking, five past the planned end. A meeting with somebody in it goes on,
  // even if its creator never came.
  await wait(3600);
  await lin.news();
  expect(await chen.ask("meeting/checkMeetingStatus")).toMatchObject({ message: "当前正在会议中" });
  await leaveTalk(chen);
  // The end has passed, so the departure of the last person finishes the meeting without the
  // creator. Before the end it would stay open, as a later test shows.
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Finished), 5000);
});

const kindsOf = (client: Client, id: string) => cardsOf(client, id).map((card) => card.meetingAppoingType);

test("when the creator comes late, people who missed the first ring are rung again, but not who declined", async () => {
  const id = await book({ userIds: [CHEN, XU] });
  await wait(3605);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.ReadyToProgress));
  const { voipGroupid: roomId } = await detail(lin, id);
  await vi.waitFor(() => expect(rings(xu, roomId)).toBe(1));
  // Chen declines while Lin and Xu leave the ring unanswered, which sets up the difference checked
  // below.
  await chen.ask("voip/rejectEnterVoipRoom", { roomId, reason: 1 });
  // Long enough for an unanswered ring to time out.
  await wait(46);
  for (const client of [lin, xu]) {
    await vi.waitFor(() => expect(client.heard("voip/roomInviteTimeOut")).toContainEqual({ roomId }));
  }
  await wait(240);
  await lin.news();
  // No card about the missed ring yet, because the creator has not come. The reminder is absent
  // too: the clock jumped over it and the beginning at once.
  expect([kindsOf(lin, id), kindsOf(xu, id)]).toEqual([[1], [1]]);

  await enter(lin, id);
  // The creator's arrival rings Xu a second time. Lin is inside and Chen has declined, so their
  // counts stay at one.
  await vi.waitFor(() => expect(rings(xu, roomId)).toBe(2));
  expect([rings(lin, roomId), rings(chen, roomId)]).toEqual([1, 1]);
  // Declining the ring does not shut Chen out.
  expect((await enter(chen, id)).code).toBe(0);
  await wait(46);
  // The second ring has run out as well, and now Xu gets the card of kind 3.
  await vi.waitFor(() => expect(kindsOf(xu, id)).toEqual([1, 3]));
  expect((await enter(xu, id)).code).toBe(0);
  for (const client of [lin, chen, xu]) await leaveTalk(client);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Finished), 5000);
});

test("a meeting can begin without its creator; people in a call get a message and are rung afterwards", async () => {
  const id = await book({ userIds: [CHEN, XU] });
  const calling = { conversationId: `S:${CHEN}_${ZHOU}` as ConversationId, userIds: [CHEN, ZHOU], roomId: 0 as const };
  const call = (await zhou.ask("voip/createVoipRoom", { ...calling, voipType: 0 })).roomId!;
  // Chen is in a call with Zhou when the meeting begins.
  await chen.ask("voip/enterVoipRoom", { roomId: call, reenter: false, deviceType: 64, isOpenVideo: false });
  await wait(3605);
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.ReadyToProgress));
  const { voipGroupid: roomId } = await detail(lin, id);
  await enter(xu, id);
  // Xu, who did not create the meeting, is enough to bring it into progress.
  expect((await detail(chen, id)).meetingStatus).toBe(MeetingStatus.InProgress);
  await wait(10);
  // During the call a card of kind 2 takes the place of the ring. The ring follows once Chen has
  // left the call.
  await vi.waitFor(() => expect(kindsOf(chen, id)).toEqual([1, 2]));
  expect(rings(chen, roomId)).toBe(0);
  await leaveTalk(chen);
  await vi.waitFor(() => expect(rings(chen, roomId)).toBe(1), 5000);
  await enter(chen, id);

  // They give up before the creator comes.
  for (const client of [chen, xu]) await leaveTalk(client);
  // Two people have met, but the creator was not there and the planned end is still ahead, so the
  // meeting stays open.
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.ReadyToProgress), 5000);
  await enter(lin, id);
  // Chen and Xu have each been rung once. Having been inside before does not spare them the second
  // ring when the creator arrives.
  await vi.waitFor(() => expect([rings(chen, roomId), rings(xu, roomId)]).toEqual([2, 2]));
  await leaveTalk(lin);
  // Lin was alone this time, yet the meeting finishes, because the others had been in it earlier.
  await vi.waitFor(async () => expect(await statusOf(id)).toBe(MeetingStatus.Finished), 5000);
  expect(kindsOf(chen, id)).toEqual([1, 2]);
});

test("a meeting that begins at once has the whole name of who began it", async () => {
  // Registered before the language changes, so that it is put back even if an expectation fails.
  onTestFinished(async () => void (await chen.ask("profile/setPreferedLanguage", { lang: "zh_CN" })));
  await chen.ask("profile/setPreferedLanguage", { lang: "en_US" });
  const { data } = await chen.ask("meeting/startImmediately", { isVideo: false, userIds: [LIN], mv_idlist: [] });
  // The topic is not sent with the request. The engine forms it from the name, in the language of
  // the person who begins.
  expect(data.topic).toBe("Meeting of Zhiyuan Chen");
  await enter(chen, data.meetingId);
  await leaveTalk(chen);
});

test("only the creator can change a meeting, and only members can read it", async () => {
  const id = await book();
  const asked = { ...appointment(), meetingId: id };
  // Chen is invited and Xu is a stranger. Neither may change, cancel or attach files.
  for (const client of [chen, xu]) {
    expect((await client.ask("meeting/updateAppointment", asked)).code).not.toBe(0);
    expect((await client.ask("meeting/cancelAppointment", { meetingId: id })).code).not.toBe(0);
    expect((await client.ask("meeting/updateMeetingAttach", { meeting_id: id, attach_list: [] })).code).not.toBe(0);
  }
  expect((await chen.ask("meeting/detail", { meeting_id: id })).code).toBe(0);
  for (const command of ["meeting/detail", "meeting/shareUrl"] as const) {
    // Both spellings of the id are sent because the two commands name the field differently. A
    // stranger gets empty data and no reason.
    expect(await xu.ask(command, { meeting_id: id, meetingid: id })).toEqual({ code: 1, data: {} });
  }
  expect((await enter(xu, id)).code).not.toBe(0);

  const { url_ptr } = (await chen.ask("meeting/shareUrl", { meetingid: id })).data;
  // The code is the last part of the shared address. Looking it up opens the meeting to Xu, who
  // was refused just before.
  const found = await xu.ask("meeting/fetchMeetingInfoByCode", { code: url_ptr.split("/").at(-1)! });
  expect(found.data).toEqual({ meetingId: id });
  expect((await detail(xu, id)).topic).toBe("周会");
  await chen.ask("meeting/operateAppointmentStatus", { status: 1, meetingId: id, isFromTovm: false });
  await xu.news();
  // From then on Xu also hears of changes, here of Chen's answer.
  expect(xu.heard("meeting/update")).toContainEqual({ meetingIdList: [id] });
});

test("somebody who was removed from a meeting can read it, but not answer, enter or invite", async () => {
  const id = await book();
  // An empty list removes Chen, the only person invited. Lin remains as the creator.
  await lin.ask("meeting/updateAppointment", { ...appointment({ userIds: [] }), meetingId: id });
  expect((await detail(chen, id)).topic).toBe("周会");
  for (const refused of [
    await chen.ask("meeting/operateAppointmentStatus", { status: 1, meetingId: id, isFromTovm: false }),
    await enter(chen, id),
    await chen.ask("meeting/shareUrl", { meetingid: id }),
    await chen.ask("message/meetingcard", { meetingid: id, conid: [], userid: [XU], type: "forward" }),
  ]) {
    // Unlike a stranger, a removed person is told the reason.
    expect(refused).toMatchObject({ code: 1, data: "你已被移出会议" });
  }
});

test("a meeting is shared with all chosen chats or, if one refuses it, with none", async () => {
  const id = await book();
  const created = await lin.ask("conversation/createConversation", { userIds: [LIN, CHEN, XU], conversationName: "" });
  const { conversationId } = created.data;
  const left = "R:20260101" as ConversationId;
  // The chat that refuses comes second. If the cards were sent one by one without undoing, the
  // first chat would already have its card by then.
  const shared = await lin.ask("message/meetingcard", {
    meetingid: id,
    conid: [conversationId, left],
    userid: [],
    type: "forward",
  });
  expect(shared.code).not.toBe(0);
  await xu.news();
  const cards = xu.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  // Xu is in the first chat but not invited to the meeting, so any card of it here would come from
  // the sharing.
  expect(cards.filter((message) => "meetingId" in message && message.meetingId === id)).toEqual([]);
});

test("the card of a meeting cannot be sent or forwarded by people", async () => {
  const id = await book();
  await lin.ask("message/meetingcard", { meetingid: id, conid: [], userid: [CHEN], type: "forward" });
  await chen.news();
  const received = chen.heard("message/receiveEnd").flatMap(({ messages }) => messages);
  const card = received.find((message) => "meetingId" in message && message.meetingId === id);
  expect(card).toMatchObject({ isForwardableMessage: false, isCombinedableMessage: false });
});

test("a file that has grown too large since it was chosen is refused", async () => {
  const file_path = join(organisation.folder, "录像.mp4");
  writeFileSync(file_path, "");
  // Stretches the empty file to 101 MiB without writing its content. The request still claims 9
  // bytes, so the refusal has to come from the size on disk.
  truncateSync(file_path, 101 * 1024 * 1024);
  const refused = await lin.ask("meeting/uploadAttachFile", { file_path, file_name: "录像.mp4", file_size: 9 });
  expect(refused).toMatchObject({ code: 1, data: "不可添加超过100M的文件" });
});

test("a meeting is refused with the name of somebody who has left since they were chosen, not since they were invited", async () => {
  const gone = "20000010" as UserId;
  // Invited while still a member of the organisation. The other meeting never included this
  // person.
  const invited = await book({ userIds: [gone] });
  const other = await book({ userIds: [CHEN] });
  // Read before the departure, for comparison with the name in the refusal.
  const { name } = (await lin.ask("profile/getUser", { userId: gone })).data;
  // Marks the person as having left directly in the organisation's database, through a handle of
  // its own that is closed before the commands run.
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE people SET status = 'left' WHERE id = ${gone}`);
  file.close();
  const chosen = appointment({ userIds: [CHEN, gone] });
  const refusal = { code: 1, message: `管理员已将${name}从单位中删除` };
  expect(await lin.ask("meeting/createAppointment", chosen)).toMatchObject(refusal);
  expect(await lin.ask("meeting/updateAppointment", { ...chosen, meetingId: other })).toMatchObject(refusal);
  // The same list of people passes here, because the person was already invited to this meeting.
  // Otherwise the creator could no longer change it without removing them.
  expect((await lin.ask("meeting/updateAppointment", { ...chosen, meetingId: invited })).code).toBe(0);
});

test("an attachment arrives whole, and a path in its name is ignored", async () => {
  const id = await book();
  const path = join(organisation.folder, "议程.txt");
  // Three characters of three bytes each in UTF-8, hence the size of 9 below.
  writeFileSync(path, "第一项");
  const { data: file } = await lin.ask("meeting/uploadAttachFile", {
    file_path: path,
    file_name: "../../议程.txt",
    file_size: 9,
  });
  expect(lin.heard("meeting/kelvo_uploadAttachFileProcess").at(-1)).toEqual({ file_path: path, percent: 100 });
  // Adds fields that matter only to the client's own display. They must be gone when Chen reads
  // the meeting.
  const noted = { ...file, file_id_tempt: path, fileStatus: "uploadFinish", percentage: 100 };
  await lin.ask("meeting/updateMeetingAttach", { meeting_id: id, attach_list: [noted] });
  await vi.waitFor(() => expect(cardsOf(chen, id).at(-1)?.meetingAppoingType).toBe(9));
  expect((await detail(chen, id)).attach_list).toEqual([file]);
  const { file_id } = file.tarnfile!;
  const { data } = await chen.ask("message/downloadFile", { fileId: file_id, fileName: "x", fileSize: 9 });
  // The download has to end up in the data folder of the person who asked for it.
  expect(data.fileLocalPath).toContain(chen.dataDir);
});

test("the first page of the list has the next meetings", async () => {
  const first = await book({ beginTime: now() + 10_000, endTime: now() + 20_000 });
  const second = await book({ beginTime: now() + 30_000, endTime: now() + 40_000 });
  const { data } = await lin.ask("meeting/list", { offset: 0, limit: 50, fetch_type: 2 });
  const places = [first, second].map((id) => data.meetings.findIndex(({ meetingId }) => meetingId === id));
  // The list runs from the latest beginning to the earliest, so the meeting 30,000 seconds ahead
  // stands before the one at 10,000.
  expect(places[0]).toBeGreaterThan(places[1]!);
  const page = await lin.ask("meeting/list", { offset: 0, limit: 1 });
  // A page of one holds the later meeting, and has_more tells that others follow. This relies on
  // no earlier test leaving a meeting that begins later still.
  expect(page.data).toMatchObject({ has_more: true, meetings: [{ meetingId: second }] });
});
