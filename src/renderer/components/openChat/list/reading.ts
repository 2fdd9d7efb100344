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

/** Nearer to the newest message nobody reads older ones: what comes is listed at once. */
const NEAR_END_PX = 200;
const FOUND_FOR_MS = 800;

export type Reading = ReturnType<typeof useReading>;

/** Where somebody reads in the open conversation, and which of its messages are listed for that. */
export function useReading(element: Ref<HTMLElement | null>) {
  const store = useMessage();
  const scroller = useScroller(
    element,
    () => store.currMessages,
    () => !store.haveMoreNew,
  );
  const { isAtEnd } = scroller;
  const opening = ref<"running" | "done" | "failed">("running");
  /** What stands above the list could not be read. It is tried again when somebody asks for it, or anything comes. */
  const missing = ref<"failed" | "reading">();
  let openingId: ConversationId | undefined;
  const { visible, lookSoon, lookAtRest } = useSeeing(
    scroller,
    () => opening.value === "done" && openingId === store.currentConversationId,
  );
  /** Somebody has not scrolled to where they are, and needs a way back. */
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
    isBeginningListed = false; // the list may be another one
    await scroller.showEnd();
    changed();
  }

  async function showRow(messageId: MessageId, place?: number): Promise<void> {
    isBeginningListed = false;
    isLedAway.value = true;
    if (!(await scroller.showRow(messageId, place)) && store.haveMoreNew) {
      await load("bottom");
      await scroller.showRow(messageId, place);
    }
    const view = scroller.shown();
    if (view && opening.value === "done") rememberPlace(view);
    changed();
  }

  /** Whether the messages are there. A failure is told. */
  function isRead(answer: boolean | undefined): boolean {
    if (answer === false) toast(t("信息拉取失败"));
    return answer === true;
  }

  /** Wherever it is in the conversation. */
  async function leadTo(messageId: MessageId): Promise<void> {
    const isListed = store.currMessages.some((entry) => entry.messageId === messageId);
    if (isListed || isRead(await store.loadMsgItemCurrMessageById(messageId))) await showRow(messageId);
  }

  async function leadToNewest(): Promise<void> {
    if (!store.haveMoreNew || isRead(await store.showNewest())) await showEnd();
  }

  let foundTimer: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(foundTimer));
  /** Leads to one that somebody looks for, and marks it for a moment. */
  async function find(messageId: MessageId): Promise<void> {
    await leadTo(messageId);
    foundId.value = messageId;
    clearTimeout(foundTimer);
    foundTimer = setTimeout(() => {
      foundId.value = undefined;
    }, FOUND_FOR_MS);
  }
  useBus("Event:jumpShowMessageItem", find);

  /** Whoever writes sees what they have written. Messages in between may still be on their way. */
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
      // With a box at each message, some may be picked.
      if (store.showMultiSelectCheckbox) return;
      store.keepNewest(count);
      showEnd();
    },
  );

  /** Also what the engine is slow to take. */
  watch(
    () => store.unsentMessages.findLast(({ conversationId }) => conversationId === store.currentConversationId),
    (last, before) => {
      if (last && last.clientId !== before?.clientId && opening.value === "done") leadToNewest();
    },
    { flush: "post" },
  );

  // Scrolling

  /** At once: the next message may come, or the conversation be left, before the view is at rest. */
  function rememberPlace(view: HTMLElement): void {
    if (isAtEnd.value) isLedAway.value = false;
    const isNearEnd = !store.haveMoreNew && distanceToEnd(view) < NEAR_END_PX;
    const [row] = isNearEnd ? [] : rowsInSight(view);
    if (row) store.rememberPlace(messageIdOf(row), placeIn(view, row));
    else if (isNearEnd) store.rememberPlace(undefined);
  }

  /** The rows or the view have another size. Whoever has stopped near the end stays there when more comes below. */
  function changed(): void {
    scroller.update();
    const view = scroller.shown();
    if (!view || opening.value !== "done") return;
    const isReadingBack = openingId !== undefined && getConversationVisibleMsg(openingId) !== undefined;
    if (isReadingBack || isAtEnd.value || distanceToEnd(view) > FETCH_WITHIN_PX) rememberPlace(view);
    lookSoon();
  }

  const hasOlder = () => !isBeginningListed && !missing.value;

  /** The first page only fills the view: the first turn of the wheel shall find more. */
  watch(visible, () => {
    const view = scroller.shown();
    if (view && view.scrollTop < FETCH_WITHIN_PX && hasOlder()) load("top");
  });

  function scrolled(): void {
    const moved = scroller.update();
    const view = scroller.shown();
    if (!view || opening.value !== "done" || moved === 0) return;
    rememberPlace(view);
    lookAtRest();
    if (moved < 0 && view.scrollTop < FETCH_WITHIN_PX && hasOlder()) load("top");
    if (moved > 0 && distanceToEnd(view) < FETCH_WITHIN_PX) load("bottom");
  }

  /** By wheel or key. Against an end of the list it asks again: there may be more by now. */
  function pushed(direction: "top" | "bottom"): void {
    const view = scroller.shown();
    if (!view || opening.value !== "done") return;
    if (direction === "top") scroller.pushedUp();
    if ((direction === "top" ? view.scrollTop : distanceToEnd(view)) <= 1) load(direction);
  }

  /** One page at a time. */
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
      changed(); // an empty page changes no size, but what is listed may now end with the newest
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
    tryAgain,
    changed,
    scrolled,
    pushed,
    leadTo,
    find,
    leadToNewest,
  };
}
