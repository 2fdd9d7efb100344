import { nextTick, onScopeDispose } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import type { Found } from "../../../bridge/relayedMessages.ts";
import { WorkbenchAgentId } from "../../../common/workbench.ts";
import { isSearchFieldInSight, isSearchKey } from "../../components/searchBar/useSearchKey.ts";
import { Event } from "../../lib/event.ts";
import { useBus, useWindowMessages } from "../../lib/listening.ts";
import { takeByKey } from "../../lib/screenshots.ts";
import { topDialog } from "../../lib/topLayer.ts";
import { leadToField } from "../../lib/typingAhead.ts";
import { useMessage } from "../../store/modules/Message.ts";
import { followLink } from "../../store/outsideLinks.ts";
import { asPartOf, leadToChat } from "../../store/switching/writingAhead.ts";

/** Reported once for each page, not for each sign-in. */
let isUseTold = false;

interface Tabs {
  showMessageTab(): Promise<void>;
  /** Resolves when the page of the open tab is there. Its code is loaded with its first use. */
  pageDrawn(): Promise<unknown>;
}

/** Handles messages of the host and other windows while somebody is signed in. */
export function useFrameMessages({ showMessageTab, pageDrawn }: Tabs): void {
  const message = useMessage();

  /** Shows the tab of messages with the current conversation. */
  function showConversations(): Promise<void> {
    message.rememberOpenConversation();
    return showMessageTab();
  }

  const jump = (open: () => void) =>
    leadToChat(async (_, opening) => {
      await showConversations();
      await nextTick(); // the page of this tab may just have been created
      asPartOf(opening, open);
      return true;
    });

  const showFound = (found: Found) => jump(() => Event.$emit("openFound", found));
  useBus("showFound", showFound);

  /** Pages of applications have no search field: from there the key leads to the one above the conversations. */
  async function focusSearch(): Promise<void> {
    if (!isSearchFieldInSight() && !topDialog()) {
      await leadToField(async () => {
        await pageDrawn();
        if (isSearchFieldInSight()) return true;
        await showConversations();
        await nextTick();
        return true;
      });
    }
    Event.$emit("focusSearch");
  }

  /** Without this, a name that is typed after the key would go into the page's own text box, or press a button. */
  function pressed(event: KeyboardEvent): void {
    if (!isSearchKey(event) || isSearchFieldInSight() || topDialog()) return;
    event.preventDefault();
    focusSearch();
  }
  addEventListener("keydown", pressed);
  onScopeDispose(() => removeEventListener("keydown", pressed));

  async function openHelpAndFeedback(): Promise<void> {
    const { code, data } = await request("conversation/openFeedback");
    if (code !== 0) return;
    await message.setCurrConversation(data.conversationId);
    message.SET_CURRENT_LEVEL(["chat", 0]);
    showConversations();
  }

  useWindowMessages({
    setAppIsFocused(isFocused) {
      if (!isFocused || isUseTold) return;
      isUseTold = true;
      request("profile/activeMainWindow", { isActive: 1 });
    },
    mainWindowFocusAction() {
      if (!message.winIsFocused) message.SET_WIN_FOCUSED(true);
    },
    screenshotShortCutInvoke: takeByKey,
    mainWindowBlurAction: () => message.SET_WIN_FOCUSED(false),
    switchSideBar(target) {
      if (target === "switch_to_messages") showConversations();
    },
    urljump: followLink,
    historyJumpToConversation: showFound,
    newConversitionByUserCard: showConversations,
    notificationJumpToConversation: (conversationId) => jump(() => Event.$emit("jumpToConv", { conversationId })),
    focusSearch,
    async focusNewMessageOrHideWindow() {
      await showConversations();
      await nextTick(); // only a chat in sight can be moved to its new messages
      Event.$emit("focusNewMessageOrHideWindow");
    },
    jsOpenEnterpriseApp(app) {
      if (Number(app?.agentid) === WorkbenchAgentId.assistant) openHelpAndFeedback();
    },
  });
}
