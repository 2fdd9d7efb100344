import type { Bounds, Size } from "../../../bridge/geometry.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { ipcCall, ipcGetGlobalAttr, ipcInvoke, ipcInvokeCurrentWindow } from "../../../bridge/pageHelpers.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { inTime } from "../../../common/inTime.ts";
import { createQueue } from "../../../common/queue.ts";
import type { CallMember } from "../../components/call/members.ts";
import { leaveLarge, ownWindow } from "../../components/topBar/ownWindow.ts";
import type { CallState } from "./callState.ts";
import { isSame } from "./members.ts";

/** Leaves room for a panel at the top of the screen. */
const HIGHEST = 34;
const RESIZED_WITHIN_MS = 1000;

/** Changes of the size run one after the other. */
const inTurn = createQueue(1);

/** Resizes the window and moves it to its place above the main one. The person cannot enlarge it. */
export const setWinSize = (size: Size): Promise<void> => inTurn(() => resize(size));

async function resize(size: Size): Promise<void> {
  if (ownWindow.isLarge) await leaveLarge();
  await ipcInvokeCurrentWindow({ setResizable: true });
  await moveTo(await beforeMain(size));
  await ipcInvokeCurrentWindow({ setResizable: false });
}

const moveTo = (bounds: Bounds) => ipcInvoke("invoke_set_bounds_on_mult_displays", bounds, { insideScreen: true });

async function beforeMain(size: Size): Promise<Bounds> {
  const width = Math.min(size.width, screen.availWidth);
  const height = Math.min(size.height, screen.availHeight);
  const home = (await ipcGetGlobalAttr("homeWinBounds")) ?? {
    x: 0,
    y: 0,
    width: screen.availWidth,
    height: screen.availHeight,
  };
  const x = Math.ceil(home.x + (home.width - width) / 2);
  const y = size === PANEL ? await topOf(home) : Math.max(HIGHEST, Math.ceil(home.y + (home.height - height) / 2));
  return { x, y, width, height };
}

/** The highest place on the display of this window. */
async function topOf(window: Bounds): Promise<number> {
  return (await ipcCall("invoke_screen", { getDisplayMatching: [window] })).getDisplayMatching.workArea.y;
}

/**
 * The size of the small panel during one's own presentation. It stays above all windows, so it stands at the top of the
 * display and not in the middle, where it would cover what is presented.
 */
export const PANEL: Size = { width: 174, height: 143 };

const nextSize = () =>
  inTime(new Promise((resolve) => addEventListener("resize", resolve, { once: true })), RESIZED_WITHIN_MS);

/** Resolves when the page is no longer as small as the panel. All other layouts are at least twice as wide. */
export async function hasOutgrownPanel(): Promise<void> {
  if (innerWidth < 2 * PANEL.width) await nextSize();
}

interface OwnPlace {
  bounds: Bounds;
  isMaximized: boolean;
}

/** The bounds of a meeting's window before it became the panel. */
let ownPlace: OwnPlace | undefined;

/** Restores a maximised window, and answers the bounds to return to. */
async function leaveOwnPlace(): Promise<OwnPlace> {
  const isMaximized = (await ipcInvokeCurrentWindow("isMaximized")) === true;
  if (isMaximized) {
    const smaller = nextSize();
    await ipcInvokeCurrentWindow("unmaximize");
    await smaller;
  }
  return { bounds: await ipcInvokeCurrentWindow("getBounds"), isMaximized };
}

/**
 * Adapts the window when a presentation begins, changes or ends. The window of a meeting keeps the size that the person
 * has chosen, except as the panel.
 */
export function fitPresentation({ meeting }: Pick<CallState, "meeting">, size: Size): Promise<void> {
  if (!meeting) return setWinSize(size);
  return inTurn(async () => {
    if (size === PANEL) {
      ownPlace ??= await leaveOwnPlace();
      await ipcInvokeCurrentWindow({ setResizable: false });
      await moveTo(await beforeMain(size));
    } else if (ownPlace) {
      const { bounds, isMaximized } = ownPlace;
      ownPlace = undefined;
      await moveTo(bounds);
      await ipcInvokeCurrentWindow({ setResizable: true });
      if (isMaximized) await ipcInvokeCurrentWindow("maximize");
    }
  });
}

/** The size for this kind of call. A video call of two is sized by its picture. */
function sizeOf({ meetingType, isShareDesktop, documentShowVisible }: CallState): Size | undefined {
  if (isShareDesktop || documentShowVisible) return undefined;
  switch (meetingType) {
    case VoipRoomType.kSingleVoiceType:
      return { width: 360, height: 642 };
    case VoipRoomType.kMultiVideoType:
    case VoipRoomType.kMultiVoiceType:
      return { width: 540, height: 650 };
    default:
      return undefined;
  }
}

/** The first kind of device whose pictures are in portrait format. */
const FIRST_UPRIGHT = 1406;
export const isPictureLying = (member: CallMember | undefined): boolean =>
  Boolean(member?.platform) && member!.platform < FIRST_UPRIGHT;
export const LANDSCAPE: Size = { width: 700, height: 525 };

/** The size after the end of a presentation. */
export function sizeWithoutPresentation(call: CallState, myId: UserId): Size {
  const other = call.plist.find(({ userId }) => !isSame(userId, myId));
  return sizeOf(call) ?? (isPictureLying(other) ? LANDSCAPE : { width: 360, height: 640 });
}

/**
 * Resizes the window if necessary, so that it stays where the person has moved it. The state is read when it is this
 * change's turn, because a presentation may have begun.
 */
const resizeWithMeetingType = (call: CallState): Promise<void> =>
  inTurn(async () => {
    const size = sizeOf(call);
    if (!size) return;
    const [width, height] = await ipcInvokeCurrentWindow("getSize");
    if (width !== size.width || height !== size.height) await resize(size);
  });

/** Gives the window the size for its kind of call. A maximised one gets it when it is restored. */
export async function resizeWinSize(call: CallState): Promise<void> {
  if (call.meeting) return;
  const isNormal = (await ipcInvokeCurrentWindow("isNormal")) || (await ipcInvokeCurrentWindow("isMinimized"));
  const [width] = await ipcInvokeCurrentWindow("getSize");
  if (isNormal && width !== screen.availWidth) return resizeWithMeetingType(call);
  addEventListener("resize", () => resizeWithMeetingType(call), { once: true });
}
