import { request } from "../../../bridge/ipcBridge.ts";
import { ipcCloseCurrentWindow, ipcGetGlobalAttr, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { inTime } from "../../../common/inTime.ts";

/** A window that does not go would look as if the other side could still see or press something. */
const ENDS_WITHIN_MS = 3000;

/** Leaves the room and closes this window. */
export async function endRemoteSession(roomId: string | undefined): Promise<void> {
  ipcSend("showRemoteTip", false);
  await inTime(closeRoom(roomId), ENDS_WITHIN_MS);
  ipcCloseCurrentWindow();
}

async function closeRoom(roomId: string | undefined): Promise<void> {
  await request("voip/openAudio", { isEnd: true });
  if (roomId) await leaveRoom(roomId);
}

export async function leaveRoom(roomId: string): Promise<void> {
  await request("voip/closeVoipRoom", { roomId, talkSecends: "", reason: 1 });
  await forgetRoom(roomId);
}

/** What the program leaves when it ends. Another session may have taken its place. */
export async function forgetRoom(roomId: string): Promise<void> {
  if ((await ipcGetGlobalAttr("remoteRoomId")) === roomId) await ipcSetGlobalAttr("remoteRoomId", null);
}

/** Whether the screen can be shown. Whoever holds the session sends it. */
export async function requestScreenCapture(end = false): Promise<boolean> {
  const { code } = await request("voip/captureScreen", { drawMouse: false, end });
  return code === 0;
}
