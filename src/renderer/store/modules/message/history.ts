import type { MessageId } from "../../../../bridge/ids.ts";
import type { FavoriteMessage, PageMessage } from "../../../../bridge/pageMessage.ts";

/** Lists of messages beside the open conversation. They hold full records, which are replaced, never changed. */
export interface HistoryState {
  favoriteData: { favoriteMessages: FavoriteMessage[]; searchFavoriteMessages: FavoriteMessage[] };
  /** Messages that can be shown to new members. */
  shareHistoryMessages: PageMessage[];
}

export const noHistory = (): HistoryState => ({
  favoriteData: { favoriteMessages: [], searchFavoriteMessages: [] },
  shareHistoryMessages: [],
});

export function historyMutations(state: HistoryState) {
  return {
    SET_SHARE_HISTORY_MESSAGES({ conversationMessages }: { conversationMessages: PageMessage[] }): void {
      state.shareHistoryMessages = conversationMessages;
    },

    /** `isChecked` is the state before the click. */
    SET_SHARE_HISTORY_MSG_CHECKED({ messageId, isChecked }: { messageId: MessageId; isChecked?: boolean }): void {
      state.shareHistoryMessages = state.shareHistoryMessages.map((message) =>
        message.messageId === messageId ? { ...message, isChecked: !isChecked } : message,
      );
    },

    CLEAR_SHARE_HISTORY_MSG_CHECKED(): void {
      state.shareHistoryMessages = state.shareHistoryMessages.map((message) => ({ ...message, isChecked: false }));
    },
  };
}
