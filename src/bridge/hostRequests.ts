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
 * Only of a package that was "taken" there is more to come. A "spoilt" one is gone: it has to be downloaded again.
 * All others are shown in their folder: the organisation has given no checksum, or the desktop has no program for it,
 * or one that refuses.
 */
export type UpdateOutcome = "taken" | "spoilt" | "unchecked" | "noInstaller" | "refused";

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
  /** What a page shows for it: the browser knows no TIFF. */
  shown: string;
}

export type BrowserChoice = "chrome" | "ie";

/** Pages ask these by `ipcCall`, which knows the type of each answer. */
type ObjectRequests = {
  [Name in keyof HostObjects]: { args: [spec: CallSpec<HostObjects[Name]>]; answer: unknown };
};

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
  /** Answers with the menu's key. "menu-will-close" follows when the menu closes. */
  show_menu: { args: [options: MenuOptions | undefined, items: MenuItem[]]; answer: string };
  close_menu: { args: [key: string]; answer: boolean };
  /** The system's dialog for a place to save at. */
  show_save_dailog: { args: [options: SaveDialogOptions]; answer: SaveDialogResult };
  /** Any of the system's dialogs; a message box answers with the number of the button. */
  invoke_dailog: { args: [call: DialogCall]; answer: DialogResult | undefined };
  /** Asks in the dialog window, which all windows share. Questions wait for each other. */
  show_dialog_win: { args: [question: DialogQuestion]; answer: void };
  /** Takes back every question, of whichever window. */
  hide_all_dialog_wins: { args: []; answer: void };
  /** The main window shows a dialog or a toast on behalf of whoever asks. */
  show_common_dailog_in_main: { args: [dialog: MainWindowDialog]; answer: void };
  /** Whether the desktop offers its file chooser to programs. */
  can_choose_files: { args: []; answer: boolean };
  /** Fails when nothing was chosen. */
  choose_files: { args: [imagesOnly: boolean, directory: boolean]; answer: string[] };
  is_validWin: { args: [id: WindowId | undefined, isWebContents?: boolean]; answer: boolean };
  get_mainWinId: { args: []; answer: WindowId | undefined };
  get_curWinId: { args: []; answer: WindowId };
  get_curIsMainWin: { args: []; answer: boolean };
  get_allWinIds: { args: []; answer: WindowId[] };
  /** How this computer names itself, its system and who uses it. */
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
  /** Leave to show the one authorisation that may run in the client, for as long as the asking page is there. */
  begin_authorisation: { args: [isInvited?: boolean]; answer: boolean };
  end_authorisation: { args: []; answer: void };
  /** Whether the person agrees to lose what is not saved, in any window: to be asked before client or session ends. */
  may_leave: { args: []; answer: boolean };
  /** Has one more window ready before it is asked for. */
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
  /** The windows that are no workspace: the main window, the dialog window, those of a running screenshot. */
  mainWinIds: { args: []; answer: (WindowId | "" | null)[] };
  /** Forgets what web pages of the person who leaves have stored; answers before all of it is gone. */
  logoutUser: { args: []; answer: true };
  /** Fails when the address is of a kind that stays inside, or when no program takes it. */
  open_external: { args: [target: { url: string; browser?: BrowserChoice }]; answer: void };
  /** Fails when nothing is at this absolute path, or nothing that a page may use. */
  open_file: { args: [path: string]; answer: void };
  show_item_in_folder: { args: [path: string]; answer: void };
  /** Opens the downloaded package of this version with the desktop's installer. Fails when nobody can check it. */
  install_update: { args: [version: string]; answer: UpdateOutcome };
  /**
   * Takes the place of a file that is there, or with `sparesOthers` a similar name. Both are the client's own or lie
   * where the person has chosen.
   */
  copy_file: { args: [source: string, destination: string, sparesOthers?: boolean]; answer: void };
  /** Without those that are gone or cannot be read. */
  look_at_files: { args: [paths: string[]]; answer: FoundFile[] };
  /** The same, and a folder has the size of all files beneath it, as far as they can be counted within so many ms. */
  weigh_files: { args: [paths: string[], within: number]; answer: WeighedFile[] };
  /** Of a file that the page holds out under this number. Empty when it lies on no disk. */
  path_of_file: { args: [file: number]; answer: string };
  /** Does in the asking window what the keys for it do. */
  edit: { args: [role: "copy" | "paste"]; answer: void };
  /**
   * Puts a file on the clipboard. `marks`, by type, are what our own pages find when it is pasted. `picture`: what other
   * programs get in place of the file, as PNG in base64.
   */
  copy_file_to_clipboard: {
    args: [copy: { file: string; marks: Record<string, string>; picture?: string }];
    answer: void;
  };
  /** For pages without the focus: all others have the browser's own. */
  write_clipboard: { args: [text: string]; answer: void };
  read_clipboard: { args: []; answer: string };
  /** Copies a picture to where pages may show it. It is given by its path, or whole as a data address. */
  keep_picture: { args: [source: string]; answer: KeptPicture };
  /** A copy of a picture that pages can show, whatever its format, size and place. Fails when the file is none. */
  viewable_picture: { args: [path: string]; answer: string };
  /**
   * Where the watermark of this name lies, for pages to show. Fails when it is not there; with the picture, as a data
   * address, it is put there first.
   */
  keep_watermark: { args: [name: string, picture?: string]; answer: string };
  /** Where all that the client has logged lies as one file, ready to be sent. */
  packLogs: { args: []; answer: string };
  /** -1 for both when the file is no picture. */
  parseImageWH: { args: [path: string]; answer: Size };
  /**
   * Hands the file to whatever program it is dropped on. Its picture is this part of the page.
   * `marks`, by type, are what our own pages find with the drop.
   */
  ondragstart: {
    args: [drag: { file: string; rect: Bounds; marks: Record<string, string> }];
    answer: void;
  };
  /** PNG of a part of the page that has the focus, as an address when a page wants to show it. */
  getDragSnapshot: { args: [what: { rect: Bounds; needDataURL?: boolean }]; answer: Uint8Array | string | undefined };
  /** Whether the desktop starts the client when somebody signs in to it. */
  starts_with_desktop: { args: []; answer: boolean };
  /** Answers with the new folder, or with nothing when none was chosen. Fails when it cannot be used. */
  choose_download_folder: { args: [shown: string]; answer: string | undefined };
  /** As the desktop calls itself; empty when it does not. */
  get_desktop_session: { args: []; answer: string };
}
