import { computed, onMounted, onScopeDispose, shallowRef, watch } from "vue";
import type { MessageId } from "../../../../bridge/ids.ts";
import { ipcGetCurrentWinId, ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { log } from "../../../lib/log.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { MessageEntry } from "../../../store/modules/message/messageList.ts";
import { SEEN_AFTER_MS, useIsSeen } from "../../../store/seen.ts";
import { isMostlyIn, messageIdOf, rowsInSight } from "../../messages/list/geometry.ts";
import type { Scroller } from "../../messages/list/scroller.ts";

const LOOKS_EVERY_MS = 100;

/** Tells the store which messages of the open conversation were seen. */
export function useSeeing({ shown }: Pick<Scroller, "shown">, isOpen: () => boolean) {
  const store = useMessage();
  const isSeen = useIsSeen();
  const visible = shallowRef<readonly MessageEntry[]>([]);
  /** Since when each message in sight has been there. */
  const since = new Map<MessageId, number>();
  /** What was seen since the conversation was opened. */
  const seenIds = new Set<MessageId>();
  let soon: ReturnType<typeof setTimeout> | undefined;
  let onceSeen: ReturnType<typeof setTimeout> | undefined;

  function lookAway(): void {
    clearTimeout(onceSeen);
    since.clear();
    store.noteWatched(false);
  }
  onScopeDispose(() => {
    clearTimeout(soon);
    lookAway();
  });
  watch(
    () => store.currentConversationId,
    () => {
      visible.value = [];
      seenIds.clear();
      lookAway();
    },
    { flush: "sync" },
  );

  /** A running timer is not restarted, so that messages which keep coming do not delay it. */
  function lookSoon(): void {
    soon ??= setTimeout(() => {
      soon = undefined;
      look();
    }, LOOKS_EVERY_MS);
  }

  /** Whoever scrolls uses the window, whatever is known of its focus. */
  function lookWhileScrolling(): void {
    if (soon === undefined) checkFocus();
    lookSoon();
  }

  function look(): void {
    clearTimeout(onceSeen);
    const view = shown();
    if (!view || !isOpen() || !isSeen()) {
      lookAway();
      return;
    }
    const rows = rowsInSight(view);
    const now = performance.now();
    const standing = new Set(rows.filter((row) => isMostlyIn(view, row)).map(messageIdOf));
    for (const id of since.keys()) if (!standing.has(id)) since.delete(id);
    for (const id of standing) if (!since.has(id)) since.set(id, now);
    const isDue = ({ messageId }: MessageEntry) => now - (since.get(messageId) ?? now) >= SEEN_AFTER_MS;

    const ids = new Set(rows.map(messageIdOf));
    // A row of which only an edge can be seen still needs a way that leads to it.
    const inView = standing.size > 0 ? standing : ids;
    const entries = store.currMessages.filter(({ messageId }) => inView.has(messageId));
    // What was marked as unread by hand stays so until it is chosen again.
    const seen = store.currentConversation?.markUnRead ? [] : entries.filter(isDue);
    for (const { messageId } of seen) seenIds.add(messageId);
    store.confirmMessage(seen);
    store.noteSeen(seen);
    const newest = store.haveMoreNew ? undefined : store.currMessages.at(-1)?.messageId;
    store.noteWatched(newest !== undefined && ids.has(newest), seenIds.has(newest!) ? newest : undefined);
    visible.value = entries;

    const next = Math.min(...[...since.values()].filter((from) => now - from < SEEN_AFTER_MS));
    if (next < now + SEEN_AFTER_MS) onceSeen = setTimeout(look, next + SEEN_AFTER_MS - now + 1);
  }

  /**
   * Asks whether the window has the focus, because that event can be lost or can come before the state of the main
   * window.
   */
  async function checkFocus(): Promise<void> {
    if (store.winIsFocused) return;
    const [own, focused] = await Promise.all([ipcGetCurrentWinId(), ipcInvoke("get_cur_window")]);
    if (own !== focused || store.winIsFocused) return;
    log("[wait msg readconfirm focus status adjust]");
    store.SET_WIN_FOCUSED(true);
  }

  onMounted(checkFocus);

  watch([isSeen, () => store.currentConversationEntry, isOpen], ([isNow]) => {
    if (!isNow) lookAway();
    else if (isOpen()) lookSoon();
  });

  return {
    visible: computed(() => visible.value),
    wasSeen: (id: MessageId) => seenIds.has(id),
    lookSoon,
    lookWhileScrolling,
  };
}
