/*
 * Connects a page to what the host and other windows send it, and passes each message on to
 * stores, windows or dialogs. hearAppMessages registers the listeners, and hearPush takes the
 * pushes. The away state makes a round trip: a changed status or a touch of the window broadcasts
 * customevent/awayChange, hearPush writes that push into the message store, and isBack reads it
 * from there.
 */
import { broadcast, onPush, request } from "../bridge/ipcBridge.ts";
import type { AppMenuTarget } from "../bridge/menu.ts";
import type { AnyPush } from "../bridge/native.ts";
import { ipcOn, ipcSend, ipcSendMsgByWinId } from "../bridge/pageHelpers.ts";
import { showForOthers } from "./components/dialog/dialog.ts";
import { toast } from "./lib/appHelper.ts";
import { answerWindows } from "./lib/askingWindows.ts";
import { openHelp } from "./lib/help.ts";
import { openOtherMsg, quickLook } from "./lib/messageAccess/opening.ts";
import { authorise } from "./lib/permission/authorisation.ts";
import { applyForChat } from "./lib/permission/chat.ts";
import { writeRequest } from "./lib/permission/contacts.ts";
import { takeSendKey } from "./lib/sendKey.ts";
import { isWriting, takeFromWindow } from "./lib/typingAhead.ts";
import { windowManager } from "./lib/windowManager.ts";
import { onSessionOver } from "./store/handOver.ts";
import { onceLoaded, saveState } from "./store/index.ts";
import { useCabora } from "./store/modules/Cabora.ts";
import { useMessage } from "./store/modules/Message.ts";
import { useUser } from "./store/modules/User.ts";
import { actOnPerson } from "./store/personActions.ts";

const menuItems: Record<AppMenuTarget, () => void> = {
  about: windowManager.showAboutWin,
  netSetting: windowManager.showNetworkSettingWin,
  setting: windowManager.showSettingWin,
  editProfile: windowManager.showNoticeWin,
  helpAndResponse: openHelp,
};

/** Requests of the host and other windows that every page answers. */
export function hearAppMessages(): void {
  ipcOn("openMenuItemWin", (target) => menuItems[target]());
  ipcOn("saveStore", (leavesConversation) => {
    // The current conversation is cleared before the state is saved, so that the order of the two
    // calls decides what is written.
    if (leavesConversation) useMessage().CLEAR_CURRENTINFO();
    saveState();
  });
  ipcOn("winfocusAction", () => onceLoaded(() => useMessage().SET_WIN_FOCUSED(true)));
  ipcOn("winblurAction", () => onceLoaded(() => useMessage().SET_WIN_FOCUSED(false)));
  ipcOn("setAppStatus", (isActive) => useMessage().SET_APP_STATUS(isActive));
  ipcOn("changeOnlineStatus", (status) => {
    request("profile/changeOlineStatus", { status });
    // Any status other than 1 counts as away, so status 2 would broadcast isAway true. The
    // broadcast does not wait for the answer to the request.
    tellAway(status !== ONLINE);
  });
  // Capturing on the window hears a touch even if a component stops its propagation. Passive
  // listeners cannot cancel the event, so scrolling need not wait for them.
  for (const touch of ["pointerdown", "keydown", "wheel"])
    addEventListener(touch, isBack, { capture: true, passive: true });
  // The question goes back with the answer, so that the asking side can match the two.
  ipcOn("askWriting", (question, ...times) => ipcSend("isWriting", question, isWriting(...times)));
  ipcOn("openOtherMsg", openOtherMsg);
  ipcOn("quickLook", quickLook);
  ipcOn("showToast", toast);
  ipcOn("typedAhead", takeFromWindow);
  ipcOn("changedSendMsgKey", takeSendKey);
  // Without an id no message is sent on.
  ipcOn("forceClose", (id) => {
    if (id) ipcSendMsgByWinId(id, "forceClose");
  });
  ipcOn("actOnPerson", (action, person, origin) => onceLoaded(() => actOnPerson(action, person, origin)));
  onSessionOver(() => onceLoaded(() => useMessage().clearCurrUserAllStoreCache()));
  showForOthers();
  answerWindows("showAuthDialog", authorise);
  answerWindows("showContactAddDialog", writeRequest);
  answerWindows("showChatApplyDialog", (application) => applyForChat(application));
  onPush(hearPush);
}

/**
 * Declared below its use, which works because it is read only when a status arrives, after the
 * module has run.
 */
const ONLINE = 1;

function tellAway(isAway: boolean): void {
  // A push made by a page takes the time in milliseconds as its sequence number.
  broadcast({ eventName: "customevent/awayChange", eventData: { isAway }, pushSeq: Date.now() });
}

/** The first touch of the window says it sooner than the host, which looks once a second. */
function isBack(): void {
  // Every press, key and turn of the wheel comes here. The check of isAway keeps them from
  // broadcasting once the store has taken the return.
  onceLoaded(() => useMessage().isAway && tellAway(false));
}

function hearPush(push: AnyPush): void {
  // The message store is handed every push, including those that have a branch of their own below.
  onceLoaded(() => useMessage().handlePush(push));
  if (push.eventName === "network/change") useUser().UPDATE_NET_UNAVAILABLE(!push.eventData.isNetworkReachable);
  if (push.eventName === "customevent/awayChange") {
    const { isAway } = push.eventData;
    onceLoaded(() => useMessage().SET_AWAY(isAway));
  }
  // It comes with the sign-in, before the frame listens.
  if (push.eventName === "profile/autoResumeMobilePushConfigDidChange") {
    ipcSend("monitorOnConfigChanged", push.eventData.result);
  }
  if (push.eventName === "customevent/watermarkUpdate") useUser().clearWatermarkInfo();
  if (push.eventName === "cabora/caboraStateChange")
    onceLoaded(() => useCabora().hearState(push.eventData.data.isOpen));
  if (push.eventName === "config/loginNewDevice") {
    // A push without this field counts as false.
    useMessage().SET_FIRST_LOGIN_ACCOUNT(push.eventData.loginNewDevice ?? false);
  }
}
