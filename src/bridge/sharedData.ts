import type { Locale } from "../common/texts.ts";
import type { WorkbenchType } from "../common/workbench.ts";
import type { Bounds } from "./geometry.ts";
import type { ConversationId, UserId, WindowId } from "./ids.ts";
import type { PageMessage } from "./pageMessage.ts";
import type { SettingsDocument } from "./settings.ts";

/** Of the main window while somebody is signed in. */
export interface HomeBounds extends Bounds {
  /** Where it was before it filled the screen, as it does now. */
  unmaximized?: Bounds;
}

/** What all windows share. The host holds it; pages get copies. `null` is "nothing yet". */
export interface SharedData {
  /** Address of the client's start page, with language and system locale. */
  winURL: string;
  trayBounds: Bounds | null;
  trayWinPos: Bounds | null;
  isOpenTrayWin: boolean;
  userSetting: SettingsDocument | null;
  homeWinBounds: HomeBounds | null;
  /** The window that shows dialogs for windows too small for them. */
  modalWinInfo: { winId: WindowId | null };
  /** The window that gets the next screenshot; the empty text means all. */
  captureFromWinId: WindowId | "";
  captureWinIds: WindowId[];
  meetingWebContentId: WindowId | null;
  voipRoomId: string | 0 | null;
  /** Only one authorisation runs in the whole client: 1 is the dialog, 2 the invitation window. */
  permission: { authing: 0 | 1 | 2 };
  homeDir: string;
  logDir: string;
  profileUserId: UserId | "";
  clearSession: boolean;
  systemLocale: Locale;
  isShowUnRead: boolean;
  isResting: boolean;
  isMainFocused: boolean;
  /** Changed by the host alone. */
  browserManagerData: {
    /** When each was used last. */
    winIdsMap: Record<WindowId, number>;
    /** The next web page shows there. */
    latestWinId?: WindowId;
    /** Workbenches that have left the main window. */
    workbenchWinIdMap: Partial<Record<WorkbenchType, WindowId>>;
    /** With those that are still opening. */
    waitOpenCount: number;
  };
  dragdrop: {
    isDragDropInApp: boolean;
    isFromEditor: boolean;
    /** The message that is dragged. */
    dragPayload: PageMessage | null;
    draggingId: number | null;
    fromConvId: ConversationId | null;
    isFileExpired: boolean;
  };
  /** The whole message that was copied last. The clipboard holds the key to it. */
  copied: { key: string; message: PageMessage } | null;
  key_screenshot: string;

  /** Somebody is signed in and the main window shows more than the way in. */
  isEnteredHome?: boolean;
  importantUserIds?: UserId[];
  remoteRoomId?: string | null;
  dataDir?: string;
  /** JSON of `state` and `convCache`, what the main window has answered for the next window that opens. */
  CHANNEL_DATA?: string;
  upgradepack_downloading?: boolean;
  currentDownloadTaskId?: string;
}

type Key = keyof SharedData;
type FieldOf<Value> = Value extends unknown[] ? never : Value extends object ? keyof Value & (string | number) : never;

/** "homeDir", or one field of a record: "modalWinInfo.winId". */
export type SharedPath = { [K in Key]-?: K | `${K}.${FieldOf<SharedData[K]>}` }[Key];

export type SharedValue<Path extends string> = Path extends Key
  ? SharedData[Path]
  : Path extends `${infer K extends Key}.${infer Field}`
    ? NonNullable<SharedData[K]>[Field & keyof NonNullable<SharedData[K]>]
    : never;
