import type { PageForwardedMessage, PageForwardedRecord, PageMessage } from "../../../bridge/pageMessage.ts";
import { transToBigInt } from "../../../common/bigIntTool.ts";
import { UserType } from "../../../common/codes/user.ts";
import { DateFormat } from "../../lib/times.ts";

/** A message inside a record. */
export type RecordEntry = PageMessage &
  Pick<PageForwardedMessage, "from" | "showConvNickName" | "saasUin" | "uin"> & {
    /** For a record inside the record: its complete contents. */
    whole?: PageForwardedRecord;
  };

/** Inner records can be opened down to this level. The window's own record is the first. */
export const LEVELS = 3;

/**
 * The messages of a record and of inner records, the oldest first, in the form of other messages. All have the id of
 * the message that contains the record. They are distinguished by a number that counts through all levels.
 */
export function entriesOf({ forwardMessage, messageId, conversationId }: Partial<PageMessage>): RecordEntry[] {
  // A record made of selected messages has no id yet.
  const checkedFrom = messageId && /^\d+$/.test(messageId) ? transToBigInt(messageId) : undefined;
  let count = 0;

  function entryOf(item: PageForwardedMessage, level: number): RecordEntry {
    count += 1;
    const { forwardMessage: inner, type, time } = item;
    const entry = {
      ...item,
      messageId,
      conversationId,
      fileIndex: count,
      fileCheckMesasgeId: checkedFrom && String(checkedFrom + BigInt(count)),
      contentType: item.contentType ?? type,
      senderType: UserType.kNormal,
      sendTime: isTime(time) ? time : 0,
      whole: inner,
      forwardMessage: inner && { ...inner, messages: level < LEVELS ? listed(inner.messages, level + 1) : [] },
    };
    return entry as RecordEntry;
  }

  function listed(items: PageForwardedMessage[], level: number): RecordEntry[] {
    return items.map((item) => entryOf(item, level)).sort((one, other) => one.sendTime - other.sendTime);
  }

  return listed(forwardMessage?.messages ?? [], 1);
}

/** The message in its original form, for use outside of the window. */
export const asGiven = (entry: RecordEntry): RecordEntry =>
  entry.whole ? { ...entry, forwardMessage: entry.whole } : entry;

const isTime = (seconds: number | undefined): seconds is number =>
  Boolean(seconds) && !Number.isNaN(Number(new Date(seconds! * 1000)));

const yearOf = (seconds: number): number => new Date(seconds * 1000).getFullYear();

/** The year stands above the list if all messages are of one: then only those of another need it beside them. */
export const timeText = ({ sendTime }: RecordEntry, yearAbove?: number): string =>
  sendTime
    ? `${DateFormat(sendTime * 1000, yearOf(sendTime) === yearAbove ? "MM-dd hh:mm" : "yyyy-MM-dd hh:mm")} `
    : "unknown";

/** The year of all messages, if there is only one. `until`: the end, when some are still being loaded. */
export function onlyYear(entries: readonly RecordEntry[], until?: number): number | undefined {
  const times = [...entries.map(({ sendTime }) => sendTime), until ?? 0].filter((time) => time > 0);
  const [first, other] = new Set(times.map(yearOf));
  return other === undefined ? first : undefined;
}

/** The day of the messages, or the first and the last day. `until`: the end, when some are still being loaded. */
export function rangeDate(entries: readonly RecordEntry[], until?: number): string {
  const times = entries.map(({ sendTime }) => sendTime).filter((time) => time > 0);
  const dayOf = (time?: number) => (isTime(time) ? DateFormat(time * 1000, "yyyy-MM-dd") : "");
  const [first, last] = [dayOf(times[0]), dayOf(until ?? times.at(-1))];
  return first === last ? first : `${first} - ${last} `;
}
