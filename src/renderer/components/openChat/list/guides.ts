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

/** A guide to a message that may be on either side of those in sight. */
interface GuideToMessage extends Guide {
  isAbove: Readonly<Ref<boolean>>;
}

const placeOf = (id: MessageId | undefined) => useMessage().currMessages.findIndex(({ messageId }) => messageId === id);

/** True too for a message that is older than all listed ones. */
function isAbove(id: MessageId, shown: MessageId): boolean {
  const place = placeOf(id);
  const [first] = useMessage().currMessages;
  return place < 0 ? bigIntMoreThanOther(id, first?.messageId ?? id) === -1 : place < placeOf(shown);
}

/**
 * Where the messages begin that were never seen, with a button that leads there. It is hidden while that message is in
 * sight, and gone once it was seen: whoever has only passed it still finds the way back.
 */
export function useBeginning({ opening, visible, wasSeen, isAtEnd, leadTo }: Reading) {
  const store = useMessage();
  const news = shallowRef<News>();
  /** The first new message was not seen yet, and nobody was led there. */
  const isAhead = ref(false);
  const isFirstInSight = ref(false);
  /** What is newer than all that was seen, while it lies below those in sight. */
  const below = shallowRef<News>();
  /** The person was led to the first new message, or has found it. */
  let isFound = false;
  /** What is new in a conversation that was just opened, until it is known which messages are visible. */
  let arrived: News | undefined;

  watch(
    () => store.currentConversationId,
    () => {
      news.value = undefined;
      below.value = undefined;
      isAhead.value = false;
      isFound = false;
      arrived = undefined;
    },
    { flush: "sync" },
  );
  watch([opening, () => store.news], ([state, found]) => {
    if (state === "done" && found.firstId) arrived = found;
  });

  watch(visible, (entries) => {
    const [top] = entries;
    if (!top) return;
    const isInSight = (id: MessageId | undefined) => entries.some(({ messageId }) => messageId === id);
    if (arrived) {
      // A few more messages that are read at once change nothing about the earlier ones.
      const isReadAtOnce = isAhead.value && isAtEnd.value && arrived.unreadCount <= entries.length;
      const isSeenWhole = isInSight(arrived.firstId) && isAtEnd.value;
      if (!isReadAtOnce) {
        news.value = isSeenWhole ? undefined : arrived;
        isAhead.value = !isSeenWhole;
        isFound = false;
      }
      below.value = arrived;
      arrived = undefined;
    }
    const firstId = news.value?.firstId;
    isFirstInSight.value = isInSight(firstId);
    if (firstId && wasSeen(firstId)) {
      isAhead.value = false;
      isFound = true;
    }
    const firstBelow = below.value?.firstUnreadId;
    const isBelow = firstBelow && !isAtEnd.value && !isInSight(firstBelow) && !isAbove(firstBelow, top.messageId);
    if (!isBelow) below.value = undefined;
    const newest = store.currMessages.at(-1)?.messageId;
    if (isAtEnd.value && newest && wasSeen(newest)) goOn();
  });

  /** The person goes on to the newest message. If they had found the first new one, they want no way back to it. */
  function goOn(): void {
    if (isFound) store.skipMissed();
    isFound = false;
  }

  const beginning: GuideToMessage = {
    text: computed(() => {
      // The way down leads there too.
      const isNextBelow = below.value !== undefined && below.value.firstUnreadId === news.value?.firstId;
      const isWanted = isAhead.value && !isFirstInSight.value && !isNextBelow;
      return isWanted && news.value ? tc("{a}条新信息", news.value.count) : "";
    }),
    isAbove: computed(() => {
      const [top] = visible.value;
      const firstId = news.value?.firstId;
      return firstId !== undefined && top !== undefined && isAbove(firstId, top.messageId);
    }),
    async follow() {
      isAhead.value = false;
      isFound = true;
      if (news.value?.firstId) await leadTo(news.value.firstId);
    },
  };
  return { firstNewId: computed(() => news.value?.firstId), beginning, below, goOn };
}

/** Leads to the messages that mention this person or want a receipt, until each of them was seen. */
export function useMentionsAndReceipts(
  { visible, wasSeen, find }: Reading,
  field: "mentionIds" | "receiptIds",
): GuideToMessage {
  const store = useMessage();
  const waiting = shallowRef<readonly MessageId[]>([]);
  watch(visible, (entries) => {
    const inSight = new Set(entries.map(({ messageId }) => messageId));
    const ids = (entries.length > 0 && store.currentConversation?.[field]) || [];
    waiting.value = ids.filter((id) => !inSight.has(id) && !wasSeen(id));
  });
  return {
    text: computed(() => {
      if (waiting.value.length === 0) return "";
      return field === "mentionIds" ? t("有人@我") : t("回执消息");
    }),
    isAbove: computed(() => {
      const [first] = waiting.value;
      const [top] = visible.value;
      return first !== undefined && top !== undefined && isAbove(first, top.messageId);
    }),
    async follow() {
      const [first, ...others] = waiting.value;
      waiting.value = others;
      if (first) await find(first);
    },
  };
}

/**
 * The button that leads to messages received while somebody reads older ones, and from there to the end. It gives way
 * to `beginning` while that one leads down.
 */
export function useDownGuide(
  reading: Reading,
  { firstNewId, beginning, below, goOn }: ReturnType<typeof useBeginning>,
): Guide {
  const { isAtEnd, isLedAway, visible, leadTo, leadToNewest } = reading;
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
  // These are counted there already.
  watch(below, (news) => {
    if (news) counted.value = new Set();
  });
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
      if (beginning.text.value && !beginning.isAbove.value) return "";
      const count = (below.value?.unreadCount ?? 0) + waiting.value.length;
      if (count > 0) return tc("{a}条新信息", count);
      const isAway = !isAtEnd.value && (isLedAway.value || store.haveMoreNew);
      return isAway && !hiddenEditor(store.currentConversation) ? t("回到最新位置") : "";
    }),
    async follow() {
      const first = below.value?.firstUnreadId ?? waiting.value[0];
      if (!first) {
        goOn();
        return leadToNewest();
      }
      below.value = undefined;
      await (first === firstNewId.value ? beginning.follow() : leadTo(first));
      if (placeOf(first) >= 0) counted.value = new Set();
    },
  };
}
