import { computed, onMounted, onScopeDispose, shallowRef, watch } from "vue";
import { ipcGetCurrentWinId, ipcInvoke } from "../../../../bridge/pageHelpers.ts";
import { log } from "../../../lib/log.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { MessageEntry } from "../../../store/modules/message/messageList.ts";
import { useUser } from "../../../store/modules/User.ts";
import { useIsSeen } from "../../../store/seen.ts";
import { messageIdOf, rowsInSight } from "../../messages/list/geometry.ts";
import type { Scroller } from "../../messages/list/scroller.ts";

const AT_REST_AFTER_MS = 100;

/**
 * Reports messages as read when they have been visible for a moment. Those that are only scrolled past do not count.
 */
export function useSeeing({ shown }: Pick<Scroller, "shown">, isOpen: () => boolean) {
  const store = useMessage();
  const user = useUser();
  const isSeen = useIsSeen();
  const visible = shallowRef<readonly MessageEntry[]>([]);
  let timer: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(timer));

  /** A running timer is not restarted, so that messages which keep coming do not delay it. */
  function lookSoon(): void {
    timer ??= setTimeout(look, AT_REST_AFTER_MS);
  }

  /** Restarts the timer, so that nothing is reported until scrolling ends. */
  function lookAtRest(): void {
    clearTimeout(timer);
    timer = setTimeout(() => {
      look();
      checkFocus();
    }, AT_REST_AFTER_MS);
  }

  function look(): void {
    timer = undefined;
    const view = shown();
    if (!view || !isOpen() || !isSeen()) return;
    const ids = new Set(rowsInSight(view).map(messageIdOf));
    visible.value = store.currMessages.filter(({ messageId }) => ids.has(messageId));
    store.confirmMessage(visible.value);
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

  // Messages read without a connection are reported when the connection is back.
  watch(
    [isSeen, () => store.currentConversationEntry, isOpen, () => user.isNetWorkUnavailable],
    ([isNow], [wasBefore]) => {
      if (!isNow || !isOpen()) return;
      if (!wasBefore) store.noteNews();
      store.clearSelectConvUnreadCount();
      lookSoon();
    },
  );

  return { visible: computed(() => visible.value), lookSoon, lookAtRest };
}
