import { shallowRef } from "vue";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";

/** Messages that somebody wants to answer or to write anew. The text box takes them out of here. */
export function composingMutations() {
  const quotedMessage = shallowRef<PageMessage>();
  const reditMsgs = shallowRef<readonly PageMessage[]>([]);
  return {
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
