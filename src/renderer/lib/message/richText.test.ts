/*
 * Follows the text of messages from rich items to markup and plain text, back again, and on to the
 * short texts for recalls, forwarded records, titles and events. The cases share a viewer, a group
 * and the global user pool, which is filled before each test. The conversation cache and the
 * locale are global too, so a test that needs them in a certain state sets them itself.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageForwardedMessage, PageMessage, RichTextItem } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { conversation_cache } from "../conversationCache.ts";
import { buildBriefForForwardMsgs, getForwardMsgTitle } from "../messageAccess/briefs.ts";
import { i18n } from "../translator.ts";
import { userPool } from "../userPool.ts";
import { getControlContent } from "./controlText.ts";
import { getEmotionStrFromHtmlStr } from "./emotions.ts";
import { getAtagContent, slice } from "./plainText.ts";
import { generateRevokeContent } from "./revokeText.ts";
import { postProcessRichMessage } from "./richText.ts";

const viewer = { user: { userId: "7" as UserId, name: "Ann" }, isEnglishNameFirst: false };
/**
 * The nickname of member 9 looks like a tag and differs from the pool's name Cid. A mention of 9
 * therefore shows both that the nickname wins and that it is escaped in markup.
 */
const group = {
  conversationId: "R:1",
  name: "Team",
  externalType: "none",
  flag: 0,
  memberList: [{ userId: "9", nickName: "<i>Boss" }],
} as ConversationRecord;

beforeEach(() => {
  vi.stubGlobal("screen", { width: 1920 });
  vi.stubGlobal("devicePixelRatio", 1);
  // User 5 is not among them; a test that needs this user in the pool adds the record itself.
  for (const [userId, name] of Object.entries({ 8: "Bob", 9: "Cid" })) userPool.set({ userId, name } as UserRecord);
});

// The last two columns are the expected markup and plain text. Plain text keeps the characters as
// they were sent, while markup escapes them or puts pictures in their place. A name in brackets
// that is no known face stays text, and so does the thumb with a skin tone.
test.each<[what: string, items: RichTextItem[], msgStr: string, originalStr: string]>([
  ["markup typed in", [{ text: "<img onerror=x>" }], "&lt;img onerror=x&gt;", "<img onerror=x>"],
  [
    "a face",
    [{ emotion: "[微笑]" }],
    '<img class="message_item_emotion" src="static/image/emotion/pindo/1.png">',
    "[微笑]",
  ],
  [
    "a face of old clients",
    [{ emotion: "[呲牙]" }],
    '<img class="message_item_emotion" src="static/image/emotion/pindo/13_old.png">',
    "[呲牙]",
  ],
  ["no face", [{ emotion: "[<b>]" }], "[&lt;b&gt;]", "[<b>]"],
  [
    "emoji in a text",
    [{ text: "a😀👍🏽" }],
    'a<img class="message_item_emotion_emoji" src="static/image/emotion/emoji/3.png">👍🏽',
    "a😀👍🏽",
  ],
  ["a mention", [{ atUserId: "9" as UserId }], "@&lt;i&gt;Boss ", "@<i>Boss "],
  ["everybody", [{ atUserId: "0" }, { text: "hi" }], "@所有人 hi", "@所有人 hi"],
])("the markup and plain text of a message: %s", async (_, richMessage, msgStr, originalStr) => {
  // The mentions are in the result as well, but toMatchObject compares just the two texts named
  // here.
  expect(await postProcessRichMessage({ richMessage }, group, viewer)).toMatchObject({ msgStr, originalStr });
});

test("markup is converted back into the sent text", async () => {
  const richMessage = [{ text: "a😀" }, { emotion: "[OK]" }, { text: "b" }];
  const { msgStr } = await postProcessRichMessage({ richMessage }, group, viewer);
  // Pictures of emoji have to come back as the character, and pictures of faces as their name in
  // brackets.
  expect(getEmotionStrFromHtmlStr(msgStr)).toBe("a😀[OK]b");
});

// Eve has no sendUser, so her name is taken from senderName. The last row needs both isExternal
// and a company name to get its prefix.
test.each<[what: string, message: Partial<PageMessage>, expected: string]>([
  ["her own", { sender: viewer.user.userId }, "你撤回了一条消息"],
  ["somebody who is not known", { sender: "5" as UserId, senderName: "Eve" }, "Eve撤回了一条消息"],
  ["a member", { sender: "8" as UserId, sendUser: { userId: "8" as UserId, name: "Bob" } }, "Bob撤回了一条消息"],
  [
    "somebody from another company",
    { sender: "8" as UserId, sendUser: { name: "Bob", isExternal: true, externalCompanyName: "North" } },
    "来自North的Bob撤回了一条消息",
  ],
])("the text of a recalled message: %s", (_, message, expected) => {
  // The name is looked up through the cached conversation. Without this entry, the rows that have
  // no senderName would lose the name.
  conversation_cache.setConv(group);
  expect(generateRevokeContent({ conversationId: group.conversationId, ...message }, viewer)).toBe(expected);
});

test("the short text of a forwarded record", async () => {
  // The author is given in different fields: `sender`, `uin` or `from`. Only 9 has a nickname in
  // the group, which replaces Cid in the second line.
  const messages = [
    { type: 0, sender: "8", richMessage: [{ atUserId: "9" }, { text: "1 < 2" }] },
    { type: 3, sender: "9", name: "a.txt", showConvNickName: true },
    { type: 36, uin: "8" },
    { type: 9999, from: "Eve" },
    { type: 0 },
  ] as PageForwardedMessage[];
  const record = { forwardMessage: { title: "", count: 5, isShareHistory: false, messages } };
  userPool.set({ userId: "5" as UserId, name: "Eve" } as UserRecord);
  // Five messages go in and four lines come out, as `most` is 4. The content is plain text, so
  // neither the nickname nor "1 < 2" is escaped.
  expect(await buildBriefForForwardMsgs(record, viewer, { most: 4, conversation: group })).toEqual([
    { from: "Bob", content: "@<i>Boss 1 < 2" },
    { from: "<i>Boss", content: "[文件]a.txt" },
    { from: "Bob", content: "[历史消息]" },
    { from: "Eve", content: "[暂不支持的消息类型]" },
  ]);
});

// The group's own name Team does not appear in its title. A chat of two names both people, and a
// conversation without a name gets the bare title.
test.each([
  [group, "群聊的聊天记录"],
  [{ ...group, conversationId: "S:7_8", name: "Ann" } as ConversationRecord, "Ann和Bob的聊天记录"],
  [{ ...group, conversationId: "O:5", name: "" } as ConversationRecord, "聊天记录"],
])("the title of a chat's record is %s", (conversation, expected) => {
  expect(getForwardMsgTitle(conversation, { name: "Bob" })).toBe(expected);
});

test("in English that title names people in letters that its readers know", () => {
  userPool.set({ userId: "7" as UserId, name: "安", englishName: "Ann" } as UserRecord);
  const memberList = [{ userId: "7" }, { userId: "8" }];
  const conversation = { ...group, conversationId: "S:7_8", name: "安", memberList } as ConversationRecord;
  i18n.locale = "en_US";
  // The locale outlives this test, so it is put back even if the expectation fails. Otherwise
  // later tests would get English texts.
  onTestFinished(() => {
    i18n.locale = "zh_CN";
  });
  // The pattern checks the names and their order but leaves the wording of the translation open.
  expect(getForwardMsgTitle(conversation, { userId: "8" as UserId, name: "鲍勃", englishName: "Bob" })).toMatch(
    /Ann.*Bob/,
  );
});

// The chat column drops the part that can be clicked, while the history column keeps it inside a
// span.
test.each<[what: string, message: Partial<PageMessage>, chat: string, history: string]>([
  ["text", { contentType: 1001, controlContent: "a & b" }, "a & b", "a & b"],
  [
    "with a link",
    { contentType: 1011, linkText: "Muted. <a href=x>Why?</a>" },
    "Muted. ",
    '<span class="message_item__control_detail">Why?</span>',
  ],
  [
    "permission to chat",
    { contentType: 1090, controlContent: "请收藏联系人" },
    "",
    '请<span class="message_item__control_detail_highLight_history">收藏联系人</span>',
  ],
])("the text of an event: %s", (_, message, chat, history) => {
  // The order of false and true matches the columns: first the text in the chat, then the one in
  // the history.
  expect([false, true].map((isHistory) => getControlContent(message, isHistory))).toEqual([chat, history]);
});

test("links of applications become plain text, and texts are cut by width", () => {
  // Both kinds of quotes are understood. An empty address adds no brackets, and the break becomes
  // a line feed.
  expect(getAtagContent(`<a class="x" href='http://a?b'>see</a> and <a href="">this</a><br>`)).toBe(
    "see[http://a?b] and this\n",
  );
  const begun = performance.now();
  // None of the 400 opened tags is ever closed. A pattern that looked for tag and address together
  // would try each opening against thousands of href pieces, and the time would multiply.
  getAtagContent("<a href= ".repeat(400) + "href= ".repeat(4000));
  expect(performance.now() - begun).toBeLessThan(1000);
  // With width 3, 中 fills 2, which is still too little, so 文 is added and the result has width 4.
  // The face is two code units but is added whole, because slice goes through the text by
  // characters.
  expect([slice("中文字", 3), slice("中文字", 4), slice("ab😀c", 3)]).toEqual(["中文", "中文", "ab😀"]);
});
