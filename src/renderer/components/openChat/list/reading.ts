import { nextTick, onMounted, onScopeDispose, type Ref, readonly, ref, watch } from "vue";
import type { ConversationId, MessageId } from "../../../../bridge/ids.ts";
import { toast } from "../../../lib/appHelper.ts";
import { getConversationVisibleMsg, getVisibleMsgBottom } from "../../../lib/conversation/places.ts";
import { useBus } from "../../../lib/listening.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { distanceToEnd, messageIdOf, placeIn, rowsInSight } from "../../messages/list/geometry.ts";
import { FETCH_WITHIN_PX, useScroller, useShortList } from "../../messages/list/scroller.ts";
import { useSeeing } from "./seeing.ts";

/** Within this distance from the end, new messages are listed at once. Farther up somebody reads older ones. */
const NEAR_END_PX = 200;
const FOUND_FOR_MS = 800;

export type Reading = ReturnType<typeof useReading>;

/** The reading position in the open conversation, and which of its messages are listed around it. */
export function useReading(element: Ref<HTMLElement | null>) {
  const store = useMessage();
  const scroller = useScroller(
    element,
    () => store.currMessages,
    () => !store.haveMoreNew,
    () => store.showMultiSelectCheckbox,
  );
  const { isAtEnd } = scroller;
  const opening = ref<"running" | "done" | "failed">("running");
  /** Older messages could not be loaded. This is tried again on request, or when anything arrives. */
  const missing = ref<"failed" | "reading">();
  let openingId: ConversationId | undefined;
  const { visible, wasSeen, lookSoon, lookWhileScrolling } = useSeeing(
    scroller,
    () => opening.value === "done" && openingId === store.currentConversationId,
  );
  /** The view was moved by a link or button, not by scrolling, so a button that leads back is needed. */
  const isLedAway = ref(false);
  const foundId = ref<MessageId>();
  let loading: Promise<void> | undefined;
  let isBeginningListed = false;
  let isEndAwaited = false;

  // Opening

  async function open(): Promise<void> {
    const id = store.currentConversationId;
    if (!id) return;
    missing.value = openingId === id && missing.value ? "reading" : undefined;
    openingId = id;
    opening.value = "running";
    isLedAway.value = false;
    isEndAwaited = false;
    loading = undefined;
    const isShown = await store.selectConversation(element.value?.clientHeight ?? 0);
    if (isShown === undefined) return;
    const place = getConversationVisibleMsg(id);
    await (place ? showRow(place, getVisibleMsgBottom(id)) : showEnd());
    if (store.currentConversationId !== id) return;
    opening.value = isShown ? "done" : "failed";
    missing.value = isShown ? undefined : "failed";
    store.clearRedPointInConv(id);
    changed();
  }

  onMounted(open);
  watch(() => store.currentConversationId, open);
  watch([() => store.currMessages, () => store.arrivedIds], () => opening.value === "failed" && open());

  const tryAgain = () => (opening.value === "failed" ? open() : load("top"));

  // Moving

  async function showEnd(): Promise<void> {
    isBeginningListed = false; // another list may be shown now
    await scroller.showEnd();
    changed();
  }

  async function showRow(messageId: MessageId, place?: number): Promise<void> {
    const id = store.currentConversationId;
    isBeginningListed = false;
    isLedAway.value = true;
    if (!(await scroller.showRow(messageId, place)) && store.haveMoreNew) {
      await load("bottom");
      if (store.currentConversationId !== id) return;
      await scroller.showRow(messageId, place);
    }
    const view = scroller.shown();
    if (view && opening.value === "done") rememberPlace(view);
    changed();
  }

  /** Answers whether the messages were loaded. Says so if that has failed. */
  function isRead(answer: boolean | undefined): boolean {
    if (answer === false) toast(t("信息拉取失败"));
    return answer === true;
  }

  /** Moves to a message that may not be listed yet. Answers whether it is shown now. */
  async function leadTo(messageId: MessageId): Promise<boolean> {
    const id = store.currentConversationId;
    const isListed = store.currMessages.some((entry) => entry.messageId === messageId);
    if (!isListed && !isRead(await store.loadMsgItemCurrMessageById(messageId))) return false;
    await showRow(messageId);
    return store.currentConversationId === id;
  }

  /** Answers whether the newest message is shown now. */
  async function leadToNewest(): Promise<boolean> {
    const id = store.currentConversationId;
    if (store.haveMoreNew && !isRead(await store.showNewest())) return false;
    await showEnd();
    return store.currentConversationId === id;
  }

  let foundTimer: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(foundTimer));
  /** Moves to a message and highlights it for a moment. */
  async function find(messageId: MessageId): Promise<void> {
    await leadTo(messageId);
    foundId.value = messageId;
    clearTimeout(foundTimer);
    foundTimer = setTimeout(() => {
      foundId.value = undefined;
    }, FOUND_FOR_MS);
  }
  useBus("Event:jumpShowMessageItem", find);
  useBus("showNewest", leadToNewest);

  /** After sending, the view moves to the end. It waits until the messages in between are loaded. */
  watch([() => store.scrollToBottomAuto, () => store.currMessages], ([isWanted]) => {
    lookSoon();
    if (isWanted) store.setScrollToBottomAuto(false);
    isEndAwaited ||= isWanted;
    if (!isEndAwaited || store.haveMoreNew) return;
    isEndAwaited = false;
    showEnd();
  });

  useShortList(
    scroller,
    () => store.currMessages,
    (count) => {
      store.keepNewest(count);
      showEnd();
    },
  );

  /** The view also moves to the end for a message that the engine has not accepted yet. */
  watch(
    () => store.unsentMessages.findLast(({ conversationId }) => conversationId === store.currentConversationId),
    (last, before) => {
      if (!last || last.clientId === before?.clientId || store.wasPassed(last)) return;
      if (opening.value === "done") leadToNewest();
    },
    { flush: "post" },
  );

  // Scrolling

  /** Stored at once, because the next message may come, or the conversation may be left, before scrolling ends. */
  function rememberPlace(view: HTMLElement): void {
    if (isAtEnd.value) isLedAway.value = false;
    const isNearEnd = !store.haveMoreNew && (scroller.belongsToEnd() || distanceToEnd(view) < NEAR_END_PX);
    const [row] = isNearEnd ? [] : rowsInSight(view);
    if (row) store.rememberPlace(messageIdOf(row), placeIn(view, row));
    else if (isNearEnd) store.rememberPlace(undefined);
  }

  /**
   * The size of the rows or of the view has changed. Somebody who has stopped near the end stays there when messages
   * are added below.
   */
  function changed(): void {
    scroller.update();
    const view = scroller.shown();
    if (!view || opening.value !== "done") return;
    const isReadingBack = openingId !== undefined && getConversationVisibleMsg(openingId) !== undefined;
    if (isReadingBack || isAtEnd.value || distanceToEnd(view) > FETCH_WITHIN_PX) rememberPlace(view);
    lookSoon();
  }

  const hasOlder = () => !isBeginningListed && !missing.value;

  /** The first page only fills the view, so older messages are loaded before somebody scrolls to them. */
  watch(visible, () => {
    const view = scroller.shown();
    if (view && view.scrollTop < FETCH_WITHIN_PX && hasOlder()) load("top");
  });

  function scrolled(): void {
    const moved = scroller.update();
    const view = scroller.shown();
    if (!view || opening.value !== "done" || moved === 0) return;
    rememberPlace(view);
    lookWhileScrolling();
    if (moved < 0 && view.scrollTop < FETCH_WITHIN_PX && hasOlder()) load("top");
    if (moved > 0 && distanceToEnd(view) < FETCH_WITHIN_PX) load("bottom");
  }

  /** Wheel or key. At an end of the list this loads again, because there may be more messages by now. */
  function pushed(direction: "top" | "bottom"): void {
    const view = scroller.shown();
    if (!view || opening.value !== "done") return;
    if (direction === "top") {
      scroller.pushedUp();
      store.passUnsent();
    }
    if ((direction === "top" ? view.scrollTop : distanceToEnd(view)) <= 1) load(direction);
  }

  /** Loads one page. A second request waits for the running one. */
  async function load(direction: "top" | "bottom"): Promise<void> {
    if (direction === "bottom" && !store.haveMoreNew) return;
    if (direction === "top" && missing.value) missing.value = "reading";
    loading ??= store.loadConversationMessage(direction).then(async (count) => {
      if (count === undefined) return;
      loading = undefined;
      if (direction === "top") {
        isBeginningListed = count === 0;
        missing.value = count === false ? "failed" : undefined;
      }
      await nextTick();
      changed(); // an empty page changes no size, but the list may now include the newest message
    });
    await loading;
  }

  return {
    opening: readonly(opening),
    missing: readonly(missing),
    isLedAway: readonly(isLedAway),
    foundId: readonly(foundId),
    isAtEnd,
    wantedId: scroller.wantedId,
    visible,
    wasSeen,
    tryAgain,
    changed,
    scrolled,
    pushed,
    leadTo,
    find,
    leadToNewest,
  };
}
