import { shallowRef } from "vue";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import { toast } from "../../../lib/appHelper.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";

interface Month {
  year: number;
  /** Counted from 0. */
  month: number;
  /** The first message of each day with messages. */
  firsts: ReadonlyMap<number, MessageId>;
}

/** The days of a month that have messages. */
export function useMessageDays(conversationId: () => ConversationId) {
  const shown = shallowRef<Month>();

  async function read(year: number, month: number): Promise<void> {
    const asked: Month = { year, month, firsts: new Map() };
    const isAsBefore = shown.value?.year === year && shown.value.month === month;
    const before = isAsBefore ? shown.value!.firsts : asked.firsts;
    shown.value = { ...asked, firsts: before };
    const waiting = shown.value;
    const answer = await requestInTime("conversation/search", {
      searchType: "messagesInConver",
      conversationId: conversationId(),
      startTime: Number(new Date(year, month, 1)) / 1000,
      endTime: Number(new Date(year, month + 1, 1)) / 1000 - 1,
      isNeedKeyword: false,
    });
    if (shown.value !== waiting) return;
    if (answer.code !== 0) return toast(reasonOf(answer, t("信息拉取失败")));
    const firsts = new Map<number, MessageId>();
    for (const { messageId, sendTime } of answer.data.messages ?? []) {
      const day = new Date(sendTime * 1000).getDate();
      if (!firsts.has(day)) firsts.set(day, messageId);
    }
    shown.value = { year, month, firsts };
  }

  function firstOf(date: Date): MessageId | undefined {
    const month = shown.value;
    if (date.getFullYear() !== month?.year || date.getMonth() !== month.month) return undefined;
    return month.firsts.get(date.getDate());
  }

  return { read, firstOf };
}
