import { request } from "../../../bridge/ipcBridge.ts";
import { error } from "../../lib/log.ts";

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
