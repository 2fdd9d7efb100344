import { computed, type Ref, ref, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { bigIntMoreThanOther } from "../../../../common/bigIntTool.ts";
import { hiddenEditor } from "../../../lib/conversation/rules.ts";
import { isRevoke } from "../../../lib/message/state.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { t, tc } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { News } from "../../../store/modules/message/openMessages.ts";
import type { Reading } from "./reading.ts";

interface Guide {
  /** Empty while the button is hidden. */
  text: Readonly<Ref<string>>;
  follow(): Promise<void>;
}

const placeOf = (id: MessageId | undefined) => useMessage().currMessages.findIndex(({ messageId }) => messageId === id);

/** True too for a message that is older than all listed ones. */
function isAbove(id: MessageId, shown: MessageId): boolean {
  const place = placeOf(id);
  const [first] = useMessage().currMessages;
  return place < 0 ? bigIntMoreThanOther(id, first?.messageId ?? id) === -1 : place < placeOf(shown);
}

/**
 * Where the new messages begin, with a button that leads there and one that leads to each mention. Neither is shown for
 * messages that are visible at once.
 */
export function useNewsGuides({ opening, visible, leadTo, find }: Reading) {
  const store = useMessage();
  const news = shallowRef<News>();
  /** The first new message has not been visible yet. */
  const isAhead = ref(false);
  const mentionIds = shallowRef<readonly MessageId[]>([]);
  /** The new messages of a conversation that was just opened, until it is known which messages are visible. */
  let arrived: News | undefined;

  watch(
    () => store.currentConversationId,
    () => {
      news.value = undefined;
      isAhead.value = false;
      mentionIds.value = [];
      arrived = undefined;
    },
    { flush: "sync" },
  );
  watch([opening, () => store.news], ([state, found]) => {
    if (state === "done" && found.count > 0) arrived = found;
  });

  watch(visible, (entries) => {
    const [top] = entries;
    if (!top) return;
    const seen = new Set(entries.map(({ messageId }) => messageId));
    if (arrived) {
      const isSeenWhole = !arrived.firstId || seen.has(arrived.firstId);
      // A few more messages that are read at once must not remove the button for the earlier ones.
      if (!isSeenWhole || !isAhead.value) news.value = isSeenWhole ? undefined : arrived;
      mentionIds.value = [...new Set([...mentionIds.value, ...arrived.mentionIds])];
      isAhead.value ||= !isSeenWhole;
      arrived = undefined;
    }
    isAhead.value &&= news.value?.firstId !== undefined && isAbove(news.value.firstId, top.messageId);
    mentionIds.value = mentionIds.value.filter((id) => !seen.has(id));
  });

  const firstNewId = computed(() => news.value?.firstId);
  const beginning: Guide = {
    text: computed(() => {
      if (!isAhead.value || !news.value) return "";
      return news.value.hasReceipt ? t("回执消息") : tc("{a}条新信息", news.value.count);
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

/** The button that leads to messages received while somebody reads older ones, and from there to the end. */
export function useDownGuide({ isAtEnd, isLedAway, visible, leadTo, leadToNewest }: Reading): Guide {
  const store = useMessage();
  /** The new messages that have not been visible yet, although they may be listed already. */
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

  /** Leaves out messages that were deleted or recalled since. */
  const waiting = computed(() => {
    if (counted.value.size === 0) return [];
    const listed = store.currMessages.filter(({ uniqid }) => !isRevoke(message_cache.getMessage(uniqid)));
    const existing = new Set([...listed.map(({ messageId }) => messageId), ...store.newMessageIds]);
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
