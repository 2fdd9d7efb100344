import type { Locale } from "../common/texts.ts";
import type { WorkbenchType } from "../common/workbench.ts";
import type { Bounds } from "./geometry.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { PageMessage } from "./pageMessage.ts";
import type { SettingsDocument } from "./settings.ts";

/** The bounds of the main window while somebody is signed in. */
export interface HomeBounds extends Bounds {
  /** Its bounds before it was maximised. */
  unmaximized?: Bounds;
}

/** Data that all windows share. The host holds it, and pages get copies. `null` means that there is no value yet. */
export interface SharedData {
  /** The address of the client's start page, with language and system locale. */
  winURL: string;
  trayBounds: Bounds | null;
  trayWinPos: Bounds | null;
  isOpenTrayWin: boolean;
  userSetting: SettingsDocument | null;
  homeWinBounds: HomeBounds | null;
  /** The window that shows dialogs for windows that are too small. */
  modalWinInfo: { winId: WindowId | null };
  /** The window that gets the next screenshot. Empty means all windows. */
  captureFromWinId: WindowId | "";
  captureWinIds: WindowId[];
  meetingWebContentId: WindowId | null;
  voipRoomId: string | 0 | null;
  /** Only one authorisation can run in the whole client. 1: its dialog is open, 2: the invitation window. */
  permission: { authing: 0 | 1 | 2 };
  homeDir: string;
  logDir: string;
  profileUserId: UserId | "";
  clearSession: boolean;
  systemLocale: Locale;
  /** On such a desktop a program hears hot keys only while one that uses X is in front. */
  isWayland: boolean;
  isShowUnRead: boolean;
  isResting: boolean;
  /** `null` until the main window has had the keys for the first time. */
  isMainFocused: boolean | null;
  /** Only changed by the host. */
  browserManagerData: {
    /** The time at which each browser window was last used. */
    winIdsMap: Record<WindowId, number>;
    /** The browser window in which the next web page opens. */
    latestWinId?: WindowId;
    /** The windows of workbenches that were moved out of the main window. */
    workbenchWinIdMap: Partial<Record<WorkbenchType, WindowId>>;
    /** The number of browser windows, including those that are being opened. */
    waitOpenCount: number;
  };
  dragdrop: {
    isDragDropInApp: boolean;
    isFromEditor: boolean;
    /** The message that is being dragged. */
    dragPayload: PageMessage | null;
    draggingId: number | null;
    fromConvId: ConversationId | null;
    isFileExpired: boolean;
  };
  /** The message that was copied last, until the session ends. The clipboard holds its key. */
  copied: { key: string; message: PageMessage } | null;
  key_screenshot: string;

  /** Whoever had signed in when the client started again for them, until they are back. */
  signedIn?: UserId;
  /** Somebody is signed in, and the main window shows the frame. */
  isEnteredHome?: boolean;
  importantUserIds?: UserId[];
  remoteRoomId?: string | null;
  dataDir?: string;
  /** JSON of `state` and `convCache`: the main window's answer for the next window that opens. */
  CHANNEL_DATA?: string;
  upgradepack_downloading?: boolean;
  currentDownloadTaskId?: string;
}

type Key = keyof SharedData;
type FieldOf<Value> = Value extends unknown[] ? never : Value extends object ? keyof Value & (string | number) : never;

/** The name of a value, or of one field of a record, as in "modalWinInfo.winId". */
export type SharedPath = { [K in Key]-?: K | `${K}.${FieldOf<SharedData[K]>}` }[Key];

export type SharedValue<Path extends string> = Path extends Key
  ? SharedData[Path]
  : Path extends `${infer K extends Key}.${infer Field}`
    ? NonNullable<SharedData[K]>[Field & keyof NonNullable<SharedData[K]>]
    : never;
