import { computed, customRef, type Ref, toRaw, watch } from "vue";
import type { TemplateConversation } from "../../../../bridge/conversation.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { RetryState } from "../../../../common/codes/message.ts";
import { paced } from "../../../../common/paced.ts";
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
  /** The open one, as long as it is the workbench that shows it: a window has one chat open at a time. */
  currentWorkbenchConversationId: ConversationId | "";
  /** Where to go on when the person comes back to the chats. */
  preConversationId: ConversationId | "";
  /** 1: inside a folder. */
  currentLevel: { chat: number; picker: number };
  /** The cloud service is authorised: conversations with other companies count among the unread ones. */
  saasServiceSucess: boolean;
  /** Of the main list. What was read once stays when it cannot be read again. */
  listReading: "running" | "done" | "failed";
  /** Reading it whole keeps the engine and this page busy for a while. */
  isLongList: boolean;
  isFetchingConvsFirstly: boolean;
  isFetchingMessagesFirstly: boolean;
  appstatus: boolean;
  winIsFocused: boolean;
  /** This person has never signed in here before. */
  firstLoginAccount: boolean;
  emotions: Emotions;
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
    isLongList: false,
    isFetchingConvsFirstly: false,
    isFetchingMessagesFirstly: false,
    appstatus: true,
    winIsFocused: true,
    firstLoginAccount: false,
    emotions: noEmotions(),
    ...noHistory(),
    retryTaskMap: [],
    retryState: RetryState.Idle,
    isReadReceiptMode: false,
  };
}

/** A message changes its list two or three times. Nobody reads a list that changes more than ten times a second. */
const REDRAWING = { everyMs: 100, atOnce: 6 };

/**
 * A list for views. It is always the present one, but under a flood of pushes they are not told of each change: work
 * on thousands of entries would leave no time for the person's keys.
 */
function listRef(state: ConversationLists, name: ListName): Ref<ConversationList> {
  return customRef((track, trigger) => {
    watch(() => state[name], paced(trigger, REDRAWING), { flush: "sync" });
    return {
      get() {
        track();
        return toRaw(state)[name];
      },
      // A new window is given lists whose every entry is wrapped to be watched: that makes them several times slower.
      set(list) {
        state[name] = toRaw(list);
      },
    };
  });
}

export function listViews(state: ConversationLists) {
  const conversations = listRef(state, "conversations");
  const outerconvs = listRef(state, "outerconvs");
  const hiddenAppConvs = listRef(state, "hiddenAppConvs");
  return {
    conversations,
    outerconvs,
    hiddenAppConvs,
    getAllConversations: computed(() =>
      [...conversations.value, ...outerconvs.value, ...hiddenAppConvs.value].sort(
        (a, b) => b.modifyTime - a.modifyTime,
      ),
    ),
    /** What `calcUnreadCountFromConversations` counts. */
    getUnreadCountConversations: computed(() => [...conversations.value, ...outerconvs.value]),
  };
}
