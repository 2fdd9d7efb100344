import type { VirtualizerHandle } from "virtua/vue";
import { computed, nextTick, onMounted, onScopeDispose, type Ref, ref, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { Event } from "../../../lib/event.ts";
import { getConversationVisibleMsg } from "../../../lib/messageTool/places.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { MessageEntry } from "../../../store/modules/message/messageList.ts";
import { changeOf } from "./listChange.ts";

/** Older and newer messages are fetched before somebody gets to the end of what is listed. */
const FETCH_WITHIN_PX = 800;
const SETTLED_AFTER_MS = 100;
const MARKED_FOR_MS = 800;

/**
 * Where somebody reads in the open conversation. At its end the list follows what is written; anywhere else nothing
 * but the person's own hand moves it.
 */
export function useReading(
  scroller: Ref<HTMLElement | null>,
  rows: Ref<VirtualizerHandle | null>,
  /** The messages are there, or cannot be had. */
  opened: () => void,
) {
  const store = useMessage();
  const isFollowing = ref(true);
  const opening = ref<"running" | "done" | "failed">("running");
  const isPrepended = ref(false);
  const loading = ref<"top" | "bottom">();
  const markedId = ref<MessageId>();
  const visible = shallowRef<readonly MessageEntry[]>([]);
  let isBeginningListed = false;
  let isEndAwaited = false;
  let lastOffset = 0;

  const lastIndex = () => store.currMessages.length - 1;
  const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
    scrollHeight - scrollTop - clientHeight;

  // Opening

  async function open(): Promise<void> {
    const id = store.currentConversationId;
    if (!id || !scroller.value) return;
    opening.value = "running";
    loading.value = undefined;
    isBeginningListed = isEndAwaited = false;
    isFollowing.value = true;
    const isShown = await store.selectConversation(scroller.value.clientHeight);
    if (isShown === undefined) return;
    opening.value = isShown ? "done" : "failed";
    const place = getConversationVisibleMsg(id);
    await nextTick();
    if (place) moveTo(place, "start");
    else moveToEnd();
    settleSoon();
    opened();
  }

  onMounted(open);
  watch(() => store.currentConversationId, open);

  // Moving

  function moveToEnd(): void {
    isFollowing.value = true;
    rows.value?.scrollToIndex(lastIndex(), { align: "end" });
  }

  function moveTo(messageId: MessageId, align: "start" | "center"): void {
    const index = store.currMessages.findIndex((entry) => entry.messageId === messageId);
    if (index < 0) return;
    isFollowing.value = false;
    rows.value?.scrollToIndex(index, { align });
  }

  /** Wherever it is in the conversation. */
  async function leadTo(messageId: MessageId): Promise<void> {
    const isListed = store.currMessages.some((entry) => entry.messageId === messageId);
    if (!isListed && !(await store.loadMsgItemCurrMessageById(messageId))) return;
    await nextTick();
    moveTo(messageId, "center");
  }

  async function leadToNewest(): Promise<void> {
    if (store.haveMoreNew && !(await store.showNewest())) return;
    await nextTick();
    moveToEnd();
  }

  let markTimer: ReturnType<typeof setTimeout> | undefined;
  async function showFound(messageId: MessageId): Promise<void> {
    await leadTo(messageId);
    markedId.value = messageId;
    clearTimeout(markTimer);
    markTimer = setTimeout(() => {
      markedId.value = undefined;
    }, MARKED_FOR_MS);
  }
  Event.$on("Event:jumpShowMessageItem", showFound);
  onScopeDispose(() => Event.$off("Event:jumpShowMessageItem", showFound));

  // Following

  watch(
    () => store.currMessages,
    (entries, before) => {
      const change = changeOf(before, entries);
      isPrepended.value = change === "top";
      if (change === "replaced") isBeginningListed = false;
    },
    { flush: "sync" },
  );

  watch(
    () => store.currMessages,
    () => {
      if (isEndAwaited && !store.haveMoreNew) {
        isEndAwaited = false;
        moveToEnd();
      } else if (isFollowing.value && opening.value === "done") {
        moveToEnd();
      }
      settleSoon();
    },
    { flush: "post" },
  );

  watch(
    () => store.scrollToBottomAuto,
    (isWanted) => {
      if (!isWanted) return;
      store.setScrollToBottomAuto(false);
      // What lies between may still be on its way.
      if (store.haveMoreNew) isEndAwaited = true;
      else moveToEnd();
    },
    { flush: "post" },
  );

  /** Rows have changed their height, or the view has. */
  async function resized(): Promise<void> {
    await nextTick();
    if (isFollowing.value && scroller.value) scroller.value.scrollTop = scroller.value.scrollHeight;
    settleSoon();
  }

  // Scrolling

  function scrolled(): void {
    const view = scroller.value;
    if (!view) return;
    const isUp = view.scrollTop < lastOffset;
    lastOffset = view.scrollTop;
    isFollowing.value = !store.haveMoreNew && distanceToEnd(view) <= 1;
    if (opening.value === "done") {
      if (isUp && view.scrollTop < FETCH_WITHIN_PX && !isBeginningListed) load("top");
      if (!isUp && distanceToEnd(view) < FETCH_WITHIN_PX) load("bottom");
    }
    settleSoon();
  }

  /** Against an end of the list: there may be more by now. */
  function pushed(isUp: boolean): void {
    const view = scroller.value;
    if (!view || opening.value !== "done") return;
    if (isUp && view.scrollTop <= 1) load("top");
    else if (!isUp && distanceToEnd(view) <= 1) load("bottom");
  }

  async function load(direction: "top" | "bottom"): Promise<void> {
    if (loading.value || (direction === "bottom" && !store.haveMoreNew)) return;
    loading.value = direction;
    const hasMore = await store.loadConversationMessage(direction);
    if (hasMore === undefined) return;
    loading.value = undefined;
    if (direction === "top") isBeginningListed = !hasMore;
  }

  // What is seen

  let settleTimer: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => {
    clearTimeout(settleTimer);
    clearTimeout(markTimer);
  });
  function settleSoon(): void {
    clearTimeout(settleTimer);
    settleTimer = setTimeout(settle, SETTLED_AFTER_MS);
  }

  function settle(): void {
    visible.value = rowsInSight();
    const [first] = visible.value;
    if (!first || opening.value !== "done") return;
    store.rememberPlace(isFollowing.value ? undefined : first.messageId);
    store.confirmMessage(visible.value);
  }

  /** None while another tab is in front. */
  function rowsInSight(): readonly MessageEntry[] {
    const [view, list] = [scroller.value, rows.value];
    if (!view?.clientHeight || !list || lastIndex() < 0) return [];
    const first = list.findItemIndex(view.scrollTop);
    const last = list.findItemIndex(view.scrollTop + view.clientHeight - 1);
    return store.currMessages.slice(first, last + 1);
  }

  function see(): void {
    if (!store.winIsFocused || !scroller.value?.clientHeight) return;
    store.clearSelectConvUnreadCount();
    settleSoon();
  }
  watch([() => store.winIsFocused, () => store.currentConversation], see);

  return {
    opening: computed(() => opening.value),
    isFollowing: computed(() => isFollowing.value),
    isPrepended: computed(() => isPrepended.value),
    markedId: computed(() => markedId.value),
    visible: computed(() => visible.value),
    open,
    scrolled,
    pushed,
    resized,
    leadTo,
    leadToNewest,
  };
}
