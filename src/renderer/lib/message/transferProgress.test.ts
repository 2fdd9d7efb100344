/*
 * Checks how reports of a running transfer become the percentage, speed and remaining time shown
 * to the person. A fresh task and a hand-made report go into `withProgress` or `withPacking`, and
 * the fields of the returned task are compared. The takeover test feeds one result into the next
 * call, because the state of a takeover travels in the task itself.
 */
import { expect, test } from "vitest";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { type Reported, withPacking, withProgress } from "./transferProgress.ts";
import { createFileLoad } from "./transferTasks.ts";

/**
 * Can be shared by the tests, because `withProgress` and `withPacking` return new objects or the
 * task itself and do not change it.
 */
const task = createFileLoad({ messageId: "1", fileId: "f" } as PageMessage);
const MB = 1024 * 1024;

// Each row names just the fields it is about. The counter 4 is below the first heeded report, 5,
// so even a success leaves the task as it was. For megabytes, 3 MB in 2000 ms give 1.50M/S.
test.each<[string, Reported, object]>([
  ["the first reports", { progressCounter: 4, isSuccess: true }, { persent: 0, speed: "0B/S" }],
  ["without a measured time", { current: 5, total: 10, currentTransferBaseValue: 1 }, { persent: 50, speed: "0B/S" }],
  ["before anything is measured", { current: 5, total: 10, transferTime: 1000 }, { persent: 0, speed: "5B/S" }],
  ["less than before", { current: 1, total: 9, currentTransferBaseValue: 2, transferTime: 1 }, { speed: "0B/S" }],
  ["bytes", { current: 1026, total: 9999, currentTransferBaseValue: 1, transferTime: 2000 }, { speed: "512.5B/S" }],
  ["kilobytes", { current: 1537, total: 9999, currentTransferBaseValue: 1, transferTime: 1000 }, { speed: "1.5K/S" }],
  [
    "megabytes",
    { current: 4 * MB, total: 9 * MB, currentTransferBaseValue: MB, transferTime: 2000 },
    { speed: "1.50M/S" },
  ],
  [
    "the end",
    { isSuccess: true, current: 9, total: 9, currentTransferBaseValue: 1 },
    { persent: 100, remainTime: "0" },
  ],
])("the progress of a transfer: %s", (_, report, shown) => {
  expect(withProgress(task, report)).toMatchObject(shown);
});

test.each([
  [60, "00:60"],
  [61, "01:01"],
  [3605, "60:05"],
  [3661, "1:01:01"],
])("%i remaining seconds are shown as %s", (left, text) => {
  // One byte in 1000 ms makes the rate 1 B/S, so the bytes left equal the seconds left. Units
  // carry over above 60, not at 60: 60 stays "00:60" and 3605 gives "60:05".
  const report = { current: 2, total: 2 + left, currentTransferBaseValue: 1, transferTime: 1000 };
  expect(withProgress(task, report).remainTime).toBe(text);
});

test("the last second is shown until the end", () => {
  // 500 bytes in 500 ms are 1000 B/S, so the 200 bytes left take 0.2 s. That is rounded down to 0
  // and then raised to 1.
  const report = { current: 800, total: 1000, currentTransferBaseValue: 300, transferTime: 500 };
  expect(withProgress(task, report).remainTime).toBe("00:01");
});

test("the last fifth of a download's progress is for the safety check", () => {
  const report = { current: 50, total: 100, currentTransferBaseValue: 40, transferTime: 1000 };
  expect(withProgress(task, report, { isChecked: true })).toMatchObject({ persent: 40, speed: "下载中(10B/S)" });
});

test("a direct transfer that continues by server keeps its progress", () => {
  // The reports lack `isP2p`, which marks the takeover. From 60 the server's share fills the
  // remaining 40: its 10 percent gives 60 + 10 * 40 / 100 = 64.
  const direct = { ...task, isP2p: true, persent: 60 };
  const report = (current: number) => ({ current, total: 100, currentTransferBaseValue: 1 });
  const taken = withProgress(direct, report(0), { isStart: true });
  expect([taken.persent, withProgress(taken, report(10)).persent, withProgress(taken, report(100)).persent]).toEqual([
    60, 64, 100,
  ]);
  // Without `isStart` the first server report is the base. At 100 nothing is left to scale, so the
  // shown 60 stays instead of a division by zero.
  expect(withProgress(withProgress(direct, report(100)), report(100)).persent).toBe(60);
});

test("the progress of packing a folder", () => {
  expect(withPacking(task, { current: 1, total: 3 })).toMatchObject({ speed: "正在压缩中(33.3%)", type: "compress" });
});
