import { shallowRef } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";

/** Messages that somebody wants to answer or to write anew, people to mention. The text box takes them out of here. */
export function composingMutations() {
  const quotedMessage = shallowRef<PageMessage>();
  const reditMsgs = shallowRef<readonly PageMessage[]>([]);
  const atUser = shallowRef<{ userId: UserId; name: string }>();
  return {
    atUser,
    setAtUser(user?: { userId: UserId; name: string }): void {
      atUser.value = user;
    },
    quotedMessage,
    reditMsgs,
    setQuotedMessage(message?: PageMessage): void {
      quotedMessage.value = message;
    },
    REDIT_MSGS(messages: readonly PageMessage[]): void {
      reditMsgs.value = messages;
    },
  };
}
