import { defineStore } from "pinia";
import { reactive, toRefs } from "vue";
import type { TemplateConversation } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { conversation_cache } from "../../lib/conversationCache.ts";
import { corpConfig } from "../../lib/corpConfig.ts";
import { fileCache } from "../../lib/fileCache.ts";
import { userPool } from "../../lib/userPool.ts";
import { useContact } from "./Contact.ts";
import { useUser } from "./User.ts";
import { useWorkbench } from "./Workbench.ts";

interface MessageState {
  conversations: TemplateConversation[];
  /** Inside the folder of people from other companies. */
  outerconvs: TemplateConversation[];
  /** Inside the folder of applications. */
  hiddenAppConvs: TemplateConversation[];
  currentConversationId: ConversationId | "";
  preConversationId: ConversationId | "";
  currentWorkbenchConversationId: ConversationId | "";
}

function startState(): MessageState {
  return {
    conversations: [],
    outerconvs: [],
    hiddenAppConvs: [],
    currentConversationId: "",
    preConversationId: "",
    currentWorkbenchConversationId: "",
  };
}

/** Conversations, and the end of a session: nothing of the person may outlast it. */
export const useMessage = defineStore("Message", () => {
  const state = reactive(startState());

  function RESET_STATE(): void {
    Object.assign(state, startState());
  }

  /** With what this window remembers beside the store. */
  function LOGOUT(): void {
    RESET_STATE();
    userPool.clear();
    fileCache.clear();
    corpConfig.clear();
    conversation_cache.reset();
  }

  /** After a sign-in no list stands open that was opened before. */
  function RESET_CONVERSATION_HISTORY_STATE(): void {
    for (const conversation of [...state.conversations, ...state.outerconvs]) conversation.showHistoryPicker = false;
  }

  /** Whether the session is over. When the engine refuses, everything stays. */
  async function logout(reason?: object): Promise<boolean> {
    const { code } = await request("profile/logout", reason);
    if (code !== 0) return false;
    await clearCurrUserAllStoreCache();
    return true;
  }

  /** The next start asks for the password again. */
  async function clearAccountInfo(): Promise<boolean> {
    const { code } = await request("profile/clearAccountInfo");
    return code === 0;
  }

  async function clearCurrUserAllStoreCache(): Promise<void> {
    LOGOUT();
    await resetState();
    useContact().removeAllContactStoreCache();
  }

  async function resetState(): Promise<void> {
    RESET_STATE();
    useUser().RESET_USER_STATE();
    useWorkbench().RESET_WORKBENCH_STATE();
  }

  async function fetchAllNewApps(): Promise<void> {
    const workbench = useWorkbench();
    await workbench.syncCorpApp();
    await workbench.getWorkbenchApps(true);
  }

  return {
    ...toRefs(state),
    RESET_STATE,
    LOGOUT,
    RESET_CONVERSATION_HISTORY_STATE,
    logout,
    clearAccountInfo,
    clearCurrUserAllStoreCache,
    resetState,
    fetchAllNewApps,
  };
});
