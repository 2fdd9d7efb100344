import { onBeforeUnmount } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { ipcOn, ipcRemoveListener } from "../../../bridge/pageHelpers.ts";
import { useMessage } from "../../store/modules/Message.ts";

/** Once in the page's life, not for everybody who signs in. */
let isUseTold = false;

/** What the host and other windows tell the main window while somebody is signed in. */
export function useFrameMessages(showConversations: () => void): void {
  const message = useMessage();
  const messages = {
    setAppIsFocused(isFocused: boolean) {
      if (!isFocused || isUseTold) return;
      isUseTold = true;
      request("profile/activeMainWindow", { isActive: 1 });
    },
    mainWindowFocusAction() {
      if (message.winIsFocused) return;
      message.SET_WIN_FOCUSED(true);
      message.clearSelectConvUnreadCount(); // what is open is seen again
    },
    mainWindowBlurAction: () => message.SET_WIN_FOCUSED(false),
    switchSideBar(target: string) {
      if (target === "switch_to_messages") showConversations();
    },
    newConversitionByUserCard: showConversations,
    notificationJumpToConversation: showConversations,
  };
  for (const [name, hear] of Object.entries(messages)) ipcOn(name, hear);
  onBeforeUnmount(() => {
    for (const [name, hear] of Object.entries(messages)) ipcRemoveListener(name, hear);
  });
}
