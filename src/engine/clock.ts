import { i18n } from "../common/translator.ts";
import type { Context } from "./context.ts";
import type { Reader } from "./data/database.ts";
import { warn } from "./warnings.ts";

/** A message that is further in the future has a wrong time, which later messages must not take over. */
const LONGEST_STANDSTILL_S = 24 * 60 * 60;
const WORTH_A_WORD_S = 5 * 60;

/**
 * The time for new messages, in seconds. Messages are ordered by it, so it never goes back: after the clock was set
 * back, it stands still until the clock has caught up.
 */
export function organisationTime(organisation: Reader): number {
  const now = clock();
  const newest = newestTime(organisation);
  return newest > now && newest - now <= LONGEST_STANDSTILL_S ? newest : now;
}

export function warnOfSlowClock(context: Context): void {
  if (newestTime(context.organisation) - clock() <= WORTH_A_WORD_S) return;
  warn(context, i18n.t("电脑的时间早于最新的消息，请检查系统时间"));
}

function clock(): number {
  return Math.floor(Date.now() / 1000);
}

function newestTime(organisation: Reader): number {
  return organisation.row<{ time: number }>`SELECT time FROM messages ORDER BY id DESC LIMIT 1`?.time ?? 0;
}
