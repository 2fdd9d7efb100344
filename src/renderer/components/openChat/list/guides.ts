import { computed, type Ref, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { bigIntMoreThanOther } from "../../../../common/bigIntTool.ts";
import { hiddenEditor } from "../../../lib/conversation/rules.ts";
import { t, tc } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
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
 * Leads to the latest messages that were never in sight, and back to the newest one. The engine knows which they are:
 * here is only known whether somebody was led to them and still reads there.
 */
export function useUnseen({ visible, wasSeen, isAtEnd, isLedAway, leadTo, leadToNewest }: Reading) {
  const store = useMessage();
  /** What was the newest message when somebody was led to the unseen ones. Nothing once they are at the end again. */
  const ledAt = shallowRef<MessageId>();
  /** The last message up to which the others were given up: the engine tells it later. */
  const givenUpTo = shallowRef<MessageId>();
  /** Where the line stands. */
  const firstNewId = shallowRef<MessageId>();

  const isInSight = (id: MessageId) => visible.value.some(({ messageId }) => messageId === id);
  const isGivenUp = (id: MessageId) => givenUpTo.value !== undefined && bigIntMoreThanOther(id, givenUpTo.value) !== 1;
  const isAboveView = (id: MessageId) => visible.value.length > 0 && isAbove(id, visible.value[0]!.messageId);
  /** Whether somebody who reads on comes to it soon. */
  const isNext = (id: MessageId) => {
    const beyondView = placeOf(id) - placeOf(visible.value.at(-1)?.messageId);
    return !isAboveView(id) && placeOf(id) >= 0 && beyondView <= visible.value.length;
  };

  const unseen = computed(() => {
    const conversation = store.currentConversation;
    if (!conversation || visible.value.length === 0) return undefined;
    const { unreadCount, firstUnreadId, missedCount = 0, firstMissedId, lastMessageId } = conversation;
    // What comes while its end is in sight is read at once, and does not hide the way to earlier ones.
    const isWaiting = unreadCount > 0 && firstUnreadId && (!isAtEnd.value || isAboveView(firstUnreadId));
    if (isWaiting) return { firstId: firstUnreadId, count: unreadCount, isReadOn: ledAt.value === lastMessageId };
    if (!firstMissedId || missedCount === 0) return undefined;
    return { firstId: firstMissedId, count: missedCount, isReadOn: ledAt.value !== undefined };
  });

  watch(
    () => store.currentConversationId,
    () => {
      ledAt.value = undefined;
      givenUpTo.value = undefined;
      firstNewId.value = undefined;
    },
    { flush: "sync" },
  );
  watch(isAtEnd, (isEnd) => {
    if (isEnd) ledAt.value = undefined;
  });
  // The line does not move while somebody reads on from it. Only now it is known what is in sight after a jump.
  watch(visible, () => {
    const firstId = unseen.value?.firstId;
    const isRead = firstNewId.value && isInSight(firstNewId.value);
    if (firstId && !isRead && !isNext(firstId)) firstNewId.value = firstId;
  });

  const toUnseen: GuideToMessage = {
    text: computed(() => {
      if (!unseen.value) return "";
      const { firstId, count, isReadOn } = unseen.value;
      const isKnown = isInSight(firstId) || wasSeen(firstId) || isGivenUp(firstId);
      return isKnown || (isReadOn && isNext(firstId)) ? "" : tc("{a}条新信息", count);
    }),
    isAbove: computed(() => Boolean(unseen.value && isAboveView(unseen.value.firstId))),
    async follow() {
      const newestId = store.currentConversation?.lastMessageId;
      if (!unseen.value) return;
      const { firstId } = unseen.value;
      firstNewId.value = firstId;
      if ((await leadTo(firstId)) && !isAtEnd.value) ledAt.value = newestId;
    },
  };

  const toNewest: Guide = {
    text: computed(() => {
      if (toUnseen.text.value && !toUnseen.isAbove.value) return "";
      const isAway = !isAtEnd.value && (isLedAway.value || store.haveMoreNew);
      // Without it, nobody could give up what is unseen in a chat that has no text box.
      const isOffered = ledAt.value !== undefined || !hiddenEditor(store.currentConversation);
      return isAway && isOffered ? t("回到最新位置") : "";
    }),
    /** Whoever was led to the unseen messages and goes back does not want to read the others. */
    async follow() {
      const [conversationId, newestId] = [store.currentConversationId, ledAt.value];
      if (!(await leadToNewest()) || !conversationId || !newestId) return;
      givenUpTo.value = newestId;
      store.giveUpTo(conversationId, newestId);
    },
  };
  return { firstNewId, toUnseen, toNewest };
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
