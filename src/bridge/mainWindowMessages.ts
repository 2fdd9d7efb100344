import type { WindowId } from "./ids.ts";
import type { ForwardingToChats, Found } from "./relayedMessages.ts";
import type { Docking } from "./workbench.ts";

/** Messages for the main window's page, besides those of other windows that the host relays unchanged. */
export interface MainWindowMessages {
  /** Another window opens: the page answers its state by this request. */
  update_vuex: [reply: `update_vuex_success${number}`];
  saveStore: [leavesConversation?: boolean];
  /** The window has stopped moving, so its place can be stored. */
  saveMainBounds: [];
  mainWindowFocusAction: [];
  mainWindowBlurAction: [];
  /** Whether any window of the client has the focus. */
  setAppIsFocused: [isFocused: boolean];
  /** Whether somebody uses the computer. */
  setAppStatus: [isActive: boolean];
  changeOnlineStatus: [status: number];

  /** A link of the app scheme was opened. */
  urljump: [link: string];
  switchSideBar: [target: "switch_to_messages"];
  historyJumpToConversation: [found: Found];
  /** `asker`: the window that is told the result. */
  forwordMessageWithItems: [forwarding: ForwardingToChats, asker?: WindowId];
  switchWorkbenchInlineMode: [docking: Docking];

  /** The person has left their call or meeting, or not answered a call. */
  voipWindowClosed: [wasMeeting?: boolean];
  /** The other clients have removed this one from the call, because it did not answer. */
  droppedFromCall: [call: { roomId: string; isVideo: boolean; meetingId?: string }];
  showAllRedPoint: [show: boolean];
  updateWindow_will_close: [];
  /** A newer version could not be downloaded or installed. */
  updateHasFailed: [];
  /** The asking window gets the answer as the message "hiddenUserDepartments". */
  getHiddenUserDepartment: [asker?: WindowId];
}
