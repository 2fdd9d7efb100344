import { computed } from "vue";
import type { ConversationMember, ConversationRecord } from "../../../../bridge/conversation.ts";
import type { ConversationId, UserId } from "../../../../bridge/ids.ts";
import { request } from "../../../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { createMemberListInfoForDisplay, type MemberDisplayRecord } from "../../../lib/conversation/memberOrder.ts";
import { getGroupMember } from "../../../lib/conversation/requests.ts";
import {
  isDismissGroupConversation,
  isGroupConversation,
  isSingleConversation,
} from "../../../lib/conversation/rules.ts";
import { nickNameInConv } from "../../../lib/conversation/userNames.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { isGroupDissmissedByMsg } from "../../../lib/message/kinds.ts";
import { currentViewer } from "../../viewer.ts";
import { useUser } from "../User.ts";
import type { ListMutations } from "./lists.ts";
import type { loadingActions } from "./loading.ts";
import type { MessageState } from "./state.ts";

type Loading = Pick<ReturnType<typeof loadingActions>, "refreshConversationById">;

/** The open conversation, and questions about any conversation. */
export function openedConversation(state: MessageState, lists: ListMutations, { refreshConversationById }: Loading) {
  /** The conversation that was asked for last: an answer for another one comes too late and is dropped. */
  let wanted: ConversationId | undefined;

  const currentConversationEntry = computed(
    () => (state.currentConversationId && lists.entryOf(state.currentConversationId)) || null,
  );
  /** The record is not reactive; the entry in the list tells when it has changed. */
  const currentConversation = computed(() => {
    const id = currentConversationEntry.value?.conversationId ?? state.currentConversationId;
    return id ? conversation_cache.peekConv(id) : undefined;
  });

  function SELECT_CONVERSATION(id: ConversationId): void {
    wanted = id;
    state.currentWorkbenchConversationId = "";
    state.currentConversationId = id;
  }

  async function setCurrConversation(id: ConversationId): Promise<void> {
    wanted = id;
    state.currentWorkbenchConversationId = "";
    if (id !== state.currentConversationId) await open(id);
  }

  async function open(id: ConversationId): Promise<void> {
    const found = lists.entryOf(id) ?? (await refreshConversationById(id));
    if (found && wanted === id) state.currentConversationId = id;
  }

  /** Closes the conversation, because somebody opens a folder. */
  function CLEAR_CURRENTINFO(): void {
    wanted = undefined;
    state.currentWorkbenchConversationId = "";
    state.currentConversationId = "";
  }

  /** The page of messages may have the same one open, so what is new in it is counted again. */
  async function setCurrentWorkbenchConversationId(id: ConversationId): Promise<void> {
    CLEAR_CURRENTINFO();
    wanted = id;
    state.currentWorkbenchConversationId = id;
    await open(id);
  }

  /** Members of the open conversation, unless another one is named. */
  async function getCurrConvUsers({
    convId = state.currentConversationId,
  }: {
    convId?: ConversationId | "";
  } = {}): Promise<{ mem: MemberDisplayRecord[]; covid: ConversationId | "" }> {
    const { users } = convId ? await getGroupMember(convId) : { users: [] };
    const conversation = convId && conversation_cache.getConv(convId);
    if (!conversation) return { mem: [], covid: convId };
    const { creatorId, orderType } = conversation;
    const members = { convid: convId, creatorId, memberListInfo: users, hasManualDispOrder: orderType === 1 };
    return createMemberListInfoForDisplay(members, currentViewer());
  }

  return {
    currentConversationEntry,
    currentConversation,

    SELECT_CONVERSATION,
    CLEAR_CURRENTINFO,
    setCurrConversation,
    setCurrentWorkbenchConversationId,
    /**
     * Called when the workbench shows something else. A conversation that was opened for the page of messages meanwhile
     * stays open.
     */
    CLEAR_WORKBENCHINFO(): void {
      if (state.currentWorkbenchConversationId) CLEAR_CURRENTINFO();
    },
    savePreconvId(id: ConversationId | ""): void {
      state.preConversationId = id;
    },
    /** Notes the open conversation for when the page of messages is shown again. */
    rememberOpenConversation(): void {
      if (!state.currentWorkbenchConversationId) state.preConversationId = state.currentConversationId;
    },
    SET_CURRENT_LEVEL([place, level]: [place: keyof MessageState["currentLevel"], level: number]): void {
      state.currentLevel = { ...state.currentLevel, [place]: level };
    },

    getConversationById: (id: ConversationId) => conversation_cache.getConv(id),
    nickNameInCurrConv: (userId: UserId): string => nickNameInConv(currentConversation.value, userId),
    getCurrConvUsers,
    isMyBelongConv,
    isConvTotalDismissedByMemberList,
    isConvDismissedByLastMessage,
  };
}

/** Whether the person who is signed in is a member. */
function isMyBelongConv(
  conversation: ConversationRecord | undefined,
  members: Pick<ConversationMember, "userId">[] = conversation?.memberList ?? [],
): boolean {
  const { userId } = useUser().currUserInfo;
  return members.some((member) => member.userId === userId);
}

/** Whether all others have left. */
function isConvTotalDismissedByMemberList(conversation: ConversationRecord): boolean {
  if (!isGroupConversation(conversation)) return false;
  const [first, second] = conversation_cache.getConv(conversation.conversationId)?.memberList ?? [];
  const { userId } = useUser().currUserInfo;
  return !first || (!second && first.userId === userId && conversation.creatorId !== userId);
}

async function isConvDismissedByLastMessage(
  conversation: ConversationRecord,
): Promise<false | { lastMsg: PageMessage | undefined; isDismissed: boolean }> {
  if (isSingleConversation(conversation)) return false;
  const { code, data } = await request("message/getMessages", { messageIds: [conversation.lastMessageId] });
  const lastMsg = code === 0 ? data.messages[0] : undefined;
  const isDismissed = lastMsg
    ? isGroupDissmissedByMsg(lastMsg)
    : isDismissGroupConversation(conversation_cache.getConv(conversation.conversationId));
  return { lastMsg, isDismissed };
}
