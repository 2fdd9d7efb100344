import type { CaptureSource } from "../bridge/captureSources.ts";
import type { FileFilter, MessageBoxOptions } from "../bridge/fileDialogs.ts";
import type { Bounds, Display, Edges, Point, Size } from "../bridge/geometry.ts";
import type { PageWindow } from "../bridge/hostObjects.ts";
import type { WindowKey } from "../bridge/hotKeys.ts";
import type { WindowId } from "../bridge/ids.ts";
import type { EditRole, MenuPlace } from "../bridge/menu.ts";
import type {
  AnyWebViewOperation,
  FramePlace,
  WebViewId,
  WebViewOptions,
  WebViewPlace,
  WebViewState,
} from "../bridge/webView.ts";
import type { WindowMessages } from "../bridge/windowMessages.ts";
import type { Failure } from "../common/trouble.ts";
import type { CopiedFile } from "./clipboard.ts";
import type { DraggedFile } from "./fileDrag.ts";
import type { ShellWebSession } from "./webSession.ts";

export interface WindowOptions {
  /** Path, query and hash of one of the client's own pages. */
  url: string;
  title: string;
  size: Size;
  /** The window's position. Without one it is centred on the primary display. */
  position?: Point;
  minimumSize?: Size;
  resizable?: boolean;
}

/** A request to close the window. It can be refused only while the listener runs. */
export interface CloseRequest {
  refuse(): void;
}

export interface WindowEvents {
  /** The page has painted for the first time. */
  "ready-to-show": [];
  /** The page can receive messages. Comes again after each reload. */
  "dom-ready": [];
  show: [];
  hide: [];
  close: [request: CloseRequest];
  closed: [];
  focus: [];
  blur: [];
  resize: [];
  move: [];
  minimize: [];
  restore: [];
  maximize: [];
  unmaximize: [];
  "enter-full-screen": [];
  "leave-full-screen": [];
  "page-gone": [details: { reason: string }];
  "load-failed": [details: { url: string; reason: string }];
}

/** A window and its page. Its properties can be read at once; changes are carried out by another thread soon after. */
export interface ShellWindow extends PageWindow {
  readonly id: WindowId;
  /** The id of the browser process that shows the page. */
  getProcessId(): number;
  isDestroyed(): boolean;
  isAlwaysOnTop(): boolean;
  /** Resolves when the window exists. Windows are made one after the other, which can take long on a busy machine. */
  whenMade(): Promise<void>;
  /** Answers false if the page hangs or has crashed. */
  isResponding(withinMs: number): Promise<boolean>;
  getPosition(): number[];

  /** Shows the window below the one that has the focus, which keeps it. Does nothing if the window is visible. */
  showBehind(): void;
  /** Shows the window in the task bar only. Does nothing if the window is visible. */
  showMinimized(): void;
  restore(): void;
  /** Has the window manager keep this window above another one, whichever gets the focus. The latest one counts. */
  belongTo(owner: ShellWindow): void;
  /** Keeps this window above its owner. Both are minimised and restored together. */
  standAbove(owner: ShellWindow): void;
  setVisibleOnAllWorkspaces(): void;
  setSkipTaskbar(skip: boolean): void;
  flashFrame(on: boolean): void;
  /** Moves the window with the pointer until the button is released, or only the given edges. */
  followPointer(held: Point, edges?: Edges): void;
  /** Lets the pointer carry the file to the program on which it is dropped. */
  dragFile(file: DraggedFile): void;
  /** A part of the page as PNG, or nothing if that fails. */
  capturePage(area: Bounds): Promise<Buffer | undefined>;
  /** Provides a picture that the page can load once from `SCREEN_PATH`: of a display, or a given one. */
  holdScreen(what: Display["id"] | Uint8Array): Promise<void>;

  /** Sends a message to the page. If the page cannot receive messages yet, it gets them later. */
  send<Name extends keyof WindowMessages>(name: Name, ...args: WindowMessages[Name]): void;

  on<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): unknown;
  once<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): unknown;
  off<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): unknown;
}

/** The page that has sent a message: one of ours, or a foreign page embedded in it. */
export interface Sender {
  window: ShellWindow;
  kind: "own" | "embedded";
}

export interface PageRequests {
  /** Called for a message that needs no answer. */
  message(sender: Sender, name: string, args: unknown[]): void;
  /** Called for a request. An error is sent to the page as text. */
  request(sender: Sender, name: string, args: unknown[], form: "answered" | "synchronous"): Promise<unknown>;
}

export interface MenuListeners {
  /** Called when a click outside has closed the menu. */
  left(): void;
  acceleratorPressed(window: ShellWindow, accelerator: string): void;
}

/** Menus. They are shown above all windows and do not take the focus. */
export interface ShellMenus {
  /** Opens the hidden window whose page draws the menus. It is not listed in the client's `windows`. */
  open(url: string): ShellWindow;
  /**
   * Gives all keys to the menu's page as "menuKey" messages, until the menu is hidden. A click anywhere closes the menu,
   * also before it is shown.
   */
  takeKeys(menu: ShellWindow): Promise<void>;
  /** Shows the menu, or changes its visible part. */
  show(menu: ShellWindow, place: MenuPlace): void;
  hide(): void;
  /** Carries out an editing command in the window, as if the person had pressed its keys. */
  edit(window: ShellWindow, role: EditRole): void;
  /** Minimises the windows of all other programs, or restores those that were minimised this way. */
  hideOthers(hidden: boolean): void;
  /** Reports these keys, such as "Ctrl+Q", instead of giving them to the page. */
  bindKeys(window: ShellWindow, accelerators: string[]): void;
  listen(listeners: MenuListeners): void;
}

/** Hot keys that work in every program, such as "Alt+Shift+S". */
export interface ShellHotKeys {
  /** Answers false if another program uses these keys or if the keyboard does not have them. */
  bind(accelerator: string): Promise<boolean>;
  /** Resolves when all presses that came before the release have been reported. */
  release(accelerator: string): Promise<void>;
  onPress(listener: (accelerator: string) => void): void;
}

/** What the file dialog asks for: files, a folder, or a name under which something is saved. */
export interface FileQuestion {
  kind: "files" | "folder" | "save";
  title?: string;
  multiple?: boolean;
  /**
   * Where the dialog opens: a folder, and for saving also a file name. Without a path it opens in the folder that was
   * used last.
   */
  path?: string;
  filters?: FileFilter[];
  /** Closes the dialog, as if the person had cancelled it. */
  signal?: AbortSignal;
}

/** The desktop's own dialogs, in front of one of our windows. They reject if the desktop has none. */
export interface ShellDialogs {
  /** The result is empty when the person cancels the dialog, and when the window already has one. */
  askForFiles(window: ShellWindow, question: FileQuestion): Promise<string[]>;
  /** Whether the window has an open file dialog. */
  isChoosing(window: ShellWindow): boolean;
  /** Resolves with the number of the pressed button. */
  askWithButtons(window: ShellWindow, question: MessageBoxOptions): Promise<number>;
  /** Whether the desktop offers its file chooser to all programs. */
  isFileChooserOffered(): Promise<boolean>;
}

/** A foreign page with unsaved input. */
export interface UnsavedPage {
  window: ShellWindow;
  title: string;
}

/** Foreign pages inside our windows, shown by a browser of their own. */
export interface ShellWebViews {
  open(window: ShellWindow, options: WebViewOptions): Promise<WebViewId>;
  place(window: ShellWindow, view: WebViewId, place: WebViewPlace): void;
  /** Pages in which the person has written something and that ask before they close. */
  unsaved(): Promise<UnsavedPage[]>;
  /** Rejects if the view belongs to another window. */
  operate(window: ShellWindow, view: WebViewId, operation: AnyWebViewOperation): Promise<unknown>;
  /** Keeps the events of a view until another window takes it. */
  leave(window: ShellWindow, view: WebViewId): void;
  /** Moves a view that was left into another window, without loading its page again. */
  move(view: WebViewId, to: ShellWindow): Promise<void>;
  /** The state of a view that was moved here. Nothing if it belongs to another window. */
  take(window: ShellWindow, view: WebViewId): WebViewState | undefined;
  /** Lets the document in a frame load a file from an address that works only in this frame. */
  grantFile(window: ShellWindow, view: WebViewId, place: FramePlace, address: string, path: string): void;
  /** The listener is called when one of the client's own keys is pressed in a foreign page. */
  onKey(listener: (window: ShellWindow, key: WindowKey) => void): void;
  /** Gives the keyboard focus back to the window's own page. */
  takeKeys(window: ShellWindow): void;
}

export interface Shell {
  /**
   * Resolves when no more windows can be opened, with the reason: the browser could not be started or has ended by
   * itself. Without a reason if the desktop's session or the display has ended.
   */
  lost: Promise<Failure | undefined>;
  /** Has faults of all threads written to the client's log, including those that have come before this call. */
  logFaults(write: (text: string) => void): void;
  /** Resolves when the displays are known. The debugging port exists in trials only. */
  ready: Promise<{ debuggingPort: number | undefined }>;
  /** Opens a window, which is hidden until it is shown. */
  openWindow(options: WindowOptions): ShellWindow;
  windows(): ShellWindow[];
  window(id: WindowId): ShellWindow | undefined;
  focusedWindow(): ShellWindow | undefined;
  getAllDisplays(): Display[];
  getPrimaryDisplay(): Display;
  getCursorScreenPoint(): Promise<Point>;
  /** The time in whole seconds since anybody has used keyboard or pointer. */
  getIdleSeconds(): Promise<number>;
  /** The listener is called by screen savers that only the display knows. */
  onScreenSaver(listener: (isActive: boolean) => void): void;
  /**
   * To be called when the screen is locked or unlocked. Behind a locked screen no window counts as focused, although
   * window managers still name one.
   */
  setScreenLocked(isLocked: boolean): void;
  getDisplayNearestPoint(point: Point): Display;
  getDisplayMatching(bounds: Bounds): Display;
  /** The listener is called when displays are added, removed or changed, and when a panel changes the work area. */
  onDisplaysChange(listener: () => void): void;
  menus: ShellMenus;
  hotKeys: ShellHotKeys;
  webViews: ShellWebViews;
  webSession: ShellWebSession;
  dialogs: ShellDialogs;
  /**
   * The path of a pasted or dropped file that the window's page holds under this number. Empty if the file is not on a
   * disk.
   */
  pathOfFile(window: ShellWindow, file: number): Promise<string>;
  /** What can be shared in a call: all screens, then the windows of all other programs. Without pictures. */
  listCaptureSources(asker: ShellWindow): Promise<CaptureSource[]>;
  /** The picture of a screen or window as PNG, or nothing if it no longer exists or cannot be drawn. */
  drawCaptureSource(id: string): Promise<Buffer | undefined>;
  /** Puts a file on the clipboard, also for other programs. Rejects if that fails, like `writeClipboard`. */
  copyFile(file: CopiedFile): Promise<void>;
  /** Provides the copied picture as PNG, for which other programs wait. Without a picture they get nothing. */
  finishCopy(path: string, picture: Buffer | undefined): void;
  /** `marks`: see `CopiedFile`. */
  writeClipboard(text: string, marks?: CopiedFile["marks"]): Promise<void>;
  /** The text on the clipboard, or an empty one if there is none. */
  readClipboard(): Promise<string>;
  /** Offers a text that a click with the middle button pastes, until something is selected in any program. */
  offerSelection(text: string): void;
  /** The listener is called with whether any window of the client has the focus. */
  onFocusChange(listener: (hasFocus: boolean) => void): void;
  servePages(requests: PageRequests): void;
  /** Ends the browser and resolves when all its processes have ended. */
  quit(): Promise<void>;
}
