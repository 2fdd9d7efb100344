import { match } from "pinyin-pro";
import { expect, test } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import { UserType } from "../../../../common/codes/user.ts";
import { findMembers, type Member, mayMentionAll, queryIn } from "./mentions.ts";

const person = (id: string, name: string, py: string, more: Partial<Member> = {}): Member => ({
  userId: id as UserId,
  name,
  py,
  userType: UserType.kNormal,
  ...more,
});
const members = [
  person("1", "张三", "zhang san"),
  person("2", "李四", "lisi", { remarkName: "老李" }),
  person("3", "Ann", "ann"),
  person("4", "助手", "zhushou", { userType: UserType.kRobot }),
  person("9", "我", "wo"),
];
const me = "9" as UserId;
const nicknames = new Map([["1" as UserId, "架构老大"]]);
const isSpelled = (name: string, query: string) => match(name, query) !== null;

test.each([
  ["", ["Ann", "李四", "张三"]],
  ["zs", ["张三"]],
  ["zhangs", ["张三"]],
  ["三", ["张三"]],
  ["老李", ["李四"]],
  ["架构", ["张三"]],
  ["AN", ["Ann"]],
  [" ", []],
  ["wo", []],
])("@%s finds people by name, sound and beginnings, but neither oneself nor applications", (query, names) => {
  const found = findMembers(members, { query, me, nicknames, isSorted: true, isSpelled });
  expect(found.map(({ name }) => name)).toEqual(names);
});

const group = (more: Partial<ConversationRecord>) =>
  ({
    conversationId: "R:1",
    creatorId: "1",
    externalType: "none",
    memberList: [],
    ...more,
  }) as unknown as ConversationRecord;

test.each([
  ["anybody in an own group", group({}), true],
  ["a plain member among other companies", group({ externalType: "outerConv" }), false],
  ["its owner", group({ externalType: "outerConv", creatorId: me }), true],
  [
    "an administrator",
    group({ externalType: "outerConv", memberList: [{ userId: me, isAdmin: true }] as never }),
    true,
  ],
])("everybody may be mentioned by %s: %s", (_, conversation, isAllowed) => {
  expect(mayMentionAll(conversation, me)).toBe(isAllowed);
});

test.each([
  ["你好", undefined],
  ["@", ""],
  ["a@b @张", "张"],
])("the search text after @ in %s", (text, query) => {
  expect(queryIn(text)).toBe(query);
});
