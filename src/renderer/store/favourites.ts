import { ipcSend } from "../../bridge/pageHelpers.ts";
import type { FavoriteMessage, PageMessage } from "../../bridge/pageMessage.ts";
import { MessageSource } from "../../common/codes/message.ts";
import { getConvDisplayName } from "../lib/conversation/conversationNames.ts";
import { conversation_cache } from "../lib/conversationCache.ts";
import { crosssNetworkManager } from "../lib/crossNetwork.ts";
import { hasFile } from "../lib/message/files.ts";
import { isTextMsg, isVoiceMsg } from "../lib/message/kinds.ts";
import { openOtherMsg } from "../lib/messageAccess/opening.ts";
import { tc } from "../lib/translator.ts";
import { windowManager } from "../lib/windowManager.ts";
import { chooseChats } from "./chatChoice.ts";
import { openMsg } from "./fileActions.ts";
import { currentViewer } from "./viewer.ts";

/** Has the main window forward it, because this window may close before the message has arrived. */
export async function forwardFavourite(forwardMessage: PageMessage): Promise<void> {
  const items = await chooseChats({ messages: [forwardMessage], option: { filterDismissedGroup: true } });
  if (items.length === 0) return;
  ipcSend("forwordMessageToChat", { items: [...items], forwardMessage, emptyForwardSourceConversationId: true });
}

/** Texts and voices have a window of their own. All others open as they do in a chat. */
export async function openFavourite(message: FavoriteMessage): Promise<void> {
  const { checkIsLimitedInCache, ACTION } = crosssNetworkManager;
  if (hasFile(message)) return openMsg({ message, source: MessageSource.favorite });
  if (checkIsLimitedInCache({ message, action: ACTION.open })) return;
  if (!isTextMsg(message) && !isVoiceMsg(message)) return openOtherMsg(message);
  const conversation = conversation_cache.getConv(message.conversationId);
  const name = await getConvDisplayName(conversation, currentViewer());
  await windowManager.showFavoriteInfoWin({ ...message, conversationName_temp: name || tc("群聊", 1) });
}
