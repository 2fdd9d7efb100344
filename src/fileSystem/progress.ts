import type { FileTransfer } from "../bridge/pushes.ts";

/** How far a transfer is. */
export type Progress = Pick<
  FileTransfer,
  "current" | "total" | "currentTransferBaseValue" | "transferTime" | "progressCounter"
>;
export type Report = (progress: Progress) => void;

export class Cancelled extends Error {}

const MEASURED_MS = 1000;
const REPORTED_EVERY_MS = 100;

/** Tells how far a transfer is, no oftener than anybody can see, and how much of it was done in the last second. */
export function reporter(total: number, report: Report): (current: number) => void {
  const marks = [{ current: 0, at: performance.now() }];
  let progressCounter = 0;
  return (current) => {
    progressCounter += 1;
    const now = performance.now();
    if (progressCounter > 1 && now - marks.at(-1)!.at < REPORTED_EVERY_MS) return;
    while (marks.length > 1 && now - marks[1]!.at >= MEASURED_MS) marks.shift();
    const [base] = marks;
    report({
      current,
      total,
      currentTransferBaseValue: base!.current,
      transferTime: now - base!.at,
      progressCounter,
    });
    marks.push({ current, at: now });
    // Before the first part nothing was on its way.
    if (marks[0]!.current === 0) marks.shift();
  };
}
