/*
 * Checks what happens when the window answers an order late, or after the person has moved to
 * another call. Time is faked, one stubbed room answers each query, and pushes are collected in
 * `given`, where the tests find the order ids to answer.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import type { Pushes } from "../../bridge/pushes.ts";
import type { Context } from "../context.ts";
import type { Push } from "../events.ts";
import { devices } from "./devices.ts";
import { order } from "./media.ts";
import { media } from "./mediaNews.ts";

const ME = "1" as UserId;
let roomId: string;
let context: Context;
const given: Pushes["media/order"][] = [];
const orders = () => given.map(({ order }) => order);

beforeEach(() => {
  vi.useFakeTimers();
  given.length = 0;
  roomId = "9";
  // `row` reads `roomId` at each call, so a test changes the room by assigning that variable.
  context = {
    me: ME,
    session: { userId: ME },
    organisation: { row: () => ({ id: roomId, type: 3, creator: ME }), commit: vi.fn() },
    push: ({ eventData }: Push) => void given.push(eventData as Pushes["media/order"]),
  } as unknown as Context;
});
afterEach(() => void vi.useRealTimers());

test.each([
  ["a microphone", "voip/openAudio", { isEnd: false }, { do: "device", device: "microphone", isOpen: false }],
  ["a microphone that was off", "voip/mute", { mute: false }, { do: "mute", isMuted: true }],
  ["a camera", "voip/openVideo", { isEnd: false }, { do: "device", device: "camera", isOpen: false }],
] as const)("%s that opens after a failure was reported is closed again", async (_, name, args, end) => {
  const opened = devices[name](args as never, context);
  // Attached before the time advances, otherwise the rejection would have no handler when it
  // happens.
  const refused = expect(opened).rejects.toMatchObject({ code: 1 });
  await vi.advanceTimersByTimeAsync(15_000);
  await refused;
  // The first order is the one that opened the device. Only its opposite may follow.
  expect(orders().slice(1)).toEqual([end]);
});

test("choosing the screen to share has no time limit", async () => {
  const code = order(context, { do: "screen", isOpen: true, drawMouse: true });
  // Longer than the 15 seconds of other orders, but within the five minutes allowed for a screen.
  await vi.advanceTimersByTimeAsync(60_000);
  media["media/done"]({ orderId: given[0]!.orderId, code: 0 }, context);
  expect(await code).toBe(0);
});

test("a camera that opens while its call ends does not appear in the next call", async () => {
  const opened = devices["voip/openVideo"]({ isEnd: false }, context);
  // The room changes between the order and its answer, so the success belongs to a call that is
  // over.
  roomId = "10";
  media["media/done"]({ orderId: given[0]!.orderId, code: 0 }, context);
  await expect(opened).rejects.toMatchObject({ code: 1 });
  expect(context.organisation.commit).not.toHaveBeenCalled();
});
