import { troubleOf } from "../../common/trouble.ts";
import { Refusal } from "../answers.ts";
import type { Change, Organisation } from "./organisation.ts";

type Work = (change: Change) => void;

/** Changes that wait until the organisation's file can be written again, in their order. */
let waiting: readonly Work[] = [];

/**
 * For what somebody has done already, such as reading a message: they cannot repeat it when the connection is back.
 * This fails as any other change does while the file cannot be written, but the work is done later.
 */
export function writeWhenPossible(organisation: Organisation, work: Work): void {
  waiting = [...waiting, work];
  writeWaiting(organisation);
}

/** Regular work. */
export function writePostponed({ organisation }: { organisation: Organisation }): void {
  if (waiting.length === 0) return;
  try {
    writeWaiting(organisation);
  } catch {
    // Another attempt follows.
  }
}

function writeWaiting(organisation: Organisation): void {
  const works = waiting;
  waiting = [];
  try {
    organisation.commit((change) => {
      for (const work of works) work(change);
    });
  } catch (error) {
    // What fails for another reason would fail again.
    if (error instanceof Refusal || troubleOf(error)) waiting = works;
    throw error;
  }
}
