import { request } from "../../../bridge/ipcBridge.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { toast } from "../../lib/appHelper.ts";
import { error } from "../../lib/log.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { windowManager } from "../../lib/windowManager.ts";

export interface RunningCall {
  roomId: string;
  isVideo: boolean;
}

/** Joins a running group call, or comes back to a call after a break. Answers whether the person is in the room. */
export async function joinCall({ roomId, isVideo }: RunningCall, beside: object = {}): Promise<boolean> {
  const entering = { ...beside, roomId, isOpenVideo: isVideo, reenter: true, deviceType: 64 } as const;
  const answer = await requestInTime("voip/enterVoipRoom", entering);
  const roomType = isVideo ? VoipRoomType.kMultiVideoType : VoipRoomType.kMultiVoiceType;
  const isIn =
    answer.code === 0 && (await showRoom(roomId, () => windowManager.showVoipWin({ roomId, roomType, isMulti: true })));
  if (!isIn) toast(reasonOf(answer, t("加入失败，请重试")));
  return isIn;
}

/**
 * Opens the window of a room that was entered. If that fails, the room is left, because without a window the person
 * could not leave it.
 */
export async function showRoom(roomId: string, open: () => Promise<unknown>): Promise<boolean> {
  try {
    await open();
    return true;
  } catch (cause) {
    error(`[call] no window for room ${roomId}: ${cause}`);
    await request("voip/closeVoipRoom", { roomId, reason: 1 });
    return false;
  }
}
