import type { WindowType } from "../common/windowConfig.ts";
import type { Bounds, Display, Point } from "./geometry.ts";
import type { WindowId } from "./ids.ts";
import type { CardHiding, CardSize } from "./profileCard.ts";

/** What pages may ask of windows: of their own, the main window, or any whose id they have. */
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
  /** For a person who has asked for this window: hidden, minimised or on another workspace, it comes before them. */
  present(): void;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  setFullScreen(on: boolean): void;
  /** On the primary display, unless its own is asked for. */
  center(on?: "primary" | "own"): void;
  setBounds(bounds: Partial<Bounds>): void;
  setSize(width: number, height: number): void;
  setPosition(x: number, y: number): void;
  setMinimumSize(width: number, height: number): void;
  setResizable(resizable: boolean): void;
  /** For windows without a frame of their own; keeps their corners through every change of size. */
  roundCorners(radius: number): void;
  setAlwaysOnTop(on: boolean): void;
  moveTop(): void;
  loadURL(url: string): void;
  reload(): void;
  /** Asks first: a listener of "close" may refuse. */
  close(): void;
  /** Does not ask. */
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
  /** The window from which the card was opened: what cannot be said on the card is said there. */
  getPreviousWinId(): WindowId | undefined;
  reSizeProfileWin(size: CardSize): Promise<void>;
  foucsOrblue(isFocused: boolean): void;
  hideDelay(hiding?: CardHiding): void;
  keepShow(): void;
  close(type: WindowType): void;
}

/** Objects of the host whose methods pages call by name, each by the request that reaches it. */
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
