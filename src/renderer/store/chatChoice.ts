import { shallowRef } from "vue";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import { ipcFunctionWarp, ipcGetCurrentIsMainWin } from "../../bridge/pageHelpers.ts";
import type { ChatSelection } from "../../bridge/selectors.ts";
import { Event } from "../lib/event.ts";
import { leadToField } from "../lib/typingAhead.ts";
import { windowManager } from "../lib/windowManager.ts";

export type ChatQuestion = Pick<ChatSelection, "title" | "option" | "messages">;

export interface OpenChatQuestion extends ChatQuestion {
  answer(chats?: readonly ConversationRecord[]): void;
}

/** The question that the picker over this page shows. */
export const openChatQuestion = shallowRef<OpenChatQuestion>();

/**
 * Lets somebody choose chats, over the main window or in a window of its own for all others. Empty when they cancel.
 */
export async function chooseChats(question: ChatQuestion): Promise<readonly ConversationRecord[]> {
  const isHere = await leadToField(ipcGetCurrentIsMainWin);
  return isHere ? chooseHere(question) : chooseInWindow(question);
}

function chooseHere(question: ChatQuestion): Promise<readonly ConversationRecord[]> {
  openChatQuestion.value?.answer();
  return new Promise((resolve) => {
    const close = () => open.answer();
    const open: OpenChatQuestion = {
      ...question,
      answer(chats = []) {
        if (openChatQuestion.value === open) openChatQuestion.value = undefined;
        Event.$off("closeAllDialog", close);
        resolve(chats);
      },
    };
    Event.$on("closeAllDialog", close);
    openChatQuestion.value = open;
  });
}

function chooseInWindow(question: ChatQuestion): Promise<readonly ConversationRecord[]> {
  return new Promise((resolve) => {
    const { name } = ipcFunctionWarp(({ data }: { data: ConversationRecord[] | null }) => resolve(data ?? []));
    windowManager.showChatSelector({ ...question, cbChannel: name });
  });
}
