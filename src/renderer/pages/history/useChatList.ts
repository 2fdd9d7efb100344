import { computed, ref } from "vue";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import { isAppFolderConv, isExternalConv, isOutterConv } from "../../lib/conversation/rules.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { $permission } from "../../lib/permission/permission.ts";
import { useMessage } from "../../store/modules/Message.ts";

/** All conversations in one list, including those in folders. */
export function useChatList() {
  const message = useMessage();
  const mayMeetOthers = ref(true);
  $permission.isAuthorized().then((isAuthorized) => {
    mayMeetOthers.value = isAuthorized;
  });

  return computed(() =>
    message.getAllConversations
      .filter((entry) => !isOutterConv(entry) && !isAppFolderConv(entry))
      .toSorted((a, b) => Number(b.isStickied ?? false) - Number(a.isStickied ?? false))
      .flatMap(({ conversationId }): ConversationInRow[] => {
        const conversation = conversation_cache.peekConv(conversationId);
        return conversation && (mayMeetOthers.value || !isExternalConv(conversation)) ? [conversation] : [];
      }),
  );
}
