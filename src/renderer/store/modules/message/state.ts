import { computed, customRef, type Ref, toRaw, watch } from "vue";
import type { TemplateConversation } from "../../../../bridge/conversation.ts";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { paced } from "../../../../common/paced.ts";
import { type Emotions, noEmotions } from "./emotions.ts";
import { type HistoryState, noHistory } from "./history.ts";
import type { RetryTask } from "./updates.ts";

/** Never changed, only replaced: so a row can tell by the entry whether it has to be drawn again. */
export type ConversationEntry = Readonly<TemplateConversation>;
export type ConversationList = readonly ConversationEntry[];

export interface ConversationLists {
  conversations: ConversationList;
  /** Conversations in the folder of other companies. */
  outerconvs: ConversationList;
  /** Conversations in the folder of applications. */
  hiddenAppConvs: ConversationList;
}

export type ListName = keyof ConversationLists;
export const listNames: ListName[] = ["conversations", "outerconvs", "hiddenAppConvs"];

export interface MessageState extends ConversationLists, HistoryState {
  currentConversationId: ConversationId | "";
  /** The open conversation while the workbench shows it: a window has one chat open at a time. */
  currentWorkbenchConversationId: ConversationId | "";
  /** The conversation that is opened when the person comes back to the chats. */
  preConversationId: ConversationId | "";
  /** 1 while a folder is open. */
  currentLevel: { chat: number; picker: number };
  /** The cloud service is authorised, so conversations with other companies count as unread too. */
  saasServiceSucess: boolean;
  /** How far the main list is read. It stays when it cannot be read again. */
  listReading: "running" | "done" | "failed";
  /** Reading the whole list would keep engine and page busy for a while. */
  isLongList: boolean;
  appstatus: boolean;
  winIsFocused: boolean;
  /** Nobody has touched the machine for a while, or its screen is locked. */
  isAway: boolean;
  /** This person has not signed in here before. */
  firstLoginAccount: boolean;
  emotions: Emotions;
  retryTaskMap: readonly RetryTask[];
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
    appstatus: true,
    winIsFocused: true,
    isAway: false,
    firstLoginAccount: false,
    emotions: noEmotions(),
    ...noHistory(),
    retryTaskMap: [],
    isReadReceiptMode: false,
  };
}

/** A message changes its list two or three times. Views are told at most ten times a second. */
const REDRAWING = { everyMs: 100, atOnce: 6 };

/**
 * A list for views. Its value is always current, but views are not told of each change when many pushes come: drawing
 * thousands of entries each time would block the page.
 */
function listRef(state: ConversationLists, name: ListName): Ref<ConversationList> {
  return customRef((track, trigger) => {
    watch(() => state[name], paced(trigger, REDRAWING), { flush: "sync" });
    return {
      get() {
        track();
        return toRaw(state)[name];
      },
      // Entries that come from another window are wrapped to be reactive, which makes lists several times slower:
      // unwrap them.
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
    /** The lists that `calcUnreadCountFromConversations` counts. */
    getUnreadCountConversations: computed(() => [...conversations.value, ...outerconvs.value]),
  };
}
