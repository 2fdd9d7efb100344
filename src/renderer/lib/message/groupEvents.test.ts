/*
 * Checks the sentences of groupEventLine as a reader would see them. Each event goes through read,
 * which loads a language, supplies a sender and joins the returned parts into one string. The
 * first table compares three languages, while the later tests read in simplified Chinese only. The
 * loaded language is shared by all calls, so every read loads its own before asking for a
 * sentence.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { GroupEvent } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { kMvCorpId } from "../../../common/codes/user.ts";
import { loadTranslations } from "../translator.ts";
import { groupEventLine } from "./groupEvents.ts";

/**
 * Stands in for the view, which looks up names by id. Person 7 is the viewer, whose entry would
 * show up in a text if he were named and not addressed as 你.
 */
const NAMES: Record<string, string> = { 1: "王芳", 2: "Bob", 3: "李雷", 4: "Eve", 7: "me" };
/**
 * People of the company "own" are colleagues of this viewer, so their company is not expected in
 * the sentences.
 */
const viewer = { user: { userId: "7", corpanyId: "own" } as Partial<UserRecord>, isEnglishNameFirst: false };
/**
 * The creator is 1 and not the viewer; the row about the owner further down replaces this.
 */
const internal = { conversationId: "R:1", externalType: "none", creatorId: "1", flag: 0 } as ConversationRecord;
const external = { ...internal, externalType: "outerConv" } as ConversationRecord;

/**
 * All ids given share one company: from("own", "Own", "7", "3") gives two entries, for 7 and for
 * 3.
 */
const from = (corpanyId: string, corpanyName: string, ...ids: string[]) =>
  ids.map((userId) => ({ userId, corpanyId, corpanyName }));
/**
 * A cmdType of 0 adds the listed people as administrators, and 1 stands for a removal here.
 */
const admins = (cmdType: number, masterId: string, ...adminList: string[]) => ({
  contentType: 1043,
  modifyAdminInfo: { cmdType, masterId, adminList },
});

/**
 * The event is spread after the default sender "1", so a row can name another sender, as the first
 * one does with 7.
 */
async function read(event: object, conversation: ConversationRecord, lang = "zh_CN"): Promise<string> {
  await loadTranslations(`?lang=${lang}`);
  const parts = groupEventLine({ sender: "1", ...event } as GroupEvent, conversation, viewer);
  // An id without a name is printed as it is, which the test with twenty-five people relies on.
  return parts.map((part) => (typeof part === "string" ? part : (NAMES[part.userId] ?? part.userId))).join("");
}

beforeAll(() => vi.stubGlobal("document", { documentElement: {} }));
afterAll(() => loadTranslations("?lang=zh_CN"));

// In the second row the viewer is invited first, yet comes last, after 和. In the third, person 3
// is both invitee and origin, so he is named only as the partner of the old chat. In the fourth,
// people are sorted by company name in descending order, which puts South before Own.
test.each<[event: object, conversation: ConversationRecord, zh_CN: string, zh_HK: string, en_US: string]>([
  [
    { contentType: 1002, sender: "7", invitees: "2;3" },
    internal,
    "你邀请Bob、李雷加入了群聊",
    "你邀請Bob、李雷加入了群聊",
    "You invited Bob, 李雷 to the group",
  ],
  [
    { contentType: 1002, invitees: "7;2;3" },
    internal,
    "王芳邀请Bob、李雷和你加入了群聊",
    "王芳邀請Bob、李雷和你加入了群聊",
    "王芳 invited Bob, 李雷 and you to the group",
  ],
  [
    { contentType: 1006, invitees: "3;2", originUidOfSConv: "3" },
    internal,
    "王芳邀请Bob加入了和李雷的聊天",
    "王芳邀請Bob加入了和李雷的聊天",
    "王芳 invited Bob to the chat with 李雷",
  ],
  [
    {
      contentType: 1006,
      senderCorpanyId: "n",
      senderCorpanyName: "North",
      inviteeCorps: [...from("own", "Own", "7", "3"), ...from("s", "South", "2", "4")],
    },
    external,
    "来自North的王芳邀请来自South的Bob、来自South的Eve、李雷和你加入了外部群聊",
    "來自North的王芳邀請來自South的Bob、來自South的Eve、李雷和你加入了外部群聊",
    "王芳 from North invited Bob from South, Eve from South, 李雷 and you to the external group",
  ],
  [
    { contentType: 1002, conversationInviteType: 2, inviteeCorps: from("own", "Own", "7") },
    external,
    "你通过扫描二维码加入了外部群聊",
    "你透過掃描二維碼加入了外部群聊",
    "You joined the external group by QR code",
  ],
  [
    { contentType: 1002, conversationInviteType: 2, inviteeCorps: from(kMvCorpId, "", "2") },
    external,
    "来自Mivora的Bob通过扫描王芳分享的二维码加入了外部群聊",
    "來自Mivora的Bob透過掃描王芳分享的二維碼加入了外部群聊",
    "Bob from Mivora joined the external group by the QR code that 王芳 shared",
  ],
  [
    { contentType: 1003, inviteeCorps: from("own", "Own", "2") },
    internal,
    "王芳将Bob移出了群聊",
    "王芳將Bob移出了群聊",
    "王芳 removed Bob from the group",
  ],
  [
    admins(0, "1", "2", "7"),
    internal,
    "你已被群主王芳设置为群管理员",
    "你已被群主王芳設定為群管理員",
    "Group owner 王芳 gave you administrator rights",
  ],
])("the text of the group event %j", async (event, conversation, ...expected) => {
  // The languages are read in turn, because parallel reads would replace each other's loaded
  // language.
  const sentences = [];
  for (const lang of ["zh_CN", "zh_HK", "en_US"]) sentences.push(await read(event, conversation, lang));
  expect(sentences).toEqual(expected);
});

// The row with placeholders proves that names are put in after the text has been split: a company
// called {a}{b} stays plain text and is not filled in again.
test.each<[what: string, event: object, conversation: ConversationRecord, expected: string]>([
  [
    "the other person of the old chat reads",
    { contentType: 1006, invitees: "2", originUidOfSConv: "7" },
    internal,
    "王芳邀请Bob加入了群聊",
  ],
  [
    "joined by code",
    { contentType: 1002, conversationInviteType: 2, invitees: "2" },
    internal,
    "Bob通过扫描二维码加入了群聊",
  ],
  ["joined by a web page", { contentType: 1002, conversationInviteType: 1, invitees: "2" }, external, ""],
  ["nobody", { contentType: 1002, invitees: "" }, internal, ""],
  ["the owner reads", admins(0, "7", "2", "3"), internal, "已将Bob、李雷添加为群管理员"],
  ["others read", admins(1, "1", "2", "3"), external, "Bob和李雷从群管理员中被移除"],
  [
    "a name made of placeholders",
    { contentType: 1003, inviteeCorps: from("s", "{a}{b}", "2") },
    external,
    "王芳将来自{a}{b}的Bob移出了外部群聊",
  ],
])("the text of an event in an external group: %s", async (_, event, conversation, expected) => {
  expect(await read(event, conversation)).toBe(expected);
});

// The ids run from u10 to u34. With a limit of twenty, u10 to u29 are listed and 等 stands for the
// other five.
test("of many people only the first twenty are named", async () => {
  const ids = Array.from({ length: 25 }, (_, at) => `u${at + 10}`);
  const sentence = await read({ contentType: 1002, invitees: ids.join(";") }, internal);
  expect(sentence).toBe(`王芳邀请${ids.slice(0, 20).join("、")}等加入了群聊`);
});

// Only the first row gets the company in front. Each other row changes one condition that prevents
// it: the person's company, the kind of group, or the owner.
test.each([
  ["a member", internal, "5", "North的muted"],
  ["a colleague", internal, "own", "muted"],
  ["a member of a department's group", { ...internal, flag: 32 }, "5", "muted"],
  ["the owner", { ...internal, creatorId: "7" } as ConversationRecord, "5", "muted"],
])("a message about somebody of another company, read by %s", async (_, conversation, company, expected) => {
  // Tips nest people under the users of a company, whereas the other events list the people
  // directly.
  const tip = { contentType: 1022, controlContent: "muted", inviteeCorps: [{ users: from(company, "North", "1") }] };
  expect(await read(tip, conversation)).toBe(expected);
});
