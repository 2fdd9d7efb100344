/*
 * Checks what lists show for messages: the pauses after which a time appears, the replacement for
 * a message whose processing fails, and the room reserved for pictures. The time and size tests
 * are tables over pure functions, with times in seconds. The middle one runs processMessages on
 * real records and then asks for the conversation's abstract of the broken one.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { getMessageAbstract } from "../conversation/abstracts.ts";
import { showTimeAfterPause } from "../message/sendTimes.ts";
import { calculateMsgItemSize } from "./pictures.ts";
import { processMessages } from "./processing.ts";

test.each([
  ["the first page", [0, 10, 311, 320, 700], [], "0 311 700"],
  ["a push within five minutes", [400], [0, 100], ""],
  ["a push in the second of the only message", [100], [100], ""],
  ["a push after them", [401], [0, 100], "401"],
  ["a push of several after them shows one time", [1000, 1001, 1002], [0, 100], "1000"],
  ["a push after one from a clock that was ahead", [100], [0, 90000], "100"],
  ["a page with one from a clock that was ahead", [0, 90000, 100, 110, 500], [], "0 90000 100 500"],
  ["older ones, the last just before the list", [0, 301, 960], [1000], "0 301"],
  ["older ones, the last a minute before it", [0, 301, 940], [1000], "0 301 940"],
])("which messages show their time: %s", (_, page, list, expected) => {
  const sent = (times: number[]) => times.map((sendTime) => ({ sendTime }));
  // An empty list makes the comparison false, so a first page counts as added at the bottom. A
  // pause must exceed 300 seconds: after 100, a message at 400 shows no time and one at 401 does.
  const marks = showTimeAfterPause(sent(page), sent(list), page[0]! < list[0]! ? "top" : "bottom");
  expect(page.filter((_, at) => marks[at]).join(" ")).toBe(expected);
});

const { IMAGE, VIDEO, TEXT, UNREADABLE } = ContentType;

test("a message that cannot be processed is replaced by a text that says so, and the others are shown", async () => {
  const report = vi.fn();
  vi.stubGlobal("reportError", report);
  onTestFinished(() => void vi.unstubAllGlobals());
  const viewer = { user: { userId: "1" as UserId }, isEnglishNameFirst: false };
  const said = (messageId: string, richMessage: unknown) =>
    ({ messageId, conversationId: "R:1", contentType: TEXT, sender: "2", richMessage }) as PageMessage;
  // A number where text belongs makes the processing of this one message fail.
  const [good, bad] = [said("1", [{ text: "早" }]), said("2", [{ text: 5 }])];

  const made = await processMessages([good, bad, good], viewer);
  expect(made.map(({ contentType, msgStr }) => [contentType, msgStr])).toEqual([
    [TEXT, "早"],
    [UNREADABLE, ""],
    [TEXT, "早"],
  ]);
  expect((await getMessageAbstract(bad, viewer)).text).toContain("此消息无法显示");
  // One report comes from processMessages and the other from the abstract, since each meets the
  // fault itself.
  expect(report).toHaveBeenCalledTimes(2);
});

// The longer side shrinks to 300 and smaller pictures are not enlarged. A missing side becomes
// 300. For 2400 × 6 the height would be 0.75, rounded down to 0, so it is raised to 1. A video's
// own measures go before its plain width and height.
test.each<[message: Partial<PageMessage>, width: number, height: number]>([
  [{ contentType: IMAGE, width: 600, height: 200 }, 300, 100],
  [{ contentType: IMAGE, width: 200, height: 600 }, 100, 300],
  [{ contentType: IMAGE, width: 640, height: 640 }, 300, 300],
  [{ contentType: IMAGE, width: 90, height: 120 }, 90, 120],
  [{ contentType: IMAGE, width: 0, height: 120 }, 300, 120],
  [{ contentType: IMAGE, width: 2400, height: 6 }, 300, 1],
  [{ contentType: VIDEO, width: 9, height: 9, videoWidth: 600, videoHeight: 300 }, 300, 150],
  [{ contentType: TEXT }, 0, 0],
])("%o has the size %i x %i", (message, msgItemWidth, msgItemHeight) => {
  expect(calculateMsgItemSize(message)).toEqual({ msgItemWidth, msgItemHeight });
});
