import { request } from "../../../bridge/ipcBridge.ts";
import { ipcCloseCurrentWindow, ipcGetGlobalAttr, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { inTime } from "../../../common/inTime.ts";

/** A window that does not go would look as if the other side could still see or press something. */
const LEAVES_WITHIN_MS = 2000;
export const soon = async (work: void | Promise<unknown>) => inTime(Promise.resolve(work), LEAVES_WITHIN_MS);

/** Leaves the room and closes this window, at once or when its person has read why. */
export async function endRemoteSession(roomId: string | undefined, closesAfterMs = 0): Promise<void> {
  ipcSend("showRemoteTip", false);
  request("voip/openAudio", { isEnd: true }); // waits for a device that is just being opened: no session does
  if (roomId) await soon(leaveRoom(roomId));
  ipcSend("retireWindow");
  if (closesAfterMs) await new Promise((resolve) => setTimeout(resolve, closesAfterMs));
  closeForGood();
}

export async function leaveRoom(roomId: string): Promise<void> {
  await request("voip/closeVoipRoom", { roomId, talkSecends: "", reason: 1 });
  await forgetRoom(roomId);
}

/** The program would leave it when it ends. By then it may be in another one. */
export async function forgetRoom(roomId: string): Promise<void> {
  if ((await ipcGetGlobalAttr("remoteRoomId")) === roomId) await ipcSetGlobalAttr("remoteRoomId", null);
}

/** Without a question: windows of a session end it before they close. */
export function closeForGood(): void {
  ipcSend("decidesClosing", false);
  ipcCloseCurrentWindow();
}

/** Whether the screen can be shown. Whoever holds the session sends it. */
export async function captureScreen(isEnd = false): Promise<boolean> {
  const { code } = await request("voip/captureScreen", { drawMouse: false, end: isEnd });
  return code === 0;
}
