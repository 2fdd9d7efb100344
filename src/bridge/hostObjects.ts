import type { WindowType } from "../common/windowConfig.ts";
import type { Bounds, Display, Point } from "./geometry.ts";
import type { WindowId } from "./ids.ts";
import type { CardHiding, CardSize } from "./profileCard.ts";

/** Methods that pages may call on windows: on their own, the main window, or any whose id they have. */
export interface PageWindow {
  isVisible(): boolean;
  isFocused(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  isNormal(): boolean;
  isResizable(): boolean;
  /** Whether the desktop has a place for minimised windows. */
  isMinimizable(): Promise<boolean>;
  getBounds(): Bounds;
  getSize(): [width: number, height: number];
  getTitle(): string;
  getURL(): string;

  show(): void;
  showInactive(): void;
  hide(): void;
  focus(): void;
  /** Shows the window to a person who has asked for it, even if it is hidden, minimised or on another workspace. */
  present(): void;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  setFullScreen(on: boolean): void;
  /** Centres the window on the primary display, or on its own one. */
  center(on?: "primary" | "own"): void;
  setBounds(bounds: Partial<Bounds>): void;
  setSize(width: number, height: number): void;
  setPosition(x: number, y: number): void;
  setMinimumSize(width: number, height: number): void;
  setResizable(resizable: boolean): void;
  /** For windows without a frame. The corners stay round when the size changes. */
  roundCorners(radius: number): void;
  setAlwaysOnTop(on: boolean): void;
  /** Marks the window's entry in the task bar until somebody turns to the window. */
  flashFrame(on: boolean): void;
  moveTop(): void;
  loadURL(url: string): void;
  reload(): void;
  /** Closes the window unless a listener of "close" refuses. */
  close(): void;
  /** Closes the window without asking. */
  destroy(): void;
}

export interface PageScreen {
  getAllDisplays(): Display[];
  getPrimaryDisplay(): Display;
  getCursorScreenPoint(): Promise<Point>;
  getDisplayNearestPoint(point: Point): Display;
  getDisplayMatching(bounds: Bounds): Display;
}

/** The window with a person's card. */
export interface CardWindow {
  isProfileWinShow(): boolean;
  isProfileWinFocused(): boolean;
  getProfileWinId(): WindowId | undefined;
  /** The window from which the card was opened. It shows messages for which the card has no room. */
  getPreviousWinId(): WindowId | undefined;
  reSizeProfileWin(size: CardSize): Promise<void>;
  foucsOrblue(isFocused: boolean): void;
  hideDelay(hiding?: CardHiding): void;
  keepShow(): void;
  close(type: WindowType): void;
}

/** Objects of the host whose methods pages call by name, each with its request. */
export interface HostObjects {
  invoke_current_window: PageWindow;
  invoke_main_window: PageWindow;
  invoke_screen: PageScreen;
  invoke_app: { getPath(name: "temp"): string };
  invoke_profile_manager: CardWindow;
  invoke_session_manager: {
    /** Removes what web apps keep in the browser. */
    clearDefaultStorageData(): Promise<void>;
    injectCookies(cookies: unknown): Promise<void>;
  };
}
