import type { FileTransfer } from "../bridge/pushes.ts";

/** Progress of a transfer. */
export type Progress = Pick<
  FileTransfer,
  "current" | "total" | "currentTransferBaseValue" | "transferTime" | "progressCounter"
>;
export type Report = (progress: Progress) => void;

export class Cancelled extends Error {}

const MEASURED_MS = 1000;
const REPORTED_EVERY_MS = 100;

/**
 * Returns a function for the present number of bytes. It reports progress every tenth of a second at most, with the
 * amount of the last second for the speed.
 */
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
    // The first measurement is dropped: it was made before anything was transferred.
    if (marks[0]!.current === 0) marks.shift();
  };
}
