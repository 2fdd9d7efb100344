import { computed, type Ref, ref, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { bigIntMoreThanOther } from "../../../../common/bigIntTool.ts";
import { hiddenEditor } from "../../../lib/conversation/rules.ts";
import { useBus } from "../../../lib/listening.ts";
import { t, tc } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Reading } from "./reading.ts";

/** Above this nobody reads them one by one. */
const MOST_UNREAD = 40;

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

/** The way to the first unread message, when a chat comes into sight with it above the view. */
export function useUpGuide({
  opening,
  visible,
  leadTo,
}: Reading): Guide & { firstUnreadId: Ref<MessageId | undefined> } {
  const store = useMessage();
  const firstUnreadId = ref<MessageId>();
  const isAhead = ref(false);
  const name = ref("");
  let candidate: MessageId | undefined;
  let marks = store.currentConversation;

  watch(
    () => store.currentConversationId,
    () => {
      firstUnreadId.value = undefined;
      isAhead.value = false;
      candidate = undefined;
      // They go as soon as the conversation counts as read.
      marks = store.currentConversation;
    },
    { flush: "sync" },
  );

  /** Counted from the end, before anything more can come. */
  function aim(count: number): void {
    if (count === 0 || count > MOST_UNREAD || store.haveMoreNew) return;
    candidate = store.currMessages.at(-count)?.messageId;
    if (marks?.hasAtMe) name.value = t("有人@我");
    else name.value = marks?.hasRecieptMessage ? t("回执消息") : tc("{a}条新信息", count);
  }
  watch(opening, (state) => state === "done" && aim(store.unreadWhenOpened));
  useBus("chatOnActivated", () => {
    marks = store.currentConversation;
    if (opening.value === "done") aim(store.currentConversationEntry?.unreadCount ?? 0);
  });

  watch(visible, ([top]) => {
    const first = candidate ?? (isAhead.value ? firstUnreadId.value : undefined);
    candidate = undefined;
    if (!top || !first) return;
    isAhead.value = isAbove(first, top.messageId);
    if (isAhead.value) firstUnreadId.value = first;
  });

  return {
    firstUnreadId,
    text: computed(() => (isAhead.value ? name.value : "")),
    async follow() {
      isAhead.value = false;
      if (firstUnreadId.value) await leadTo(firstUnreadId.value);
    },
  };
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
