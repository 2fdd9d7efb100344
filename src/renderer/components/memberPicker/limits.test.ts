/*
 * Checks the two limit functions with tables in which many rows pair the last allowed number with
 * the first refused one. One table asks objectionTo about people who join those already picked,
 * the other asks overLimit about a bare count. Small builders fill in the rest, so a row names
 * only what matters to it.
 */
import { expect, test } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserInRow } from "../../../bridge/people.ts";
import type { MemberPickerOptions } from "../../../bridge/selectors.ts";
import { UserType } from "../../../common/codes/user.ts";
import { objectionTo, overLimit, type Situation } from "./limits.ts";

/**
 * Ids start at "0" in every call, so joining and picked people overlap. That does no harm here,
 * because objectionTo adds up the lengths and doesn't look for duplicates.
 */
const people = (count: number, about: Partial<UserInRow> = {}) =>
  Array.from({ length: count }, (_, at) => ({ userId: String(at) as UserId, userType: UserType.kNormal, ...about }));
/**
 * By default everybody picked also counts as invited, as if no entry were fixed. The largest group
 * of 2000 lies below the default limit of 5000, so the two can be told apart.
 */
const situation = (options: MemberPickerOptions, picked = 0, about: Partial<Situation> = {}): Situation => ({
  options,
  largestGroup: 2000,
  picked: people(picked) as UserInRow[],
  invitedCount: picked,
  ...about,
});

const adding = { pickerType: "AddGroupMemberType" } as const;
const making = { pickerType: "CreateConversationType" } as const;
const outside = { isExternal: true };
const messenger = { isExternal: true, userType: UserType.kOuterUser };
/**
 * Here the group itself brings the stricter limits, even if nobody who joins is a messenger user.
 */
const withMessenger = { group: { isExternal: true, hasMessengerUser: true } };
const withOthers = { group: { isExternal: true, hasMessengerUser: false } };

// With 30 invited, 10 more make 40 and pass, while 11 make 41 and fail. The row with 201 sets
// invitedCount to 0, so 0 + 1 passes the limit of 40 and the size of the whole group, 200 + 1, is
// what gets refused.
test.each<[name: string, joining: object[], now: Situation, objection: string | undefined]>([
  [
    "people outside where there are none",
    people(1, outside),
    situation({ excludeExternalContact: true }),
    "暂不支持选择外部联系人",
  ],
  ["40 into a group with the messenger", people(10), situation(adding, 30, withMessenger), undefined],
  [
    "41 into it",
    people(11),
    situation(adding, 30, withMessenger),
    "含Mivora的群聊，同时最多邀请40名联系人，无法选择更多联系人",
  ],
  [
    "41 with one of them",
    people(1, messenger),
    situation(making, 40),
    "含Mivora的群聊，同时最多邀请40名联系人，无法选择更多联系人",
  ],
  [
    "201 with members who were there before",
    people(1, messenger),
    situation(making, 200, { invitedCount: 0 }),
    "含有Mivora的外部聊天，暂仅支持200人",
  ],
  ["500 with other companies", people(1), situation(adding, 499, withOthers), undefined],
  ["501 with other companies", people(1), situation(adding, 500, withOthers), "外部聊天暂仅支持500人"],
  [
    "as many where no group comes of it",
    people(1, outside),
    situation({ pickerType: "voipInviteType" }, 500),
    undefined,
  ],
  ["20 to remind", people(20), situation({ pickerType: "notaroRemindType" }), undefined],
  ["21 to remind", people(1), situation({ pickerType: "notaroRemindType" }, 20), "提醒人不能超过20人"],
  ["300 to meet", people(300), situation({ pickerType: "meetingInviteType" }), undefined],
  ["301 to meet", people(1), situation({ pickerType: "meetingInviteType" }, 300), "选择失败，参与人不可超过300人"],
])("whether more people can be selected: %s", (_, joining, now, objection) => {
  expect(objectionTo(joining as UserInRow[], now)).toBe(objection);
});

// Making a group takes the smaller of maxSelectCount and largestGroup, so 2001 fails there, but
// passes with notforconversation, where 5000 applies again.
test.each<[count: number, options: MemberPickerOptions, text: string | undefined]>([
  [5000, {}, undefined],
  [5001, {}, "超过人数限制，无法创建群聊"],
  [301, { maxSelectCount: 300, maxSelectCountTips: "最多300人" }, "最多300人"],
  [301, { ...adding, maxSelectCount: 300 }, "添加失败，人数不能超过300"],
  [2000, making, undefined],
  [2001, making, "超过人数限制，无法创建群聊"],
  [2001, { ...making, notforconversation: true }, undefined],
])("the limit for %i people with %o", (count, options, text) => {
  expect(overLimit(count, situation(options))).toBe(text);
});
