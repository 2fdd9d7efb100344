/*
 * Checks how sample colleagues answer, which people count as able to speak, and when they start
 * talks of their own. The first two tests go through a signed-in client, `lin`, and look into the
 * same organisation through a second handle, `file`. The third calls `letColleaguesTalk` directly
 * on fake time, and the last needs only `replyTo`. Data is shared and never reset, so order
 * counts: CHEN answers in the first test, but signs in during the second and is silent from then
 * on.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { ContentType } from "../../common/codes/message.ts";
import { PresenceCode } from "../../common/codes/user.ts";
import { singleChatOf } from "../../common/conversationKind.ts";
import type { Context } from "../context.ts";
import type { RoomId } from "../conversation/rooms.ts";
import { seatPeople } from "../conversation/seats.ts";
import { type Organisation, openOrganisation } from "../data/organisation.ts";
import { setPresence } from "../profile/presence.ts";
import { newSession, type Session } from "../profile/session.ts";
import { type Client, createOrganisation, PASSWORD } from "../testing/client.ts";
import { newBrowser } from "../testing/webBrowser.ts";
import { letColleaguesTalk, speakersIn } from "./colleagues.ts";
import { replyTo } from "./replies.ts";

const organisation = createOrganisation();
const [LIN, CHEN, TANG] = ["20000001", "20000002", "20000009"] as [UserId, UserId, UserId];
const WITH_CHEN = `S:${LIN}_${CHEN}` as ConversationId;
let lin: Client;
let file: Organisation;

beforeAll(async () => {
  lin = await organisation.client("lin");
  await lin.signIn("linxiaoyu");
  file = openOrganisation(organisation.file);
});

// Runs after a failed test too, so the fake timers of one test cannot stall the real waits of
// another.
afterEach(() => void vi.useRealTimers());

afterAll(() => {
  file.close();
  return organisation.close();
});

const say = (conversationId: ConversationId, content: string) =>
  lin.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content }] });
const heard = () => lin.heard("message/receiveEnd").flatMap(({ messages }) => messages);

test("in tests, sample colleagues do nothing until they are switched on, then read, type and answer", async () => {
  const { data } = await say(WITH_CHEN, "在吗？");
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(heard()).toEqual([]);

  await lin.ask("debug/wakeColleagues");
  await say(WITH_CHEN, "Thanks!");
  await say("O:3001" as ConversationId, "陈志远是谁？");

  await vi.waitFor(() => expect(heard()).toHaveLength(2), 6000);
  expect(JSON.stringify(heard().find(({ conversationId }) => conversationId === "O:3001"))).toContain("平台架构师");
  expect(heard().find(({ sender }) => sender === CHEN)).toMatchObject({ richMessage: [{ text: "You're welcome!" }] });
  // One pair for one line of reply. The assistant's answer adds none, because `answerAsColleagues`
  // returns for it before any typing is told.
  expect(lin.heard("conversation/memberTypingStatusDidChange").map(({ typeStatus }) => typeStatus)).toEqual([1, 0]);
  // This is the message sent before the switch. CHEN marks up to 20 unread messages of the room at
  // once, so answering the later one confirms this one as well.
  const { messages } = (await lin.ask("message/getMessages", { messageIds: [data.messageId] })).data;
  expect(messages).toMatchObject([{ readCount: 1, unreadCount: 0 }]);
});

test("only made-up people speak by themselves, and nobody does where a second real person is", async () => {
  const room = (name: string) => file.row<{ id: RoomId }>`SELECT id FROM rooms WHERE name = ${name}`!.id;
  const [department, lunch, withTang] = [
    room("信息化部"),
    room("午饭去哪吃"),
    singleChatOf(LIN, TANG) as string as RoomId,
  ];
  // Counts in the order department, lunch group, single chat with TANG. One real person among the
  // others turns a count to 0, not down by one.
  const speakers = () => [department, lunch, withTang].map((chat) => speakersIn(file, chat, LIN).length);
  const rename = (name: string) =>
    file.commit((change) => change.run`UPDATE people SET name = ${name} WHERE id = ${TANG}`);
  expect(speakers()).toEqual([14, 4, 1]);

  const chen = await organisation.signedIn("chenzhiyuan");
  // Signing out changes nothing: the device stays known, so the department remains silent.
  await chen.ask("profile/logout");
  expect(speakers()).toEqual([0, 4, 1]);
  const readings = () => file.row<{ count: number }>`SELECT count(*) AS count FROM events WHERE kind = 'messagesRead'`;
  const before = readings();
  await lin.ask("debug/wakeColleagues");
  await say(WITH_CHEN, "在吗？");
  // Reading would come after 900 ms, so by now an event would have been counted.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(readings()).toEqual(before);
  rename("唐宁");
  expect(speakers()).toEqual([0, 0, 0]);
  rename("唐雨桐");
  file.commit((change) => {
    // The new row gets no `made_up_name`, so this person counts as real and silences the lunch
    // group.
    change.run`INSERT INTO people (id, company, name) SELECT '77', company, '新同事' FROM people WHERE id = ${LIN}`;
    seatPeople(change, lunch, ["77" as UserId]);
  });
  expect(speakers()).toEqual([0, 0, 1]);

  const browser = newBrowser();
  const { data } = await lin.ask("profile/replaceAdminIpOrDomain", { url: "http://news.server.invalid/" });
  const { at } = await browser.open(data.url);
  await browser.open(at, { account: "tangyutong", password: PASSWORD });
  expect(speakers()).toEqual([0, 0, 0]);
});

test("sample colleagues begin to talk only while somebody is there to read it", async () => {
  vi.useFakeTimers();
  const session: Session = { ...newSession({ hasLiveColleagues: true }), userId: LIN, fingerprint: "its own" };
  const said = () => file.row<{ count: number }>`SELECT count(*) AS count FROM messages`!.count;
  const before = said();
  const passes = async (status: PresenceCode) => {
    file.commit((change) => setPresence(change, LIN, status));
    // Ten minutes cover two pauses of four minutes, so presence is looked at at least twice for
    // each status.
    await vi.advanceTimersByTimeAsync(10 * 60_000);
  };
  // Not awaited here, since it loops until the session ends. Fake timers must already be on, or
  // its first pause would run in real time.
  const talk = letColleaguesTalk({ session, organisation: file, me: LIN } as Context);

  await passes(PresenceCode.away);
  expect(said()).toBe(before);
  await passes(PresenceCode.online);
  expect(said()).toBeGreaterThan(before);

  // The loop notices this only after its current pause, at most four minutes, so time has to
  // advance before `talk` is awaited.
  session.userId = undefined;
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  await talk;
});

test.each([
  ["接口什么时候好？", "我看一下，稍等"],
  ["辛苦了", "不客气 [微笑]"],
  ["Is it ready?", "Let me check, one moment."],
])("to %s a sample colleague answers %s", (text, reply) => {
  expect(replyTo({ contentType: ContentType.TEXT, richMessage: [{ text }] })[0]).toBe(reply);
});
