import { request } from "../../../bridge/ipcBridge.ts";
import { ipcCloseCurrentWindow, ipcGetGlobalAttr, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { inTime } from "../../../common/inTime.ts";
import { pauseInWriting } from "../../lib/keyboard.ts";

/** The window is closed after this time in any case. Otherwise it would look as if the session continued. */
const LEAVES_WITHIN_MS = 2000;
export const waitBriefly = async (work: void | Promise<unknown>) => inTime(Promise.resolve(work), LEAVES_WITHIN_MS);

/** Leaves the room and closes the window, at once or when the person has had time to read the reason. */
export async function endRemoteSession(roomId: string | undefined, closesAfterMs = 0): Promise<void> {
  ipcSend("showRemoteTip", false);
  request("voip/openAudio", { isEnd: true }); // the engine would wait for a device that is still being opened
  if (roomId) await waitBriefly(leaveRoom(roomId));
  ipcSend("retireWindow");
  if (closesAfterMs) await new Promise((resolve) => setTimeout(resolve, closesAfterMs));
  await pauseInWriting(); // or the next words for the other computer would go to the window behind
  closeForGood();
}

export async function leaveRoom(roomId: string): Promise<void> {
  await request("voip/closeVoipRoom", { roomId, talkSecends: "", reason: 1 });
  // Otherwise the program would leave this room when it ends, although the person may be in another one by then.
  if ((await ipcGetGlobalAttr("remoteRoomId")) === roomId) await ipcSetGlobalAttr("remoteRoomId", null);
}

/** Closes the window without a question. */
export function closeForGood(): void {
  ipcSend("decidesClosing", false);
  ipcCloseCurrentWindow();
}

/** Starts sending the screen, or with `isEnd` stops it. Answers whether it has worked. */
export async function captureScreen(isEnd = false): Promise<boolean> {
  const { code } = await request("voip/captureScreen", { drawMouse: false, end: isEnd });
  return code === 0;
}
