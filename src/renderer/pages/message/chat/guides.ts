/*
 * Works out the labels and targets of two guides, one up to the first unread message and one down
 * to newer ones. When opening is done, the next non-empty set of visible rows decides whether the
 * first unread message lies above them; later sets only check whether it has been reached. The
 * downward guide is computed from the store alone. Everything remembered is reset when the
 * conversation changes.
 */
import { computed, type Ref, ref, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { hiddenEditor } from "../../../lib/conversation/rules.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { t, tc } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { MessageEntry } from "../../../store/modules/message/messageList.ts";

/** Above this nobody reads them one by one. */
const MOST_UNREAD = 40;

interface Reading {
  opening: Readonly<Ref<string>>;
  visible: Readonly<Ref<readonly MessageEntry[]>>;
  leadTo(messageId: MessageId): Promise<void>;
  leadToNewest(): Promise<void>;
}

/** The ways to what is new, where it is not to be seen: above when a chat is opened, below while somebody reads back. */
export function useGuides({ opening, visible, leadTo, leadToNewest }: Reading) {
  const store = useMessage();
  const firstUnreadId = ref<MessageId>();
  // Governs the upward guide alone. firstUnreadId stays set after this turns false, until another
  // conversation is opened.
  const isUnreadAhead = ref(false);
  /** The marks go as soon as the conversation counts as read. */
  let marks = marksOf();

  // Synchronous, so that the marks are copied at the moment of the change, before they can be
  // cleared.
  watch(
    () => store.currentConversationId,
    () => {
      firstUnreadId.value = undefined;
      isUnreadAhead.value = false;
      marks = marksOf();
    },
    { flush: "sync" },
  );

  // Copies the two flags instead of holding the conversation, whose own flags may change later.
  function marksOf() {
    const id = store.currentConversationId;
    const { hasAtMe = false, hasRecieptMessage = false } = (id && conversation_cache.getConv(id)) || {};
    return { hasAtMe, hasRecieptMessage };
  }

  // True between the end of opening and the first rows seen after it, so the search for unread
  // messages runs once per opening.
  let isLookedFor = false;
  watch(opening, (state) => {
    isLookedFor = state === "done";
  });
  watch(visible, (entries) => {
    const [top] = entries;
    // Without rows there is nothing to compare, and the search stays pending for the next change.
    if (!top) return;
    const placeOf = (id: MessageId | undefined) => store.currMessages.findIndex(({ messageId }) => messageId === id);
    if (isLookedFor) {
      isLookedFor = false;
      const count = store.unreadWhenOpened;
      // Counts from the end: of 50 listed messages with 10 unread, the first unread is at place
      // 40. If fewer are listed than are unread, at() gives undefined and no guide appears.
      const first = count > 0 && count <= MOST_UNREAD ? store.currMessages.at(-count) : undefined;
      // With the first unread at place 40 and the top row at 43 the guide shows; with the top row
      // at 40 it does not.
      isUnreadAhead.value = first !== undefined && placeOf(first.messageId) < placeOf(top.messageId);
      if (isUnreadAhead.value) firstUnreadId.value = first?.messageId;
    } else if (isUnreadAhead.value) {
      // Can only turn the guide off. Scrolling down again does not bring it back.
      isUnreadAhead.value = placeOf(firstUnreadId.value) < placeOf(top.messageId);
    }
  });

  // A mention outranks a receipt message, and both outrank the plain count.
  const up = computed(() => {
    if (!isUnreadAhead.value) return "";
    if (marks.hasAtMe) return t("有人@我");
    return marks.hasRecieptMessage ? t("回执消息") : tc("{a}条新信息", store.unreadWhenOpened);
  });

  /** Once the first of them is listed, the way goes on to the end. */
  const firstWaiting = computed(() => {
    // Undefined both when nothing new waits and when the first waiting message is already listed;
    // goDown then leads to the newest.
    const [first] = store.newMessageIds;
    return store.currMessages.some(({ messageId }) => messageId === first) ? undefined : first;
  });
  const down = computed(() => {
    if (!store.haveMoreNew) return "";
    if (firstWaiting.value) return tc("{a}条新信息", store.newMessageIds.length);
    return hiddenEditor(store.currentConversation) ? "" : t("回到最新位置");
  });

  return {
    firstUnreadId,
    up,
    down,
    async goUp(): Promise<void> {
      // Cleared before the wait, so the guide disappears at once and not after the scrolling.
      isUnreadAhead.value = false;
      if (firstUnreadId.value) await leadTo(firstUnreadId.value);
    },
    goDown: (): Promise<void> => (firstWaiting.value ? leadTo(firstWaiting.value) : leadToNewest()),
  };
}
