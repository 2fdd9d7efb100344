/*
 * Runs eventLink on partial messages against one small group and compares the link or only its
 * label. The three people have different rights in that group, so the same kind of message gives a
 * link to one reader and none to another. Chats of two people, sentences split around a link and
 * addresses in link text have tables or tests of their own.
 */
import { expect, test } from "vitest";
import type { ConversationRecord } from "../../../../bridge/conversation.ts";
import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { eventLink } from "./eventLink.ts";

const [OWNER, ADMIN, MEMBER] = ["1", "2", "3"] as [UserId, UserId, UserId];
const group = {
  conversationId: "R:1",
  creatorId: OWNER,
  memberList: [{ userId: OWNER }, { userId: ADMIN, isAdmin: true }, { userId: MEMBER }],
} as ConversationRecord;
// isInviteConfirmMsg and isGroupManageInfoMsg get the message and the reader but no conversation,
// so the group is also put in the shared cache before the cases run.
conversation_cache.setConv(group);

/**
 * Flag 4 marks the invitation as confirmed. With 0 it can still count as confirmed, if the invited
 * person is in the group.
 */
const invitation = (fromvid: UserId, invited: string, flag = 0) => ({
  contentType: 1029,
  flag,
  confirmAddMemberMessageInfo: { fromvid, memberList: [invited] },
});
const admins = (adminList: UserId[], cmdType = 0) => ({ contentType: 1043, modifyAdminInfo: { adminList, cmdType } });
const linkOf = (fields: object, reader: UserId) =>
  eventLink({ conversationId: group.conversationId, ...fields } as PageMessage, group, reader);

// "9" is not in the group, so the link asks for confirmation. ADMIN is in it, which gives the
// confirmed label even with flag 0.
test.each([
  ["an invitation, for an administrator", invitation(MEMBER, "9"), ADMIN, "去确认"],
  ["confirmed", invitation(MEMBER, "9", 4), OWNER, "已确认"],
  ["all have come by another way", invitation(MEMBER, ADMIN), OWNER, "已确认"],
  ["the owner needs no confirmation", invitation(OWNER, "9"), ADMIN, undefined],
  ["an invitation, for a member", invitation(ADMIN, "9"), MEMBER, undefined],
  ["new administrators, for the owner", admins([ADMIN]), OWNER, "查看详情"],
  ["for whoever is named", admins([MEMBER]), MEMBER, "查看详情"],
  ["for the others", admins([ADMIN]), MEMBER, undefined],
  ["an administrator less, for the owner", admins([ADMIN], 1), OWNER, undefined],
  ["plain", { contentType: 1011, controlContent: "见 https://a.example" }, MEMBER, undefined],
])("the link in an event's line: %s", (_, fields, reader, label) => {
  expect(linkOf(fields, reader)?.label).toBe(label);
});

test.each([
  ["no right to chat", { contentType: 1092 }, { label: "申请聊天", to: "chatRequest", person: ADMIN }],
  [
    "no contact",
    { contentType: 1998, controlContent: "不是联系人。" },
    { before: "不是联系人。", label: "发送联系人申请", to: "contactRequest", person: ADMIN },
  ],
  [
    "no contact, in the server's words",
    { contentType: 1011, extraContent: "kelvo://notfriend", linkText: "加为联系人" },
    { label: "加为联系人", to: "contactRequest", person: ADMIN },
  ],
])("the link in an event's line opens the other person's card: %s", (_, fields, link) => {
  // Sender and reader are both MEMBER, so the expected ADMIN can only come from the member list,
  // not from the fallback to the sender.
  const chat = { conversationId: "S:2_3", memberList: [{ userId: ADMIN }, { userId: MEMBER }] } as ConversationRecord;
  expect(eventLink({ ...fields, sender: MEMBER } as PageMessage, chat, MEMBER)).toEqual(link);
});

test("people who may chat now have a link to their favourites in the middle of the sentence", () => {
  const advice = { contentType: 1090, controlContent: "对方已同意，可收藏联系人方便下次联系" };
  const link = { before: "对方已同意，可", label: "收藏联系人", after: "方便下次联系", to: "favourites" };
  expect(linkOf(advice, MEMBER)).toEqual(link);
  // Without the words that become the link there is no link at all.
  expect(linkOf({ ...advice, controlContent: "对方已同意" }, MEMBER)).toBeUndefined();
});

// The address comes from a quoted href, from a tag without href, or from link text that is itself
// an address. In the last case controlType 1 leads to the label.
test.each([
  [{ linkText: '请看<a href="https://a.example/?b=1">说明</a>' }, "说明", "https://a.example/?b=1"],
  [{ linkText: "请看<a https://a.example>说明</a>" }, "说明", "https://a.example"],
  [{ linkText: "https://a.example", controlType: 1 }, "了解更多", "https://a.example"],
])("the address in %o becomes a link", (fields, label, address) => {
  expect(linkOf({ contentType: 1011, ...fields }, MEMBER)).toEqual({ label, to: "address", address });
});
