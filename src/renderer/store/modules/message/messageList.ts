import { computed, shallowRef } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import type { PageMessage, TemplateMessage } from "../../../../bridge/pageMessage.ts";
import { isLocalNotice } from "../../../lib/message/notices.ts";
import { createTemplateMessage, getMsgUniqid } from "../../../lib/message/records.ts";
import { showTimeAfterPause } from "../../../lib/message/sendTimes.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { isOutdated } from "../../../lib/messageAccess/processing.ts";

/** Never changed, only replaced: so a row can tell by the entry whether it has to be drawn again. */
export type MessageEntry = Readonly<TemplateMessage>;

/**
 * The messages of the open conversation, the oldest first. New windows do not get them with the state, because they
 * have no full records to draw the rows from.
 */
export function messageMutations() {
  const entries = shallowRef<readonly MessageEntry[]>([]);
  /** Recalls that came before their message. */
  const early = new Map<string, PageMessage>();

  function CLEAR_CURR_MESSAGES(): void {
    message_cache.reset();
    early.clear();
    if (entries.value.length > 0) entries.value = [];
  }

  /** Replaces the whole list. */
  function SET_CONVERSATIONMESSAGE(messages: PageMessage[]): void {
    message_cache.reset();
    entries.value = withTimes(messages, [], "top").map(keep);
  }

  /** Updates the records of those that are listed now or later. */
  function RENEW_MESSAGES(messages: PageMessage[]): void {
    for (const message of messages) if (!isListed(message)) early.set(getMsgUniqid(message), message);
    ADD_MESSAGES(messages.filter(isListed));
  }

  /** Messages that are listed already are drawn again. */
  function ADD_MESSAGES(messages: PageMessage[], side: "top" | "bottom" = "bottom"): void {
    const known = new Map<string, PageMessage>();
    const added = new Map<string, PageMessage>();
    const renumbered = new Set<string>();
    for (const message of messages) {
      const uniqid = getMsgUniqid(message);
      const old = message_cache.getMessage(uniqid);
      const newer = early.get(uniqid);
      if (!old) added.set(uniqid, newer && isOutdated(message, newer) ? newer : message);
      else if (!isOutdated(message, old)) {
        known.set(uniqid, message);
        if (message.sequence !== old.sequence) renumbered.add(uniqid);
      }
    }
    const list = entries.value.map((entry) => {
      const message = known.get(entry.uniqid);
      return message ? keep(message) : entry;
    });
    for (const id of renumbered) {
      putInOrder(
        list,
        list.findIndex(({ uniqid }) => uniqid === id),
      );
    }
    const joining = withTimes([...added.values()], list, side).map(keep);
    if (side === "top") list.unshift(...joining);
    else for (const entry of joining) putInOrder(list, list.push(entry) - 1);
    entries.value = list;
  }

  /** Ignores messages that are not listed. */
  function UPDATE_MSG_KVS(updates: { uniqid: string; kvs: Partial<PageMessage> }[]): void {
    const changed = new Map<string, MessageEntry>();
    for (const { uniqid, kvs } of updates) {
      const message = message_cache.updateMessageKvs(uniqid, kvs);
      if (message) changed.set(uniqid, createTemplateMessage(message));
    }
    if (changed.size > 0) entries.value = entries.value.map((entry) => changed.get(entry.uniqid) ?? entry);
  }

  function DEL_MESSAGES(messageIds: readonly MessageId[]): void {
    const gone = new Set(messageIds);
    const left = entries.value.filter((entry) => {
      if (gone.has(entry.messageId)) message_cache.deleteMessage(entry.uniqid);
      return !gone.has(entry.messageId);
    });
    if (left.length < entries.value.length) entries.value = left;
  }

  return {
    currMessages: computed(() => entries.value),
    CLEAR_CURR_MESSAGES,
    SET_CONVERSATIONMESSAGE,
    ADD_MESSAGES,
    RENEW_MESSAGES,
    UPDATE_MSG_KVS,
    DEL_MESSAGES,
  };
}

export function isListed(message: Pick<PageMessage, "conversationId" | "messageId" | "fileIndex">): boolean {
  return message_cache.hasMessage(getMsgUniqid(message));
}

function keep(message: PageMessage): MessageEntry {
  message_cache.setMessage(message);
  return createTemplateMessage(message_cache.getMessage(getMsgUniqid(message)) ?? message);
}

const isOnItsWay = ({ sendStatus }: MessageEntry) => sendStatus === "sending" || sendStatus === "compressFile";

/**
 * Sorts messages by their numbers, so that everybody sees the same order. A message that is being uploaded gets a
 * greater number when it arrives: then it moves below those that have overtaken it, but not below those that still
 * wait. Lines that only this page knows have no number, and stay where they were added.
 */
function putInOrder(list: MessageEntry[], from: number): void {
  const entry = list[from]!;
  const isBefore = (other: MessageEntry) => other.sequence > 0 && other.sequence < entry.sequence && !isOnItsWay(other);
  if (entry.sequence === 0) return;
  list.splice(from, 1);
  let to = list.findLastIndex(isBefore) + 1;
  while (to < from && list[to]!.sequence <= entry.sequence) to += 1;
  list.splice(to, 0, entry);
  if (to === from) return;
  for (const at of [from, to, to + 1]) {
    const message = list[at] && message_cache.getMessage(list[at].uniqid);
    if (message) list[at] = keep(withTimes([message], list.slice(0, at), "bottom")[0]!);
  }
}

/**
 * Decides once, when a message is added, whether it shows its time. If later neighbours changed that, rows would move.
 */
function withTimes(messages: PageMessage[], list: readonly MessageEntry[], side: "top" | "bottom"): PageMessage[] {
  const marks = showTimeAfterPause(messages, list, side);
  return messages.map((message, at) => ({
    ...message,
    showsTime: marks[at] && !isLocalNotice(message),
  }));
}
