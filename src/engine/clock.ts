import { i18n } from "../common/translator.ts";
import type { Context } from "./context.ts";
import type { RoomId } from "./conversation/rooms.ts";
import type { Reader } from "./data/database.ts";
import type { Change } from "./data/organisation.ts";
import { secondOf } from "./message/ids.ts";
import { steadyClock } from "./timekeeping.ts";
import { warn } from "./warnings.ts";

/** If a message is further in the future, the clock was wrong, and later messages must not take over that time. */
const LONGEST_STANDSTILL_S = 60;
const WORTH_A_WORD_S = 5 * 60;

/**
 * The time for new messages, in seconds. After the clock was set back a little, it stands still until the clock has
 * caught up.
 */
export function organisationTime(organisation: Reader): number {
  const now = steadyClock.seconds();
  const newest = newestTime(organisation);
  return newest > now && newest - now <= LONGEST_STANDSTILL_S ? newest : now;
}

/**
 * The time by which lists of chats are ordered. It never goes back, also after the clock was far ahead: what has just
 * happened comes first.
 */
export function orderTime(organisation: Reader): number {
  const newest = organisation.row<{ id: string }>`SELECT max(id) AS id FROM messages`?.id ?? "0";
  return Math.max(organisationTime(organisation), secondOf(newest));
}

/** To be called after a message was added. */
export function keepAtTop(change: Change, room: RoomId, time: number): void {
  const order = orderTime(change);
  if (order - time > LONGEST_STANDSTILL_S) change.run`UPDATE seats SET touched = ${order} WHERE room = ${room}`;
}

export function warnOfSlowClock(context: Context): void {
  if (newestTime(context.organisation) - steadyClock.seconds() <= WORTH_A_WORD_S) return;
  warn(context, i18n.t("电脑的时间早于最新的消息，请检查系统时间"));
}

function newestTime(organisation: Reader): number {
  return organisation.row<{ time: number }>`SELECT time FROM messages ORDER BY id DESC LIMIT 1`?.time ?? 0;
}
