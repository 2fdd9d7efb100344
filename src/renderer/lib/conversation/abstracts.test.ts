/*
 * Checks the one-line text of messages against tables of cases. Each case names only the fields
 * that matter, and these are laid over a default message that user 8 sends in the chat with user
 * 7, the viewer. The first table compares the text alone; the second compares the whole result for
 * different places in which the line is shown. The remaining tests cover member changes and the
 * English wording, which needs translations that are loaded for one test and put back afterwards.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { MessageFlag } from "../../../common/codes/message.ts";
import { conversation_cache } from "../conversationCache.ts";
import { loadTranslations } from "../translator.ts";
import { userPool } from "../userPool.ts";
import { getMessageAbstract } from "./abstracts.ts";

const viewer = { user: { userId: "7" as UserId, name: "Ann" }, isEnglishNameFirst: false };
/**
 * The case's fields are spread last and so win over the defaults. The messageId has to be there,
 * as a message without one gives an empty result.
 */
const message = (fields: object) =>
  ({ messageId: "1", conversationId: "S:7_8", sender: "8", contentType: 0, flag: 0, ...fields }) as PageMessage;
const text = (words: string) => ({ richMessage: [{ text: words }] });
const mention = (atUserId: string) => ({ conversationId: "R:1", richMessage: [{ atUserId }, { text: "hi" }] });
const conversation = (conversationId: string, fields = {}) => ({ conversationId, ...fields }) as ConversationRecord;
/**
 * Answers seconds, in local time, so that the expected "14:30" holds in whatever time zone the
 * tests run. Months count from 0, so 2 is March.
 */
const today = (hour: number, minutes: number) => new Date(2026, 2, 4, hour, minutes).getTime() / 1000;
/**
 * The creator is not the viewer, so the invitation reads "Cid邀请你…". The case for her own booking
 * sets creatorId to "7".
 */
const meeting = {
  contentType: 95,
  theme: "周会",
  creatorId: "9",
  creator: "Cid",
  sendTime: today(14, 15),
  meetingBeginTime: today(14, 30),
};
/**
 * Holds just the flag: a case can spread it over a message that still has its words, and the
 * expected text must not show them.
 */
const revoked = { flag: MessageFlag.kIsRevoke };

// The caches are shared by the whole module, so the conversations are emptied and filled anew
// before each test.
beforeEach(() => {
  conversation_cache.reset();
  // User 9 has the nickname "Boss" here and the name "Cid" in the pool, so a result tells which of
  // the two was taken.
  conversation_cache.setConv(conversation("R:1", { name: "Team", memberList: [{ userId: "9", nickName: "Boss" }] }));
  for (const user of [viewer.user, { userId: "9", name: "Cid" }]) userPool.set(user as UserRecord);
});

// These cases run without a place, and except for the application's link they are in the single
// chat. Type 221 appears twice, because isSaasMessage alone decides between "[a.txt]" and the text
// for unsupported kinds. Type 601 lacks the field its rule reads and gives an empty text, while
// 9999 has no rule and gives the unsupported text.
test.each<[what: string, fields: object, expected: string]>([
  ["markup typed in", text("<b>&amp;"), "<b>&amp;"],
  ["emoji", text("👍 👩‍👩‍👧 ©"), "[表情] 👩‍👩‍👧 ©"],
  ["a face", { richMessage: [{ emotion: "[微笑]" }] }, "[微笑]"],
  ["a notice", { ...text("x"), flag: MessageFlag.kRoomNotice }, "[群公告]x"],
  ["an application's link", { ...text('<a href="http://a">see</a><br/>x'), conversationId: "O:5" }, "see\nx"],
  ["a picture", { contentType: 14 }, "[图片]"],
  ["a file", { contentType: 3, name: "<i>.txt" }, "[<i>.txt]"],
  ["a drive file", { contentType: 221, cabora: { storeId: "1" }, name: "a.txt" }, "[a.txt]"],
  [
    "a drive file of the cloud service",
    { contentType: 221, cabora: { storeId: "1" }, isSaasMessage: true },
    "[暂不支持此消息类型]",
  ],
  ["a link", { contentType: 13, title: "a" }, "[链接]a"],
  ["a table", { contentType: 13, title: "a", notaro: { documentType: 1 } }, "[表格]a"],
  ["a sticker", { contentType: 29 }, "[自定义表情]"],
  ["old messages for new members", { contentType: 4, forwardMessage: { isShareHistory: true } }, "[历史消息]"],
  ["a card without the field that is read", { contentType: 601 }, ""],
  ["a call", { contentType: 40, word: "Missed" }, "Missed"],
  ["a missed call", { contentType: 40, word: "对方已取消", recordType: 1, inviteType: 2 }, "[语音通话]对方已取消"],
  ["a refused video call", { contentType: 40, word: "已拒绝", recordType: 2, inviteType: 1 }, "[视频通话]已拒绝"],
  [
    "a call that was taken",
    { contentType: 40, word: "通话时长 00:03", recordType: 5, inviteType: 2 },
    "通话时长 00:03",
  ],
  ["a meeting that she has booked", { ...meeting, meetingAppoingType: 1, creatorId: "7" }, "你预约了语音会议：周会"],
  ["another one", { ...meeting, meetingAppoingType: 1 }, "Cid邀请你参加语音会议：周会"],
  ["the reminder of one", { ...meeting, meetingAppoingType: 2 }, "14:30开始：周会"],
  ["one that was missed", { ...meeting, contentType: 96, meetingAppoingType: 3 }, "未接听：周会"],
  ["one that is cancelled", { ...meeting, meetingAppoingType: 4 }, "已取消：周会"],
  ["one with a title of its own", { ...meeting, meetingTitle: "例会" }, "例会"],
  ["an event", { contentType: 1001, controlContent: "Renamed" }, "Renamed"],
  ["a notice of the service", { contentType: 502, content: "<div>New<br> number</div>" }, "New number"],
  ["a red packet", { contentType: 26 }, "[红包]"],
  ["a kind from the future", { contentType: 9999 }, "[暂不支持此消息类型]"],
  ["something revoked", { ...text("x"), ...revoked }, "撤回了一条消息"],
  ["something she revoked", { ...revoked, sender: "7" }, "你撤回了一条消息"],
])("the short text of a message: %s", async (_, fields, expected) => {
  expect((await getMessageAbstract(message(fields), viewer)).text).toBe(expected);
});

// In group R:1 a message from 8 gives userid "8" and "：x", while the viewer's own gives just "x".
// In the folder Y:11002 her own message is named too, with userid "7" and the colon.
test.each<[what: string, fields: object, place: Parameters<typeof getMessageAbstract>[2], expected: object]>([
  ["a group", { conversationId: "R:1", ...text("x") }, {}, { userid: "8", text: "：x" }],
  ["a group, her own", { conversationId: "R:1", ...text("x"), sender: "7" }, {}, { text: "x" }],
  ["a group, revoked", { conversationId: "R:1", ...revoked }, {}, { userid: "8", text: "撤回了一条消息" }],
  ["search hits", { conversationId: "R:1", ...text("x") }, { isSearchHit: true }, { userid: "8", text: "x" }],
  ["a group, by nickname", mention("9"), {}, { userid: "8", text: "：@Boss hi" }],
  ["a group, to her", mention("7"), {}, { userid: "8", text: "：@Ann hi" }],
  ["a notice, to her", mention("7"), { isNotification: true }, { userid: "8", text: "@ 了我" }],
  ["a notice, to all", mention("0"), { isNotification: true }, { userid: "8", text: "@ 了所有人" }],
  ["a chat, unheard", { contentType: 9, hasRead: 0 }, {}, { text: "[语音]", isUnheard: true }],
  ["a chat, heard", { contentType: 9, hasRead: 1 }, {}, { text: "[语音]" }],
  ["a notice, unheard", { contentType: 9, hasRead: 0 }, { isNotification: true }, { text: "[语音]" }],
  [
    "the folder of other companies, a group",
    { conversationId: "R:1", ...text("x"), sender: "7" },
    { conversation: conversation("Y:11002") },
    { showConvName: "[Team]", userid: "7", text: "：x" },
  ],
  [
    "the folder of other companies, a group that is not known",
    { conversationId: "R:2", contentType: 1001, controlContent: "Renamed" },
    { conversation: conversation("Y:11002") },
    { showConvName: "[群聊]", text: "Renamed" },
  ],
  [
    "the folder of other companies, a chat",
    text("x"),
    { conversation: conversation("Y:11002") },
    { userid: "8", text: "：x" },
  ],
  [
    "the folder of applications",
    { conversationId: "O:5", ...text("x") },
    { conversation: conversation("HIDDEN_APP_CONVERGE") },
    { showConvName: "应用提醒：", text: "x" },
  ],
])("the short text of a message in %s", async (_, fields, place, expected) => {
  // toEqual passes over keys that are undefined but fails on extra ones with a value, so a row
  // without userid also checks that nobody is named.
  expect(await getMessageAbstract(message(fields), viewer, place)).toEqual(expected);
});

test("a change of members is shown by views that can show names", async () => {
  const event = { conversationId: "R:1", contentType: 1002, invitees: "9", conversationInvite: 2 };
  const abstract = await getMessageAbstract(message(event), viewer);
  // conversationInvite comes back as conversationInviteType. toMatchObject leaves room for the
  // other fields that are copied along.
  expect(abstract).toMatchObject({ showInviteControlMessage: true, msg: { invitees: "9", conversationInviteType: 2 } });
});

/**
 * Must be called from inside a running test, because onTestFinished attaches the return to Chinese
 * to that test. Without it the tests that follow would get English texts.
 */
async function inEnglish(): Promise<void> {
  // There is no page here, so a document with a bare documentElement takes its place before the
  // translations load.
  vi.stubGlobal("document", { documentElement: {} });
  await loadTranslations("?lang=en_US");
  onTestFinished(() => loadTranslations("?lang=zh_CN"));
}

test("in English, faces are shown as coloured signs, but typed brackets stay", async () => {
  await inEnglish();
  // The first item is typed text and keeps its brackets; the other two are chosen faces and become
  // signs.
  const richMessage = [{ text: "[OK]" }, { emotion: "[OK]" }, { emotion: "[胜利]" }];
  expect((await getMessageAbstract(message({ richMessage }), viewer)).text).toBe("[OK]👌✌\uFE0F");
});

test("in English, a blank stands between a group of other companies and what was said there", async () => {
  await inEnglish();
  const place = { conversation: conversation("Y:11002") };
  const { showConvName } = await getMessageAbstract(message({ conversationId: "R:1", ...text("x") }), viewer, place);
  // The blank comes from the English pattern for a name and an empty second part; in Chinese the
  // same call gives "[Team]".
  expect(showConvName).toBe("[Team] ");
});
