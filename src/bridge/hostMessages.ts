import type { AttentionMessages } from "./attention.ts";
import type { CommandReply } from "./broadcast.ts";
import type { DialogWindowMessages } from "./dialog.ts";
import type { DialogMessages } from "./fileDialogs.ts";
import type { Edges, Point, Size } from "./geometry.ts";
import type { HotKeyMessages } from "./hotKeys.ts";
import type { WindowId } from "./ids.ts";
import type { MediaHolder } from "./media.ts";
import type { MenuMessages } from "./menu.ts";
import type { ArgsOf, Command } from "./native.ts";
import type { RelayedMessages, WindowOrderMessages } from "./relayedMessages.ts";
import type { ScreenshotMessages } from "./screenshots.ts";
import type { WebViewMessages } from "./webView.ts";
import type { SignInMessages, TitleBarMessages } from "./windowEvent.ts";
import type { RemoteTip } from "./windowMessages.ts";

/** Messages from pages to the host, with their arguments. None has an answer. */
export interface HostMessages
  extends TitleBarMessages,
    SignInMessages,
    MenuMessages,
    DialogMessages,
    DialogWindowMessages,
    RelayedMessages,
    AttentionMessages,
    HotKeyMessages,
    ScreenshotMessages,
    WindowOrderMessages,
    WebViewMessages {
  /** The engine's answer comes as a message with the name `reply`. */
  "ipc-channel-renderer-2-main": [reply: CommandReply, command: Command, args: ArgsOf<Command>, number: number];
  /**
   * The person has pressed the mouse button on the title bar or an edge: the window, or these edges, follow the
   * pointer.
   */
  followPointer: [held: Point, edges?: Edges];
  /** A page from the pool is ready to be told what to show. */
  [created: `window-created-${number}`]: [id: WindowId];
  /** The page component that the window was opened for has been drawn. */
  componentPainted: [];
  /** The size that a person's card needs. Its window is then shown in that size. */
  resizeProfileWin: [size: Size];
  /** The person uses the window for the first time. */
  windowUsed: [];
  /** While true, closing the window only sends "onWinClose" to its page, because something would be lost. */
  decidesClosing: [decides: boolean];
  /** Whether the page holds something that would be lost when the client or the session ends. */
  hasUnsaved: [hasUnsaved: boolean];
  /** Whether something goes on that the person has begun. Quitting and signing out wait for its end, but not for long. */
  isFinishing: [isFinishing: boolean];
  /** Answers "askWriting". */
  isWriting: [question: number, isWriting: boolean];
  /** The window only tells how something has ended. The next one of its kind is a new one, and hides it. */
  retireWindow: [];
  /**
   * Somebody has closed the window, and what they have begun in it goes on: it is hidden until it has to ask them. The
   * next one of its kind is a new one, and leaves it alone.
   */
  workOnHidden: [];
  /** The main window's page can now follow links of the app scheme, until the person signs out. */
  sideNavListenerReady: [];
  sideNavListenerGone: [];
  /** The person signs in on another page: the next link with a code belongs to that sign-in. */
  awaitLoginLink: [isAwaited: boolean];
  /** The number of unread messages; empty when there are none. */
  "unread-message-update": [count: string];
  /** The name of the person who is signed in. */
  setTrayTooltip: [name: string];
  clearTrayTooltipName: [];
  // Starts and stops watching whether somebody uses the computer. Only needed while somebody is signed in.
  monitorStart: [];
  monitorStop: [];
  monitorOnConfigChanged: [awayAfterSeconds: number];
  /** The main window is loaded. A client that the drive has started can now be hidden. */
  notifyCaboraHideWindow: [];
  mQuit: [];
  /** Hides the window, whatever the settings say about closing. */
  mClose: [];
  mMini: [];
  mMax: [];
  hideMainWindow: [];
  updateSettingItem: [key: string, value: unknown];
  reGetUserSetting: [];
  closeWindowFromMainWin: [];
  showRemoteTip: [show: boolean, tip?: RemoteTip];
  setVoipWinId: [id: WindowId];
  setVoipInviteWinId: [id: WindowId];
  setMeetingWinId: [id: WindowId];
  setBeRemoteWinId: [id: WindowId];
  setRemoteCallingWinId: [id: WindowId];
  setRemoteWinId: [id: WindowId];
  /** This window holds the sound and pictures of the room. */
  holdMedia: [holder: MediaHolder];
}
