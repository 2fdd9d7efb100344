import { customRef, type Ref, toRaw } from "vue";
import type { TemplateConversation } from "../../../../bridge/conversation.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { RetryState } from "../../../../common/codes/message.ts";
import type { FileLoad } from "../../../lib/message/transferTasks.ts";
import { type Emotions, noEmotions } from "./emotions.ts";
import { type HistoryState, noHistory } from "./history.ts";
import type { RetryTask } from "./updates.ts";

/** Replaced, never changed: a row sees by the entry alone whether it has to be drawn again. */
export type ConversationEntry = Readonly<TemplateConversation>;
export type ConversationList = readonly ConversationEntry[];

export interface ConversationLists {
  conversations: ConversationList;
  /** Inside the folder of people from other companies. */
  outerconvs: ConversationList;
  /** Inside the folder of applications. */
  hiddenAppConvs: ConversationList;
}

export type ListName = keyof ConversationLists;
export const listNames: ListName[] = ["conversations", "outerconvs", "hiddenAppConvs"];

export interface MessageState extends ConversationLists, HistoryState {
  currentConversationId: ConversationId | "";
  currentWorkbenchConversationId: ConversationId | "";
  /** The one that was open when the chat page was last left. */
  preConversationId: ConversationId | "";
  /** 1: inside a folder. */
  currentLevel: { chat: number; picker: number };
  /** The cloud service is authorised: conversations with other companies count among the unread ones. */
  saasServiceSucess: boolean;
  /** Of the main list. What was read once stays when it cannot be read again. */
  listReading: "running" | "done" | "failed";
  isFetchingConvsFirstly: boolean;
  isFetchingMessagesFirstly: boolean;
  appstatus: boolean;
  winIsFocused: boolean;
  /** The account is used on this device for the first time. */
  firstLoginAccount: boolean;
  emotions: Emotions;
  fileMessagePretreatmentQueue: Readonly<Record<string, FileLoad>>;
  retryTaskMap: readonly RetryTask[];
  retryState: RetryState;
  isReadReceiptMode: boolean;
}

export function startState(): MessageState {
  return {
    conversations: [],
    outerconvs: [],
    hiddenAppConvs: [],
    currentConversationId: "",
    currentWorkbenchConversationId: "",
    preConversationId: "",
    currentLevel: { chat: 0, picker: 0 },
    saasServiceSucess: false,
    listReading: "running",
    isFetchingConvsFirstly: false,
    isFetchingMessagesFirstly: false,
    appstatus: true,
    winIsFocused: true,
    firstLoginAccount: false,
    emotions: noEmotions(),
    ...noHistory(),
    fileMessagePretreatmentQueue: {},
    retryTaskMap: [],
    retryState: RetryState.Idle,
    isReadReceiptMode: false,
  };
}

/** A new window is given lists whose every entry is wrapped to be watched: that makes them several times slower. */
export function listRef(state: ConversationLists, name: ListName): Ref<ConversationList> {
  return customRef(() => ({
    get: () => state[name],
    set: (list) => {
      state[name] = toRaw(list);
    },
  }));
}
