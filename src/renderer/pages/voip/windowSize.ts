import type { Bounds, Size } from "../../../bridge/geometry.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { ipcGetGlobalAttr, ipcInvoke, ipcInvokeCurrentWindow } from "../../../bridge/pageHelpers.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { inTime } from "../../../common/inTime.ts";
import { createQueue } from "../../../common/queue.ts";
import type { CallMember } from "../../components/call/members.ts";
import type { CallState } from "./callState.ts";
import { isSame } from "./members.ts";

/** Below the panel that desktops have at the top. */
const HIGHEST = 34;
const SMALLER_WITHIN_MS = 1000;

/** Two sizes that are wanted at once come one after the other. */
const inTurn = createQueue(1);

/** Puts the window before the main one. Nobody can pull it larger. */
export const setWinSize = (size: Size): Promise<void> => inTurn(() => resize(size));

async function resize(size: Size): Promise<void> {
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
  const y = Math.max(HIGHEST, Math.ceil(home.y + (home.height - height) / 2));
  return { x, y, width, height };
}

/** All that somebody sees of the call while they present their screen. */
export const PANEL: Size = { width: 174, height: 143 };

interface OwnPlace {
  bounds: Bounds;
  isMaximized: boolean;
}

/** Where the window of a meeting was before it became the panel. */
let ownPlace: OwnPlace | undefined;

/** Of a maximised window, what it returns to when it no longer is. */
async function leaveOwnPlace(): Promise<OwnPlace> {
  const isMaximized = (await ipcInvokeCurrentWindow("isMaximized")) === true;
  if (isMaximized) {
    const smaller = new Promise((resolve) => addEventListener("resize", resolve, { once: true }));
    await ipcInvokeCurrentWindow("unmaximize");
    await inTime(smaller, SMALLER_WITHIN_MS);
  }
  return { bounds: await ipcInvokeCurrentWindow("getBounds"), isMaximized };
}

/** A presentation begins, changes or ends. People make the window of a meeting as large as they like: only the panel has its size. */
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

/** A video call between two keeps the size that its picture has chosen. */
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

/** Pictures of older clients and of computers lie. */
const FIRST_UPRIGHT = 1406;
export const isPictureLying = (member: CallMember | undefined): boolean =>
  Boolean(member?.platform) && member!.platform < FIRST_UPRIGHT;
export const LANDSCAPE: Size = { width: 700, height: 525 };

/** What the window returns to when a presentation ends. */
export function sizeWithoutPresentation(call: CallState, myId: UserId): Size {
  const other = call.plist.find(({ userId }) => !isSame(userId, myId));
  return sizeOf(call) ?? (isPictureLying(other) ? LANDSCAPE : { width: 360, height: 640 });
}

/**
 * A window that has its size already stays where somebody has put it. What the size depends on is asked when its turn
 * has come: a presentation may have begun since.
 */
const resizeWithMeetingType = (call: CallState): Promise<void> =>
  inTurn(async () => {
    const size = sizeOf(call);
    if (!size) return;
    const [width, height] = await ipcInvokeCurrentWindow("getSize");
    if (width !== size.width || height !== size.height) await resize(size);
  });

/** Gives the window the size of its kind of call; one that fills the screen gets it when it no longer does. */
export async function resizeWinSize(call: CallState): Promise<void> {
  if (call.meeting) return;
  const isNormal = await ipcInvokeCurrentWindow("isNormal");
  const [width] = await ipcInvokeCurrentWindow("getSize");
  if (isNormal && width !== screen.availWidth) return resizeWithMeetingType(call);
  addEventListener("resize", () => resizeWithMeetingType(call), { once: true });
}
