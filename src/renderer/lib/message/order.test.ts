/*
 * Reverses lists that are already in order and expects messageSort to restore them, once by
 * sequence and once by time and ids.
 */
import { expect, test } from "vitest";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { messageSort } from "./order.ts";

const message = (sendTime: number, serverId: string, messageId: string) =>
  ({ sendTime, serverId, messageId }) as PageMessage;

test("messages are ordered by their number, also if their times differ from it", () => {
  // Times and ids fall while the sequence rises, so a sort that looked at either first would fail.
  const numbered = (sequence: number, sendTime: number, id: string) => ({ ...message(sendTime, id, id), sequence });
  const inOrder = [numbered(1, 5, "9"), numbered(2, 5, "8"), numbered(3, 4, "7")];
  expect(inOrder.toReversed().sort(messageSort)).toEqual(inOrder);
});

test("messages without numbers are ordered by time, then server id, then id, as integers", () => {
  // Server id 0 goes behind the largest real one within the same second. As strings, the last two
  // message ids would swap, and as floating-point numbers the server ids ending in 806 and 807
  // would be equal.
  const inOrder = [
    message(1, "99", "9"),
    message(2, "9", "9"),
    message(2, "9223372036854775806", "1"),
    message(2, "9223372036854775807", "1"),
    message(2, "0", "9999999999999999999"),
    message(2, "0", "10000000000000000000"),
    message(3, "1", "1"),
  ];
  expect(inOrder.toReversed().sort(messageSort)).toEqual(inOrder);
});
