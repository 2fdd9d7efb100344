import { computed, type Ref, ref, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { bigIntMoreThanOther } from "../../../../common/bigIntTool.ts";
import { hiddenEditor } from "../../../lib/conversation/rules.ts";
import { t, tc } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { News } from "../../../store/modules/message/openMessages.ts";
import type { Reading } from "./reading.ts";

interface Guide {
  /** Empty while it is not shown. */
  text: Readonly<Ref<string>>;
  follow(): Promise<void>;
}

const placeOf = (id: MessageId | undefined) => useMessage().currMessages.findIndex(({ messageId }) => messageId === id);

/** Also when it is above all that is listed. */
function isAbove(id: MessageId, shown: MessageId): boolean {
  const place = placeOf(id);
  const [first] = useMessage().currMessages;
  return place < 0 ? bigIntMoreThanOther(id, first?.messageId ?? id) === -1 : place < placeOf(shown);
}

/**
 * Where that begins which was new when somebody has come, and the ways there and to each message that calls for them.
 * What they see at once needs neither.
 */
export function useNewsGuides({ opening, visible, leadTo, find }: Reading) {
  const store = useMessage();
  const firstNewId = ref<MessageId>();
  const isAhead = ref(false);
  const count = ref(0);
  const hasReceipt = ref(false);
  const mentionIds = shallowRef<readonly MessageId[]>([]);
  /** Until it is known what is in sight. */
  let arrived: News | undefined;

  watch(
    () => store.currentConversationId,
    () => {
      firstNewId.value = undefined;
      isAhead.value = false;
      mentionIds.value = [];
      arrived = undefined;
    },
    { flush: "sync" },
  );
  watch([opening, () => store.news], ([state, news]) => {
    if (state === "done" && news.count > 0) arrived = news;
  });

  /** Whoever has not followed the way to earlier ones still begins with those. */
  function take(news: News, seen: ReadonlySet<MessageId | undefined>): void {
    const hasEarlier = isAhead.value && firstNewId.value !== news.firstId;
    if (!hasEarlier) firstNewId.value = seen.has(news.firstId) ? undefined : news.firstId;
    isAhead.value = firstNewId.value !== undefined;
    count.value = news.count + (hasEarlier ? count.value : 0);
    hasReceipt.value = news.hasReceipt || (hasEarlier && hasReceipt.value);
    mentionIds.value = [...new Set([...mentionIds.value, ...news.mentionIds])];
  }

  watch(visible, (entries) => {
    const [top] = entries;
    if (!top) return;
    const seen = new Set(entries.map(({ messageId }) => messageId));
    if (arrived) take(arrived, seen);
    arrived = undefined;
    isAhead.value &&= firstNewId.value !== undefined && isAbove(firstNewId.value, top.messageId);
    mentionIds.value = mentionIds.value.filter((id) => !seen.has(id));
  });

  const beginning: Guide = {
    text: computed(() => {
      if (!isAhead.value) return "";
      return hasReceipt.value ? t("回执消息") : tc("{a}条新信息", count.value);
    }),
    async follow() {
      isAhead.value = false;
      if (firstNewId.value) await leadTo(firstNewId.value);
    },
  };
  const mention: Guide = {
    text: computed(() => (mentionIds.value.length > 0 ? t("有人@我") : "")),
    async follow() {
      const [first, ...others] = mentionIds.value;
      mentionIds.value = others;
      if (first) await find(first);
    },
  };
  const isMentionAbove = computed(() => {
    const [first] = mentionIds.value;
    const [top] = visible.value;
    return first !== undefined && top !== undefined && isAbove(first, top.messageId);
  });

  return { firstNewId, beginning, mention, isMentionAbove };
}

/** The way to what has come while somebody was reading back, and from there to the end. */
export function useDownGuide({ isAtEnd, isLedAway, visible, leadTo, leadToNewest }: Reading): Guide {
  const store = useMessage();
  /** They may be listed before they come into sight, and stay new until then. */
  const counted = shallowRef<ReadonlySet<MessageId>>(new Set());

  watch(
    () => store.arrivedIds,
    (ids) => {
      if (!isAtEnd.value || store.haveMoreNew) counted.value = new Set([...counted.value, ...ids]);
    },
    { flush: "sync" },
  );
  watch([() => store.currentConversationId, isAtEnd], ([id, isEnd], [left]) => {
    if (isEnd || id !== left) counted.value = new Set();
  });
  watch(visible, (entries) => {
    if (counted.value.size === 0) return;
    const lastSeen = placeOf(entries.at(-1)?.messageId);
    const passed = new Set(store.currMessages.slice(0, lastSeen + 1).map(({ messageId }) => messageId));
    counted.value = new Set([...counted.value].filter((id) => !passed.has(id)));
  });

  /** Without those that were deleted since. */
  const waiting = computed(() => {
    if (counted.value.size === 0) return [];
    const existing = new Set([...store.currMessages.map(({ messageId }) => messageId), ...store.newMessageIds]);
    return [...counted.value].filter((id) => existing.has(id));
  });

  return {
    text: computed(() => {
      if (waiting.value.length > 0) return tc("{a}条新信息", waiting.value.length);
      const isAway = !isAtEnd.value && (isLedAway.value || store.haveMoreNew);
      return isAway && !hiddenEditor(store.currentConversation) ? t("回到最新位置") : "";
    }),
    async follow() {
      const [first] = waiting.value;
      if (!first) return leadToNewest();
      await leadTo(first);
      if (placeOf(first) >= 0) counted.value = new Set();
    },
  };
}
