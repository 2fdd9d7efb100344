import type { ConversationId } from "../../../../bridge/ids.ts";
import { ipcInvokeCurrentWindow } from "../../../../bridge/pageHelpers.ts";
import { toast } from "../../../lib/appHelper.ts";
import { Event } from "../../../lib/event.ts";
import { useBus, useWindowMessage } from "../../../lib/listening.ts";
import { t } from "../../../lib/translator.ts";
import { openFound, openWith } from "../../../store/switching/found.ts";
import { openConversation } from "../../../store/switching/opening.ts";
import { openUnreadOrHide, showNews, showRow } from "../../../store/switching/steps.ts";

/** Opens conversations for notices, searches and other windows. */
export function useJumps(): void {
  async function openNotified(id: ConversationId): Promise<void> {
    showNews(id);
    if (!(await openConversation(id))) return;
    await showRow(id);
    Event.$emit("currConversationClick");
  }

  useBus("jumpToConv", ({ conversationId }) => openNotified(conversationId));
  useBus("focusNewMessageOrHideWindow", openUnreadOrHide);
  useBus("openFound", (found) => {
    if (found.err === 1) toast(found.msg || t("操作失败"));
    else if (found.userId) openWith([found.userId]);
    else if (found.conversationId) openFound(found.conversationId);
  });
  useWindowMessage("newConversitionByUserCard", (userIds) => {
    ipcInvokeCurrentWindow("focus");
    openWith(userIds);
  });
  useWindowMessage("createGroupChatClick", (users) => openWith(users.map(({ userId }) => userId)));
  useWindowMessage("showNoNetworkTips", () => toast(t("无网络连接")));
}
