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
  /** Path, query and hash of the page inside the client's own pages. */
  url: string;
  title: string;
  size: Size;
  /** Without a position the window is centred on the primary display. */
  position?: Point;
  minimumSize?: Size;
  resizable?: boolean;
}

/** Refusing is only possible while the listener runs. */
export interface CloseRequest {
  refuse(): void;
}

export interface WindowEvents {
  /** The page has painted for the first time. */
  "ready-to-show": [];
  /** The page's document is there and can hear messages; again after each reload. */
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

/** A window with its one page. What it is like can be read at once; what it is told to do happens soon after. */
export interface ShellWindow extends PageWindow {
  readonly id: WindowId;
  /** The operating system's process that shows the window. */
  getProcessId(): number;
  isDestroyed(): boolean;
  isAlwaysOnTop(): boolean;
  /** Windows are made one after the other, which takes long on a busy machine. */
  whenMade(): Promise<void>;
  /** False while its page hangs or when it has died. */
  isResponding(withinMs: number): Promise<boolean>;
  getPosition(): number[];

  /** In the task bar only. Of a window that shows already nothing changes. */
  showMinimized(): void;
  restore(): void;
  /** From now on it lies above that window, and both leave and come back together. */
  standAbove(owner: ShellWindow): void;
  setVisibleOnAllWorkspaces(): void;
  setSkipTaskbar(skip: boolean): void;
  flashFrame(on: boolean): void;
  /** The window follows the pointer until its button is up; with edges only these do. */
  followPointer(held: Point, edges?: Edges): void;
  /** The pointer carries the file to whatever program it is dropped on. */
  dragFile(file: DraggedFile): void;
  /** PNG of a part of the page, or nothing when it cannot be taken. */
  capturePage(area: Bounds): Promise<Buffer | undefined>;
  /** The window's page loads this picture by `SCREEN_PATH`, once: of what this display shows, or a given one. */
  holdScreen(what: Display["id"] | Uint8Array): Promise<void>;

  /** One-way message to the page. Messages sent before the page can hear wait for it. */
  send<Name extends keyof WindowMessages>(name: Name, ...args: WindowMessages[Name]): void;

  on<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): unknown;
  once<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): unknown;
  off<Name extends keyof WindowEvents>(name: Name, listener: (...args: WindowEvents[Name]) => void): unknown;
}

/** Who asks: a page of ours, or a foreign page shown inside one. */
export interface Sender {
  window: ShellWindow;
  kind: "own" | "embedded";
}

export interface PageRequests {
  /** A one-way message of a page. */
  message(sender: Sender, name: string, args: unknown[]): void;
  /** The page waits for it. What it throws reaches the page as text. */
  request(sender: Sender, name: string, args: unknown[], form: "answered" | "synchronous"): Promise<unknown>;
}

export interface MenuListeners {
  /** The open menu has gone: the person pressed a button of the pointer beside it. */
  left(): void;
  acceleratorPressed(window: ShellWindow, accelerator: string): void;
}

/** Menus stand above all windows and take the focus from none. */
export interface ShellMenus {
  /** Opens the hidden window whose page draws the menus. It is none of the client's `windows`. */
  open(url: string): ShellWindow;
  /** Shows the menu's window, or changes what of it is seen. Until it is hidden its page gets all keys, as "menuKey". */
  show(menu: ShellWindow, place: MenuPlace): void;
  hide(): void;
  /** As if the person had pressed the keys for it in the window. */
  edit(window: ShellWindow, role: EditRole): void;
  /** Minimises the windows of all other programs, or brings back those that were. */
  hideOthers(hidden: boolean): void;
  /** These keys are no longer the page's: "Ctrl+Q". */
  bindKeys(window: ShellWindow, accelerators: string[]): void;
  listen(listeners: MenuListeners): void;
}

/** Keys that work in every program: "Alt+Shift+S". */
export interface ShellHotKeys {
  /** False when another program has them, or the keyboard lacks them. */
  bind(accelerator: string): Promise<boolean>;
  /** Done once every press has been told that came before. */
  release(accelerator: string): Promise<void>;
  onPress(listener: (accelerator: string) => void): void;
}

/** What a person is asked for: files or a folder to open, or a name to save under. */
export interface FileQuestion {
  kind: "files" | "folder" | "save";
  title?: string;
  multiple?: boolean;
  /** Where the dialog begins: a folder, and for saving the name in it. Without one: where the last one ended. */
  path?: string;
  filters?: FileFilter[];
}

/** The desktop's own dialogs, before one of our windows. They fail where the desktop has none. */
export interface ShellDialogs {
  /** Nothing chosen: the person changed their mind. */
  askForFiles(window: ShellWindow, question: FileQuestion): Promise<string[]>;
  /** The number of the button that was pressed. */
  askWithButtons(window: ShellWindow, question: MessageBoxOptions): Promise<number>;
  /** Whether the desktop offers its file chooser to all programs. */
  isFileChooserOffered(): Promise<boolean>;
}

/** Foreign pages inside our windows, shown by a browser of their own. */
export interface UnsavedPage {
  window: ShellWindow;
  title: string;
}

export interface ShellWebViews {
  open(window: ShellWindow, options: WebViewOptions): Promise<WebViewId>;
  place(window: ShellWindow, view: WebViewId, place: WebViewPlace): void;
  /** Pages that somebody has written in, and that want them asked before they go. */
  unsaved(): Promise<UnsavedPage[]>;
  /** Fails for a view of another window. */
  operate(window: ShellWindow, view: WebViewId, operation: AnyWebViewOperation): Promise<unknown>;
  /** From now on what happens to the view is kept for whoever takes it. */
  leave(window: ShellWindow, view: WebViewId): void;
  /** Into another window, with its page as it stands. Only one that was left. */
  move(view: WebViewId, to: ShellWindow): Promise<void>;
  /** Nothing for a view of another window. */
  take(window: ShellWindow, view: WebViewId): WebViewState | undefined;
  /** Lets the document in a frame show a file under an address that means nothing anywhere else. */
  lend(window: ShellWindow, view: WebViewId, place: FramePlace, address: string, path: string): void;
  /** One of the client's own keys, pressed in a foreign page. */
  onKey(listener: (window: ShellWindow, key: WindowKey) => void): void;
  /** Somebody uses the window's own page. */
  takeKeys(window: ShellWindow): void;
}

export interface Shell {
  /**
   * Why no window can be opened any more: the browser has ended without being told to, or never came. Nothing when the
   * desktop's session has ended, or the display.
   */
  lost: Promise<Failure | undefined>;
  /** Displays are known from now on. The port is there in trials only. */
  ready: Promise<{ debuggingPort: number | undefined }>;
  /** Hidden until it is shown. */
  openWindow(options: WindowOptions): ShellWindow;
  windows(): ShellWindow[];
  window(id: WindowId): ShellWindow | undefined;
  focusedWindow(): ShellWindow | undefined;
  getAllDisplays(): Display[];
  getPrimaryDisplay(): Display;
  getCursorScreenPoint(): Promise<Point>;
  /** For how many whole seconds nobody has touched keyboard or pointer. */
  getIdleSeconds(): Promise<number>;
  /** Of those screen savers that only the display knows. */
  onScreenSaver(listener: (isActive: boolean) => void): void;
  /** Nobody uses a window behind a locked screen, but window managers go on naming one that has the focus. */
  setScreenLocked(isLocked: boolean): void;
  getDisplayNearestPoint(point: Point): Display;
  getDisplayMatching(bounds: Bounds): Display;
  /** A display came, went or changed, or a panel on it did. */
  onDisplaysChange(listener: () => void): void;
  menus: ShellMenus;
  hotKeys: ShellHotKeys;
  webViews: ShellWebViews;
  webSession: ShellWebSession;
  dialogs: ShellDialogs;
  /** Of a pasted or dropped file that the window's page holds out under this number. Empty when it lies on no disk. */
  pathOfFile(window: ShellWindow, file: number): Promise<string>;
  /** What can be shown to others: all screens, then the windows of all programs but this one. Without pictures. */
  listCaptureSources(asker: ShellWindow): Promise<CaptureSource[]>;
  /** PNG, or nothing when there is no such source any more or the display shows nothing of it. */
  drawCaptureSource(id: string): Promise<Buffer | undefined>;
  /** Puts a file on the clipboard, for every program that takes files. */
  copyFile(file: CopiedFile): void;
  /** With the picture for which other programs wait, as PNG. Nothing when there is none. */
  finishCopy(path: string, picture: Buffer | undefined): void;
  writeClipboard(text: string): void;
  /** Empty when there is none. */
  readClipboard(): Promise<string>;
  /** The middle button of the pointer pastes it, until something is selected anywhere. */
  offerSelection(text: string): void;
  /** Whether any window of the client has the focus. */
  onFocusChange(listener: (hasFocus: boolean) => void): void;
  servePages(requests: PageRequests): void;
  /** Ends the browser and waits until nothing of it is left. */
  quit(): Promise<void>;
}
