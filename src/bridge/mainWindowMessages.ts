import type { WindowId } from "./ids.ts";
import type { ForwardingToChats, Found } from "./relayedMessages.ts";
import type { Docking } from "./workbench.ts";

/** What the main window's page hears, beside the messages of others that the host hands on as they are. */
export interface MainWindowMessages {
  /** Another window begins with the state that the page answers by this request. */
  update_vuex: [reply: `update_vuex_success${number}`];
  saveStore: [leavesConversation?: boolean];
  /** The window has come to rest. */
  saveMainBounds: [];
  mainWindowFocusAction: [];
  mainWindowBlurAction: [];
  /** Whether any window of the client has the focus. */
  setAppIsFocused: [isFocused: boolean];
  /** Whether anybody is at the machine. */
  setAppStatus: [isActive: boolean];
  changeOnlineStatus: [status: number];

  /** A link of the app scheme. */
  urljump: [link: string];
  switchSideBar: [target: "switch_to_messages"];
  historyJumpToConversation: [found: Found];
  /** `asker`: the window that is told what becomes of it. */
  forwordMessageWithItems: [forwarding: ForwardingToChats, asker?: WindowId];
  switchWorkbenchInlineMode: [docking: Docking];

  /** The person is in no call any more. */
  voipWindowClosed: [];
  /** The others took this client for gone. */
  droppedFromCall: [call: { roomId: string; isVideo: boolean; meetingId?: string }];
  showAllRedPoint: [show: boolean];
  updateWindow_will_close: [];
  /** Who asks is told by "hiddenUserDepartments". */
  getHiddenUserDepartment: [asker?: WindowId];
}
