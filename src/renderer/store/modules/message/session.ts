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
import { $permission } from "../../../lib/permission/permission.ts";
import { userPool } from "../../../lib/userPool.ts";
import { useCabora } from "../Cabora.ts";
import { useContact } from "../Contact.ts";
import { useUser } from "../User.ts";
import { useWorkbench } from "../Workbench.ts";
import type { PushOrder } from "./pushOrder.ts";
import { type MessageState, startState } from "./state.ts";

export function sessionActions(state: MessageState, pushes: PushOrder, forgetTransfers: () => void) {
  /** Also clears what this window keeps outside the store. */
  function LOGOUT(): void {
    Object.assign(state, startState());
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

  /** Answers whether the session has ended. */
  async function logout(reason?: object): Promise<boolean> {
    const { code } = await request("profile/logout", reason);
    return code === 0;
  }

  /** After this, the next start asks for the password. */
  async function clearAccountInfo(): Promise<boolean> {
    const { code } = await request("profile/clearAccountInfo");
    return code === 0;
  }

  /**
   * For windows that outlast the session: the one in reserve, and that of dialogs. The main window loads its page anew,
   * unless it shows the sign-in, and all others close.
   */
  function clearCurrUserAllStoreCache(): void {
    LOGOUT();
    $permission.resetData();
    useUser().RESET_USER_STATE();
    useWorkbench().RESET_WORKBENCH_STATE();
    useContact().removeAllContactStoreCache();
    useCabora().RESET_CABORA_STATE();
  }

  async function fetchAllNewApps(): Promise<void> {
    const workbench = useWorkbench();
    await workbench.syncCorpApp();
    await workbench.getWorkbenchApps(true);
  }

  return {
    LOGOUT,
    logout,
    clearAccountInfo,
    clearCurrUserAllStoreCache,
    fetchAllNewApps,
  };
}
