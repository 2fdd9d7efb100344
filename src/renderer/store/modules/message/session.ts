import { request } from "../../../../bridge/ipcBridge.ts";
import { forgetShareCodes } from "../../../lib/content/secrets.ts";
import { lastMessageCache } from "../../../lib/conversation/lastMessages.ts";
import { forgetVisibleMessages } from "../../../lib/conversation/places.ts";
import { conversation_cache } from "../../../lib/conversationCache.ts";
import { corpConfig } from "../../../lib/corpConfig.ts";
import { crosssNetworkManager } from "../../../lib/crossNetwork.ts";
import { forgetDecodedPictures } from "../../../lib/decodedPictures.ts";
import { fileCache } from "../../../lib/fileCache.ts";
import { clearForwardMsgsBriefFromCache } from "../../../lib/messageAccess/briefs.ts";
import { message_cache } from "../../../lib/messageAccess/messageCache.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useContact } from "../Contact.ts";
import { useUser } from "../User.ts";
import { useWorkbench } from "../Workbench.ts";
import type { PushOrder } from "./pushOrder.ts";
import { type MessageState, startState } from "./state.ts";

/** Ends a session and removes all data of the person. */
export function sessionActions(state: MessageState, pushes: PushOrder, forgetTransfers: () => void) {
  function RESET_STATE(): void {
    Object.assign(state, startState());
  }

  /** Also clears what this window keeps outside the store. */
  function LOGOUT(): void {
    RESET_STATE();
    pushes.forget();
    forgetTransfers();
    userPool.clear();
    fileCache.clear();
    corpConfig.clear();
    crosssNetworkManager.clear();
    conversation_cache.reset();
    message_cache.reset();
    lastMessageCache.reset();
    clearForwardMsgsBriefFromCache();
    forgetVisibleMessages();
    forgetShareCodes();
    forgetDecodedPictures();
  }

  /** After a sign-in no list is open that the last person had opened. */
  function RESET_CONVERSATION_HISTORY_STATE(): void {
    for (const list of ["conversations", "outerconvs"] as const) {
      state[list] = state[list].map((entry) => ({ ...entry, showHistoryPicker: false }));
    }
  }

  /** Answers whether the session has ended. When the engine refuses, everything stays. */
  async function logout(reason?: object): Promise<boolean> {
    const { code } = await request("profile/logout", reason);
    if (code !== 0) return false;
    await clearCurrUserAllStoreCache();
    return true;
  }

  /** After this, the next start asks for the password. */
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
    RESET_STATE,
    LOGOUT,
    RESET_CONVERSATION_HISTORY_STATE,
    logout,
    clearAccountInfo,
    clearCurrUserAllStoreCache,
    resetState,
    fetchAllNewApps,
  };
}
