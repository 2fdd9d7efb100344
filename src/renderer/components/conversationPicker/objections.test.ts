/*
 * Runs objectionTo over a table of targets, picker types and messages and compares the text it
 * returns, or undefined where nothing stands in the way. Each row holds a title, the arguments
 * that are spread into the call, the expected answer and, where it matters, whether the permission
 * for outside contacts is granted. The permission comes from a spy, so no case depends on a real
 * answer.
 */
import { expect, test, vi } from "vitest";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { type MessageTarget, objectionTo } from "./objections.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const inside: MessageTarget = { isOutside: false, isInsideGroup: true };
const colleague: MessageTarget = { isOutside: false, isInsideGroup: false };
const outside: MessageTarget = { isOutside: true, isInsideGroup: false };
/**
 * Built on the group outside, because a person outside counts as outside too and only adds the
 * permission check.
 */
const partner: MessageTarget = { ...outside, isOutsidePerson: true };

const picture = (size: number) => ({ contentType: ContentType.IMAGE, size }) as PageMessage;
const record = (...messages: object[]) =>
  ({ contentType: ContentType.FORWARD, forwardMessage: { messages } }) as unknown as PageMessage;
/**
 * Entries of a record carry type instead of contentType, so isTooLarge converts them first. The
 * size sits exactly on the limit: 6,000,000 is refused, while 5,999,999 passes in the table below.
 */
const large = { type: ContentType.IMAGE, size: 6_000_000 };

test.each<[string, Parameters<typeof objectionTo>, string | undefined, boolean?]>([
  ["a meeting with a group", [inside, "meetingInviteType"], "暂不支持分享到内部群聊"],
  ["a meeting with a colleague", [colleague, "meetingInviteType"], undefined],
  ["a meeting with a group outside", [outside, "meetingInviteType"], undefined],
  ["somebody outside", [partner], undefined],
  [
    "somebody outside, without the permission",
    [partner],
    "无外部联系人权限，无法转发到外部单聊，如需权限请联系管理员",
    false,
  ],
  ["a group outside, without the permission", [outside], undefined, false],
  ["a document outside", [outside, "notaroType"], "暂不支持选择外部联系人"],
  ["a document inside", [inside, "notaroType"], undefined],
  ["a large picture inside", [inside, undefined, [picture(9_000_000)]], undefined],
  ["a picture outside", [outside, undefined, [picture(5_999_999)]], undefined],
  [
    "a large picture outside",
    [outside, undefined, [picture(1), picture(6_000_000)]],
    "外部沟通时，仅支持转发不大于6M的图片",
  ],
  ["one in a record", [outside, undefined, [record({ type: 0 }, large)]], "外部沟通时，仅支持转发不大于6M的图片"],
  [
    "one in a record in a record",
    [outside, undefined, [record({ type: ContentType.FORWARD, forwardMessage: { messages: [large] } })]],
    "外部沟通时，仅支持转发不大于6M的图片",
  ],
])("whether a chat can be chosen as the target: %s", async (_, asked, expected, isPermitted = true) => {
  // Rows without a fourth value get true, so only those that end in false test the missing
  // permission.
  vi.spyOn($permission, "isExternalPermissionOpened").mockResolvedValue(isPermitted);
  expect(await objectionTo(...asked)).toBe(expected);
});
