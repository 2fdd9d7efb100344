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

/** One-way messages of pages that the host hears, with their arguments. */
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
  /** The engine's answer comes back as a one-way message named `reply`. */
  "ipc-channel-renderer-2-main": [reply: CommandReply, command: Command, args: ArgsOf<Command>, number: number];
  /** The pointer went down on the window's own frame, at this point of the page: the window, or these edges, follow it. */
  followPointer: [held: Point, edges?: Edges];
  /** A page from the pool can be told what to show. */
  [created: `window-created-${number}`]: [id: WindowId];
  /** The page component that the window was opened for has been drawn. */
  componentPainted: [];
  /** What a person's card needs. Its window shows itself in that size. */
  resizeProfileWin: [size: Size];
  /** Somebody points or types in the window for the first time. */
  windowUsed: [];
  /** While true, whoever closes the page's window only makes the page hear "onWinClose": there is something to lose. */
  decidesClosing: [decides: boolean];
  /** Whether something stands in the page that is lost when the client or the session ends. */
  hasUnsaved: [hasUnsaved: boolean];
  /** The page's window has done its part and only says how it ended: whoever asks for one of its kind gets a new one. */
  retireWindow: [];
  /** The main window's page follows links of the app scheme from now on, until nobody is signed in. */
  sideNavListenerReady: [];
  sideNavListenerGone: [];
  /** Somebody has gone to sign in elsewhere: the next link with a code is for them. */
  awaitLoginLink: [isAwaited: boolean];
  /** How many messages nobody has read; empty for none. */
  "unread-message-update": [count: string];
  /** The name of whoever is signed in. */
  setTrayTooltip: [name: string];
  clearTrayTooltipName: [];
  // Whether anybody is at the machine is of interest while somebody is signed in.
  monitorStart: [];
  monitorStop: [];
  monitorOnConfigChanged: [awayAfterSeconds: number];
  /** The frame is there: a client that the drive has started may go out of sight now. */
  notifyCaboraHideWindow: [];
  mQuit: [];
  /** Out of sight, whatever closing the window means. */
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
  /** This window has the sound and pictures of the room. */
  holdMedia: [holder: MediaHolder];
}
