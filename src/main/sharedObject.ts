/*
 * Keeps the state that host and pages share in one mutable object, with the host's own windows and
 * timer beside it. `sharedKeys` turns a dotted path into keys, and `readShared` and `writeShared`
 * walk these from the top of the object. Both check the keys before they touch anything, so a
 * refused write changes nothing.
 */
import type { SharedData } from "../bridge/sharedData.ts";
import { isWayland } from "../shell/desktopScreen.ts";
import type { ShellWindow } from "../shell/types.ts";

/** Objects of the host that pages can neither read nor replace. */
interface HostState {
  mainWindow: ShellWindow | undefined;
  trayMessageWin: ShellWindow | undefined;
  leaveTrayTimeout: NodeJS.Timeout | undefined;
}

/**
 * Its keys also serve `refuseUnsafe` as the list of refused names. Its values are only copied at
 * the start; the current ones are in `sharedObject`.
 */
const hostState: HostState = { mainWindow: undefined, trayMessageWin: undefined, leaveTrayTimeout: undefined };

export const sharedObject: SharedData & HostState = {
  winURL: "/index.html",
  ...hostState,
  trayBounds: null,
  trayWinPos: null,
  isOpenTrayWin: false,
  userSetting: null,
  homeWinBounds: null,
  modalWinInfo: { winId: null },
  captureFromWinId: "",
  captureWinIds: [],
  meetingWebContentId: null,
  voipRoomId: 0,
  permission: { authing: 0 },
  homeDir: "",
  logDir: "",
  profileUserId: "",
  clearSession: false,
  systemLocale: "zh_CN",
  isWayland: isWayland(),
  isShowUnRead: true,
  isResting: false,
  isMainFocused: null,
  browserManagerData: noBrowserWindows(),
  dragdrop: {
    isDragDropInApp: false,
    isFromEditor: false,
    dragPayload: null,
    draggingId: null,
    fromConvId: null,
    isFileExpired: false,
  },
  copied: null,
  key_screenshot: "",
};

/**
 * Gives new maps at each call, so that a reset never shares them with earlier data.
 */
export function noBrowserWindows(): SharedData["browserManagerData"] {
  return { winIdsMap: {}, workbenchWinIdMap: {}, waitOpenCount: 0 };
}

/** The keys of a path. "sharedObject.permission.authing" and "permission.authing" mean the same. */
export function sharedKeys(path: string): string[] {
  return path.replace(/^sharedObject\./, "").split(".");
}

/** The value at these keys, or `undefined` when one of them is missing. */
export function readShared(keys: string[]): unknown {
  refuseUnsafe(keys);
  return keys.reduce(memberOf, sharedObject);
}

/** Sets the value at these keys and creates missing objects on the way. */
export function writeShared(keys: string[], value: unknown): void {
  refuseUnsafe(keys);
  let record: object = sharedObject;
  for (const key of keys.slice(0, -1)) {
    // `null` counts as missing: writing `trayBounds.x` while `trayBounds` is `null` creates `{ x:
    // value }`. A number such as `voipRoomId` cannot hold members and is refused.
    const next = memberOf(record, key) ?? {};
    if (typeof next !== "object") throw new Error(`"${key}" of "${keys.join(".")}" holds no record`);
    Reflect.set(record, key, next);
    record = next;
  }
  Reflect.set(record, keys.at(-1)!, value);
}

/**
 * Only own members count, so an inherited name such as `toString` gives `undefined`.
 */
function memberOf(value: unknown, key: string): unknown {
  return typeof value === "object" && value !== null && Object.hasOwn(value, key) ? Reflect.get(value, key) : undefined;
}

function refuseUnsafe(keys: string[]): void {
  // Host entries lie at the top, so only the first key is compared with them. The prototype names
  // are refused at any depth, as in `permission.__proto__`.
  const refused =
    keys[0]! in hostState ? keys[0] : keys.find((key) => ["__proto__", "prototype", "constructor"].includes(key));
  if (refused !== undefined) throw new Error(`"${refused}" is not shared`);
}
