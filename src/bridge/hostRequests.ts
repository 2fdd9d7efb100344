import type { WindowType } from "../common/windowConfig.ts";
import type { CallbackObject, CallSpec } from "./callSpec.ts";
import type { CaptureSourceRequests } from "./captureSources.ts";
import type { DialogQuestion, MainWindowDialog } from "./dialog.ts";
import type { DialogCall, DialogResult, SaveDialogOptions, SaveDialogResult } from "./fileDialogs.ts";
import type { Bounds, Display, Point, Size } from "./geometry.ts";
import type { HostObjects, PageWindow } from "./hostObjects.ts";
import type { HotKeyRequests } from "./hotKeys.ts";
import type { WindowId } from "./ids.ts";
import type { MenuItem, MenuOptions } from "./menu.ts";
import type { AnyPush } from "./native.ts";
import type { ScreenshotRequests } from "./screenshots.ts";
import type { SettingsRequests } from "./settingsRequests.ts";
import type { WebViewRequests } from "./webView.ts";
import type { AnyWindowMessage, WindowMessages } from "./windowMessages.ts";
import type { WindowCalls } from "./windowOperations.ts";
import type { WindowOption } from "./windowOption.ts";
import type { Docking } from "./workbench.ts";

/**
 * "taken": the installer has the package, and may say more. "spoilt": the package was damaged and is deleted, so it has
 * to be downloaded again. In all other cases the package is shown in its folder, because the organisation has given no
 * checksum, or the desktop has no installer, or one that refuses.
 */
export type UpdateOutcome = "taken" | "replaced" | "spoilt" | "unchecked" | "noInstaller" | "refused";

export interface FoundFile {
  path: string;
  size: number;
  isFolder: boolean;
}

export interface WeighedFile extends FoundFile {
  /** A folder holds more than could be counted in time. */
  isLarger?: true;
}

export interface KeptPicture {
  path: string;
  /** The file to show in a page, in another format where the browser cannot show the original. */
  shown: string;
}

export type BrowserChoice = "chrome" | "ie";

/** Pages ask these by `ipcCall`, which knows the type of each answer. */
type ObjectRequests = {
  [Name in keyof HostObjects]: { args: [spec: CallSpec<HostObjects[Name]>]; answer: unknown };
};

export interface Leaving {
  /** Otherwise only the session ends. */
  clientEnds: boolean;
  /** Why somebody is asked who did not want to leave. */
  reason?: string;
}

/** What a page can ask the host and wait for: arguments and answer of each request. */
export interface HostRequests
  extends ObjectRequests,
    SettingsRequests,
    HotKeyRequests,
    ScreenshotRequests,
    CaptureSourceRequests,
    WebViewRequests {
  "ipc-channel-main-2-renderers": { args: [push: AnyPush]; answer: void };
  get_global_attribute: { args: [path: string]; answer: unknown };
  set_global_attribute: { args: [path: string, value: unknown]; answer: void };
  /** The main window's answer to "update_vuex", which names this request. */
  [reply: `update_vuex_success${number}`]: { args: [state: string, convCache: string]; answer: void };
  /**
   * Answers the menu's key, or an empty text if there is none to show or it was closed at once. The message
   * "menu-will-close" comes when the menu closes.
   */
  show_menu: { args: [options: MenuOptions | undefined, items: MenuItem[]]; answer: string };
  close_menu: { args: [key: string]; answer: boolean };
  /** The desktop's dialog for saving a file. */
  show_save_dailog: { args: [options: SaveDialogOptions]; answer: SaveDialogResult };
  /** One of the desktop's dialogs. A message box answers the number of the button. */
  invoke_dailog: { args: [call: DialogCall]; answer: DialogResult | undefined };
  /** Asks in the dialog window, which all windows share. Questions are shown one after the other. */
  show_dialog_win: { args: [question: DialogQuestion]; answer: void };
  /** Closes all questions of all windows. */
  hide_all_dialog_wins: { args: []; answer: void };
  /** The main window shows a dialog or a toast for another window. */
  show_common_dailog_in_main: { args: [dialog: MainWindowDialog]; answer: void };
  /** Whether the desktop has a file chooser for all programs. */
  can_choose_files: { args: []; answer: boolean };
  /** Rejects when the person has cancelled. */
  choose_files: { args: [imagesOnly: boolean, directory: boolean]; answer: string[] };
  /** Whether a call, a meeting or a request for help rings in a window of its own. */
  is_ringing: { args: []; answer: boolean };
  is_validWin: { args: [id: WindowId | undefined, isWebContents?: boolean]; answer: boolean };
  get_mainWinId: { args: []; answer: WindowId | undefined };
  get_curWinId: { args: []; answer: WindowId };
  get_curIsMainWin: { args: []; answer: boolean };
  get_allWinIds: { args: []; answer: WindowId[] };
  /** The names of this computer, its system and its user. */
  get_device: { args: []; answer: { name: string; system: string; user: string } };
  get_which_screen: { args: []; answer: Display };
  get_screen_point: { args: []; answer: Point };
  close_curWin: { args: []; answer: void };
  send_msg_by_winId: { args: [id: WindowId, ...message: AnyWindowMessage]; answer: void };
  get_cur_window: { args: []; answer: WindowId };
  set_cur_window_topbar_callback: { args: [change: "max"]; answer: void };
  get_current_window_bounds: { args: []; answer: Bounds };
  get_avatar_cache: { args: []; answer: false | undefined };
  set_avatar_cache: { args: WindowMessages["getAvatarCache"]; answer: void };
  get_screens: { args: []; answer: Display[] };
  get_allDisplayIds: { args: []; answer: number[] };
  get_screen_primarydisplay: { args: []; answer: Display };
  invoke_window: { args: [id: WindowId, spec: CallSpec<PageWindow>]; answer: unknown };
  invoke_window_isDestroyed: { args: [id: WindowId]; answer: boolean };
  invoke_window_with_funcwarp: {
    args: [id: WindowId, call: { funcWarp: Pick<CallbackObject, "name">; resp: unknown }];
    answer: { msg: string } | undefined;
  };
  /** Opens and closes windows, one operation a kind. A show operation answers with the window's id under its own name. */
  invoke_window_manager: { args: [calls: WindowCalls]; answer: unknown };
  /** Tells the window of that type, which also gets the asking window's id. */
  invoke_window_with_type: {
    args: [type: WindowType, ...message: AnyWindowMessage];
    answer: { msg: string } | undefined;
  };
  /** Only one authorisation can run in the client. This reserves it for the asking page, as long as that is open. */
  begin_authorisation: { args: [isInvited?: boolean]; answer: boolean };
  end_authorisation: { args: []; answer: void };
  /**
   * Asks the person about everything unsaved in all windows. To be called before the client or the session is ended.
   */
  may_leave: { args: [leaving: Leaving]; answer: boolean };
  /** Answers when nothing goes on any more that somebody has begun in any window, or after a few seconds. */
  until_finished: { args: []; answer: void };
  /**
   * To be asked when somebody has signed in. Answers true when their language or size of letters is another one: the
   * client then ends and starts again, where their session goes on.
   */
  starts_again_for_person: { args: []; answer: boolean };
  /** Prepares a hidden window for the next request. */
  prepare_window: { args: []; answer: void };
  update_logicWindow_option: { args: [option: WindowOption]; answer: void };
  invoke_set_bounds_on_mult_displays: { args: [bounds: Bounds, options?: { insideScreen?: boolean }]; answer: void };
  invoke_set_position_on_mult_displays: {
    args: [x: number, y: number, options?: { insideScreen?: boolean }];
    answer: void;
  };
  switchWorkbenchInlineMode: { args: [docking: Docking]; answer: true };
  update_takeBreak_status: { args: [resting: boolean]; answer: void };
  mainWinId: { args: []; answer: WindowId | "" };
  /** Windows that are no workspaces: the main window, the dialog window, and those of a running screenshot. */
  mainWinIds: { args: []; answer: (WindowId | "" | null)[] };
  /** Deletes what web pages have stored for the person who signs out. Answers before all of it is deleted. */
  logoutUser: { args: []; answer: true };
  /** Rejects for addresses that must open inside the client, and when no program takes the address. */
  open_external: { args: [target: { url: string; browser?: BrowserChoice }]; answer: void };
  /** Rejects when there is nothing at this absolute path, or when pages may not use it. */
  open_file: { args: [path: string]; answer: void };
  show_item_in_folder: { args: [path: string]; answer: void };
  /**
   * Gives the downloaded package of this version to the desktop's installer. Rejects when the package cannot be
   * checked.
   */
  install_update: { args: [version: string]; answer: UpdateOutcome };
  /**
   * Replaces an existing file, or with `sparesOthers` chooses a free name. Both paths must belong to the client or have
   * been chosen by the person.
   */
  copy_file: { args: [source: string, destination: string, sparesOthers?: boolean]; answer: void };
  /** Leaves out files that are gone or cannot be read. */
  look_at_files: { args: [paths: string[]]; answer: FoundFile[] };
  /** Where the file with this id lies on this machine; may be empty. For pages that cannot wait for the engine. */
  place_of_message_file: { args: [fileId: string]; answer: string };
  /** Like `look_at_files`, and a folder has the size of all files beneath it, as far as they can be counted within so many ms. */
  weigh_files: { args: [paths: string[], within: number]; answer: WeighedFile[] };
  /** The path of the file that the page holds under this number. Empty for a file that is not on the disk. */
  path_of_file: { args: [file: number]; answer: string };
  /** Pastes in the asking window, as the keys do. */
  edit: { args: [role: "paste"]; answer: void };
  /**
   * Copies a file. `marks`, by type, can be read only by pages of the client when it is pasted. Of a picture other
   * programs get a PNG instead of the file. `after`: only if this text still stands on the clipboard.
   */
  copy_file_to_clipboard: {
    args: [copy: { file: string; marks: Record<string, string>; isPicture: boolean; after?: string }];
    answer: void;
  };
  /** Copies a text, with marks as above. */
  write_clipboard: { args: [text: string, marks?: Record<string, string>]; answer: void };
  read_clipboard: { args: []; answer: string };
  /** Copies a picture to a folder from which pages can show it. `source` is a path or a data address. */
  keep_picture: { args: [source: string]; answer: KeptPicture };
  /** A copy that pages can show, for a picture of any format, size and place. Rejects when the file is no picture. */
  viewable_picture: { args: [path: string]; answer: string };
  /**
   * The address of the watermark picture with this name. Rejects when it does not exist; a given picture, as a data
   * address, is stored first.
   */
  keep_watermark: { args: [name: string, picture?: string]; answer: string };
  /** Packs all log files, and answers the path of the package. */
  packLogs: { args: []; answer: string };
  /** Both are -1 when the file is no picture. */
  parseImageWH: { args: [path: string]; answer: Size };
  /**
   * Drags a file to other programs. `rect` is the part of the page to show at the pointer. `marks`, by type, can be
   * read only by pages of the client when it is dropped.
   */
  ondragstart: {
    args: [drag: { file: string; rect: Bounds; marks: Record<string, string> }];
    answer: void;
  };
  /** A PNG of a part of the focused page, as an address with `needDataURL`. */
  getDragSnapshot: { args: [what: { rect: Bounds; needDataURL?: boolean }]; answer: Uint8Array | string | undefined };
  /** Whether the desktop starts the client after its own sign-in. */
  starts_with_desktop: { args: []; answer: boolean };
  /** Answers the new folder, or nothing when the person has cancelled. Rejects when the folder cannot be used. */
  choose_download_folder: { args: [shown: string]; answer: string | undefined };
  /** The desktop's name for itself; may be empty. */
  get_desktop_session: { args: []; answer: string };
}
