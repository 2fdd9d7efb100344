import { shallowRef } from "vue";
import type { UserId } from "../../../../bridge/ids.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";

/** Messages to answer or to write again, and people to mention, until the text box takes them. */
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
