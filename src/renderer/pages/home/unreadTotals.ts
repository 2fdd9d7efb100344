/*
 * Derives the unread counts from the stores and reports their sum to the desktop whenever it
 * changes. With 3 messages and 2 applications "5" is sent; during a break the text is empty,
 * though the returned counts remain 3 and 2.
 */
import { computed, type Ref, watch } from "vue";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { calcUnreadCountFromConversations } from "../../lib/conversation/unread.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { useUser } from "../../store/modules/User.ts";

/** The unread counts of the tabs. The desktop shows the sum, except during a break and once the session has ended. */
export function useUnreadTotals(applicationCount: Ref<number>) {
  const store = useMessage();
  const user = useUser();
  const message = computed(() =>
    calcUnreadCountFromConversations(
      store.getUnreadCountConversations.filter(
        ({ conversationId }) => conversationId !== store.watched?.conversationId,
      ),
      store.saasServiceSucess,
    ),
  );
  const isCalled = () => !user.isResting && Boolean(user.currUserInfo.userId);
  const total = computed(() => (isCalled() ? message.value + applicationCount.value : 0));
  watch(total, (count) => ipcSend("unread-message-update", count > 0 ? String(count) : ""), { immediate: true });
  return computed(() => ({ message: message.value, contact: applicationCount.value }));
}
