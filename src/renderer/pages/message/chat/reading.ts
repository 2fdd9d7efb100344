import { computed, nextTick, onMounted, onScopeDispose, type Ref, ref, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { Event } from "../../../lib/event.ts";
import { getConversationVisibleMsg } from "../../../lib/messageTool/places.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { MessageEntry } from "../../../store/modules/message/messageList.ts";

/** Older and newer messages are fetched before somebody gets to the end of what is listed. */
const FETCH_WITHIN_PX = 1500;
const SETTLED_AFTER_MS = 100;
const MARKED_FOR_MS = 800;

/**
 * Where somebody reads in the open conversation. At its end the view follows what is written. Anywhere else the browser
 * keeps the line that is being read, without stopping the wheel.
 */
export function useReading(
  scroller: Ref<HTMLElement | null>,
  /** The messages are there, or cannot be had. */
  opened: () => void,
) {
  const store = useMessage();
  const opening = ref<"running" | "done" | "failed">("running");
  const isAtEnd = ref(true);
  const loading = ref<"top" | "bottom">();
  /** Somebody is being led to it: its row has to be there. */
  const wantedId = ref<MessageId>();
  const markedId = ref<MessageId>();
  const visible = shallowRef<readonly MessageEntry[]>([]);
  let isBeginningListed = false;
  let isEndAwaited = false;
  let lastOffset = 0;
  let lastRange = 0;

  const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
    scrollHeight - scrollTop - clientHeight;

  // Opening

  async function open(): Promise<void> {
    const id = store.currentConversationId;
    if (!id || !scroller.value) return;
    opening.value = "running";
    loading.value = undefined;
    isEndAwaited = false;
    const isShown = await store.selectConversation(scroller.value.clientHeight);
    if (isShown === undefined) return;
    const place = getConversationVisibleMsg(id);
    if (place) await moveTo(place, "start");
    else await moveToEnd();
    opening.value = isShown ? "done" : "failed";
    opened();
  }

  onMounted(open);
  watch(() => store.currentConversationId, open);

  // Moving

  async function moveToEnd(): Promise<void> {
    isBeginningListed = false; // the list may be another one
    await nextTick();
    isAtEnd.value = true;
    follow();
    scrolled();
  }

  /** Before the next picture is painted: whatever has changed its height, or the view its own. */
  function follow(): void {
    if (isAtEnd.value && scroller.value) scroller.value.scrollTop = scroller.value.scrollHeight;
  }

  async function moveTo(messageId: MessageId, block: "start" | "center"): Promise<void> {
    isBeginningListed = false;
    isAtEnd.value = false;
    wantedId.value = messageId;
    await nextTick();
    document.getElementById(`Message:${messageId}`)?.scrollIntoView({ block });
    wantedId.value = undefined;
    scrolled();
  }

  /** Wherever it is in the conversation. */
  async function leadTo(messageId: MessageId): Promise<void> {
    const isListed = store.currMessages.some((entry) => entry.messageId === messageId);
    if (isListed || (await store.loadMsgItemCurrMessageById(messageId))) await moveTo(messageId, "center");
  }

  async function leadToNewest(): Promise<void> {
    if (!store.haveMoreNew || (await store.showNewest())) await moveToEnd();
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

  /** Whoever writes sees what they have written. Messages in between may still be on their way. */
  watch(
    () => store.scrollToBottomAuto,
    (isWanted) => {
      if (!isWanted) return;
      store.setScrollToBottomAuto(false);
      if (store.haveMoreNew) isEndAwaited = true;
      else moveToEnd();
    },
  );
  watch(
    () => store.currMessages,
    () => {
      settleSoon();
      if (!isEndAwaited || store.haveMoreNew) return;
      isEndAwaited = false;
      moveToEnd();
    },
  );

  // Scrolling

  function scrolled(): void {
    const view = scroller.value;
    if (!view) return;
    const range = view.scrollHeight - view.clientHeight;
    const isByContent = range !== lastRange;
    lastRange = range;
    // The browser keeps the line also where the end is to be kept.
    if (isByContent && isAtEnd.value) follow();
    const isUp = view.scrollTop < lastOffset;
    lastOffset = view.scrollTop;
    isAtEnd.value = !store.haveMoreNew && distanceToEnd(view) <= 1;
    if (isUp && view.scrollTop < FETCH_WITHIN_PX && !isBeginningListed) load("top");
    if (!isUp && distanceToEnd(view) < FETCH_WITHIN_PX) load("bottom");
    settleSoon();
  }

  /** Against an end of the list: there may be more by now. */
  function pushed(isUp: boolean): void {
    const view = scroller.value;
    if (view && isUp && view.scrollTop <= 1) load("top");
    if (view && !isUp && distanceToEnd(view) <= 1) load("bottom");
  }

  async function load(direction: "top" | "bottom"): Promise<void> {
    if (opening.value !== "done" || loading.value || (direction === "bottom" && !store.haveMoreNew)) return;
    loading.value = direction;
    const hasMore = await store.loadConversationMessage(direction);
    if (hasMore === undefined) return;
    loading.value = undefined;
    if (direction === "top") isBeginningListed = !hasMore;
  }

  /** At its very top the browser keeps nothing. */
  watch(
    () => store.currMessages,
    async () => {
      const view = scroller.value;
      if (!view || view.scrollTop > 0 || isAtEnd.value) return;
      const [row] = articlesInSight(view);
      const top = row?.getBoundingClientRect().top ?? 0;
      await nextTick();
      if (row?.isConnected) view.scrollTop += row.getBoundingClientRect().top - top;
    },
  );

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
    store.rememberPlace(isAtEnd.value ? undefined : first.messageId);
    store.confirmMessage(visible.value);
  }

  /** None while another tab is in front. */
  function rowsInSight(): readonly MessageEntry[] {
    const view = scroller.value;
    if (!view) return [];
    const ids = new Set(articlesInSight(view).map(({ id }) => id));
    return store.currMessages.filter(({ messageId }) => ids.has(`Message:${messageId}`));
  }

  function see(): void {
    if (!store.winIsFocused || !scroller.value?.clientHeight) return;
    store.clearSelectConvUnreadCount();
    settleSoon();
  }
  watch([() => store.winIsFocused, () => store.currentConversation], see);

  return {
    opening: computed(() => opening.value),
    isAtEnd: computed(() => isAtEnd.value),
    wantedId: computed(() => wantedId.value),
    markedId: computed(() => markedId.value),
    visible: computed(() => visible.value),
    open,
    scrolled,
    pushed,
    resized(): void {
      follow();
      settleSoon();
    },
    leadTo,
    leadToNewest,
  };
}

function articlesInSight(view: HTMLElement): HTMLElement[] {
  const area = view.getBoundingClientRect();
  return [...view.querySelectorAll("article")].filter((row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom > area.top && top < area.bottom;
  });
}
