import { request } from "../../../bridge/ipcBridge.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { toast } from "../../lib/appHelper.ts";
import { error } from "../../lib/log.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { windowManager } from "../../lib/windowManager.ts";

export interface RunningCall {
  roomId: string;
  isVideo: boolean;
}

/** For whoever is not rung: of the group that talks, or back after a break. Answers whether they are in. */
export async function joinCall({ roomId, isVideo }: RunningCall, beside: object = {}): Promise<boolean> {
  const entering = { ...beside, roomId, isOpenVideo: isVideo, reenter: true, deviceType: 64 } as const;
  const { code } = await requestInTime("voip/enterVoipRoom", entering);
  const roomType = isVideo ? VoipRoomType.kMultiVideoType : VoipRoomType.kMultiVoiceType;
  const isIn =
    code === 0 && (await showRoom(roomId, () => windowManager.showVoipWin({ roomId, roomType, isMulti: true })));
  if (!isIn) toast(t("加入失败, 请重试"));
  return isIn;
}

/** Whether a room that was entered has got its window. Otherwise it is left: by nothing else could the person leave it. */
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
