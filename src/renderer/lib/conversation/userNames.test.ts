/*
 * Checks which of a person's names is shown: on lists, on cards, in groups, in mentions and for
 * the sender of a message. Nearly all cases vary one person, ANN, by spreading a few changed
 * fields over her record, and compare the result with the English name first and not first, or in
 * two languages. The user pool and the locale are shared module state, so they are put back around
 * each test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { RoomFlag } from "../../../common/codes/conversation.ts";
import { i18n } from "../translator.ts";
import { userPool } from "../userPool.ts";
import * as names from "./userNames.ts";

const ANN = { userId: "7" as UserId, name: "安", englishName: "Ann" };
const off = { isEnglishNameFirst: false };
const on = { isEnglishNameFirst: true };

beforeEach(() => userPool.clear());
afterEach(() => {
  userPool.clear();
  i18n.locale = "zh_CN";
});

// People of another company get a single name, so the order makes no difference to them. A real
// name with an asterisk counts as masked and is passed over: "*妮" gives way to the name "安".
test.each<[what: string, user: Partial<UserRecord>, off: string, on: string]>([
  ["both names", {}, "安(Ann)", "Ann(安)"],
  ["no English name", { englishName: "" }, "安", "安"],
  ["an English name only", { name: "" }, "Ann", "Ann"],
  ["a hidden English name", { isHideEnglishName: true }, "安", "安"],
  ["the viewer's own name for her", { remarkName: "Sis" }, "Sis", "Sis"],
  ["another company", { isExternal: true, realName: "安妮" }, "安妮", "安妮"],
  ["another company, masked real name", { isExternal: true, realName: "*妮" }, "安", "安"],
  ["another company, English name only", { isExternal: true, name: "" }, "Ann", "Ann"],
])("display name of somebody with %s", (_, fields, usual, englishFirst) => {
  expect([off, on].map((order) => names.userDisplayName({ ...ANN, ...fields }, order))).toEqual([usual, englishFirst]);
});

// The second line avoids repeating the first: with English first but no English name, the title
// falls back to "安" and the subtitle stays empty. A remark name moves the person's own names to
// the second line.
test.each<[user: Partial<UserRecord>, order: names.NameOrder, lines: [string, string]]>([
  [{}, off, ["安", "Ann"]],
  [{}, on, ["Ann", "安"]],
  [{ englishName: "" }, on, ["安", ""]],
  [{ remarkName: "Sis" }, off, ["安", "安(Ann)"]],
  [{ isExternal: true, realName: "*妮" }, off, ["安", "实名：*妮"]],
  [{ isExternal: true, realName: "安妮", remarkName: "Sis" }, on, ["安妮", "安妮"]],
])("the name on the card of %j with %j", (fields, order, lines) => {
  const user = { ...ANN, ...fields };
  expect([names.getTitleName(user, order), names.getSubTitleName(user, order)]).toEqual(lines);
});

const group = (fields: object) =>
  ({
    conversationId: "R:1",
    flag: 0,
    memberList: [{ userId: "7", nickName: "Boss" }],
    ...fields,
  }) as ConversationRecord;
/**
 * This bit switches nicknames on. An external group uses them without it.
 */
const NICKNAMES = group({ flag: RoomFlag.fMaskOpenNickName });

test.each([
  ["a plain group", group({}), "安(Ann)", "安(Ann)"],
  ["a group with nicknames", NICKNAMES, "Boss", "Boss"],
  ["an external group", group({ externalType: "outerConv" }), "Boss", "Boss"],
  ["no conversation", undefined, "安(Ann)", "安(Ann)"],
])("the name of a person in %s", (_, conversation, shown, mentioned) => {
  const user = names.inConversation(ANN, conversation);
  expect(names.userShowName(user, off, { conversation })).toBe(shown);
  // ANN is passed without a nickname, since getAtName looks it up in the member list itself,
  // whereas userShowName needs the copy that inConversation made.
  expect(names.getAtName(ANN, off, conversation)).toBe(mentioned);
  expect(names.userShowName(user, off, { conversation, useNickname: false })).toBe("安(Ann)");
  // The viewer's own name for her must not get into a mention, so the result is the same as
  // without it.
  expect(names.getAtName({ ...ANN, remarkName: "Sis" }, off, conversation)).toBe(mentioned);
});

test.each<[what: string, user: Partial<UserRecord>, Chinese: string, English: string]>([
  ["both names", {}, "安", "Ann"],
  ["no English name", { englishName: "" }, "安", "安"],
  ["a hidden English name", { isHideEnglishName: true }, "安", "安"],
  ["the viewer's own name for her", { remarkName: "妹妹" }, "妹妹", "妹妹"],
  ["another company", { isExternal: true, realName: "安妮" }, "安妮", "安妮"],
])("where there is room for one name, of somebody with %s", (_, fields, ...expected) => {
  // justGetName reads the locale when it is called, so it has to be set before each call.
  const read = (["zh_CN", "en_US"] as const).map((locale) => {
    i18n.locale = locale;
    return names.justGetName({ ...ANN, ...fields }, off);
  });
  expect(read).toEqual(expected);
});

test("the name of a message's sender", () => {
  const viewer = { ...off, user: { userId: "8" as UserId, name: "Bob" } };
  const sentBy = (message: Partial<PageMessage>) => names.messageSendName(message, NICKNAMES, viewer);
  // The pool is still empty here, so the sender cannot be found. This must come before the next
  // line, which adds her.
  expect(sentBy({ sender: ANN.userId })).toBe("");
  userPool.set(ANN as UserRecord);
  expect(sentBy({ sender: ANN.userId })).toBe("Boss");
  // A sendUser in the message goes before the pooled record. This one has no userId, so no
  // nickname is found for him.
  expect(sentBy({ sender: ANN.userId, sendUser: { name: "Cid" } })).toBe("Cid");
  // The viewer is not in the pool. The name comes from the viewer's own record.
  expect(sentBy({ sender: viewer.user.userId })).toBe("Bob");
  expect(sentBy({ senderName: "App" })).toBe("App");
  expect(sentBy({ sender: ANN.userId, contentType: 95 })).toBe("会议");
});

// "𠮷" takes two UTF-16 units but must become one asterisk, which needs the u flag in the pattern.
// A single character has none after it and stays as it is.
test.each([
  ["张三", "*三"],
  ["*三", "*三"],
  ["𠮷田", "*田"],
  ["三", "三"],
])("of the verified name %s only the end is shown: %s", (realName, expected) => {
  expect(names.limitName({ realName })).toBe(expected);
});

// Names narrower than 10 are not shortened. Beside a description of 20, a name of 10 is not
// either, as 20 < 2 × 10 is false and 30 exceeds 20, but one of 12 is, as 20 < 24.
test.each([
  ["a".repeat(9), "", false],
  ["a".repeat(10), "", true],
  ["a".repeat(10), "b".repeat(20), false],
  ["a".repeat(12), "b".repeat(20), true],
])("the name %s beside %j is shortened: %s", (name, description, expected) => {
  expect(names.getNameEllips(name, description)).toBe(expected);
});
