/*
 * Checks which messages may be forwarded, to another company or at all, and which text explains a
 * refusal. Records are nested to show that the search goes through all levels. The cases name the
 * kind by `type` or by `contentType`, and both must be understood.
 */
import { expect, test } from "vitest";
import type { PageForwardedMessage } from "../../../bridge/pageMessage.ts";
import { canForwardMsg, checkMsgCanForward, isForwardMessagehasCaboraMsg } from "./forwarding.ts";

const FILE = "外部沟通时，最大支持100M的文件";
const VIDEO = "外部沟通时，最大支持20M的视频";
const DRIVE = "Cabora消息暂不支持发送到外部聊天";

/**
 * Wraps messages in a record; calls can be nested to build any depth.
 */
const record = (...messages: PageForwardedMessage[]): PageForwardedMessage => ({
  type: 4,
  forwardMessage: { title: "", count: messages.length, isShareHistory: false, messages },
});
const driveFile = { type: 221, cabora: { storeId: "1" } };

test.each<[what: string, message: PageForwardedMessage, refusal: string | undefined]>([
  ["100 MB", { contentType: 3, size: 104857600 }, undefined],
  ["one byte more", { contentType: 3, size: 104857601 }, FILE],
  ["a video of 20 MB", { contentType: 5, size: 20971520 }, undefined],
  ["a video, one byte more", { contentType: 5, size: 20971521 }, VIDEO],
  ["a large file deep in a record", record({ type: 0 }, record({ type: 3, size: 104857601 })), FILE],
  ["a drive file before a harmless record", record(driveFile, record({ type: 0 })), DRIVE],
  ["a drive file without its place", { contentType: 221, cabora: {} }, undefined],
])("forwarding to another company: %s", (_, message, refusal) => {
  // The limits are inclusive: 100 × 1024 × 1024 = 104857600 bytes pass, one more is refused.
  // Undefined means that forwarding is allowed. A harmless record after a drive file must not
  // cancel the refusal already found.
  expect(checkMsgCanForward(message)).toBe(refusal);
});

test("files of the drive are found at any depth of a record", () => {
  // The drive file lies three records below the outermost one, beside a harmless text.
  expect(isForwardMessagehasCaboraMsg(record(record(record(driveFile)), { type: 0 }))).toBe(true);
  expect(isForwardMessagehasCaboraMsg(record(record({ type: 0 })))).toBe(false);
});

test.each([
  ["text", 0, true],
  ["a voice message", 9, false],
  ["a personal card", 41, false],
  ["a red packet", 26, false],
  ["a file that is gone from this device", 34, false],
] as const)("%s can be forwarded: %s", (_, contentType, expected) => {
  // The callback answers false in each case, yet text must still be forwardable.
  expect(canForwardMsg({ contentType }, () => false)).toBe(expected);
});
