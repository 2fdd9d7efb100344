import { request } from "../../../bridge/ipcBridge.ts";
import { ipcInvokeCurrentWindow, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { playVoipSound, stopVoipSound, VoipSound } from "../../components/call/sounds.ts";
import { toast } from "../../lib/appHelper.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { getMsDiffTime } from "../../lib/times.ts";
import type { CallState } from "./callState.ts";

const TEXT_SHOWS_MS = 1500;
const REFUSAL_SHOWS_MS = 2000;
const TONE_SOUNDS_MS = 800;

/**
 * However a call ends, its room is left once, and its window goes after the tone. Until the engine has answered to
 * `creation`, nobody can leave the room that it is making.
 */
export function useEnding(
  call: CallState,
  close: (call: CallState) => void,
  creation: () => Promise<unknown> | undefined,
) {
  let leaving: Promise<void> | undefined;
  const leave = (): Promise<void> => (leaving ??= leaveRoom());

  async function leaveRoom(): Promise<void> {
    const talkSecends = call.beginTime ? getMsDiffTime(call.beginTime) : 0;
    await creation();
    request("voip/openAudio", { isEnd: true }); // waits for a device that is just being opened: nobody's call does
    if (call.roomId) await requestInTime("voip/closeVoipRoom", { roomId: call.roomId, talkSecends, reason: 1 });
    await ipcSetGlobalAttr("voipRoomId", null);
    ipcSend("retireWindow");
  }

  async function onEndVoip(): Promise<void> {
    if (call.endFlag) return;
    call.endFlag = true;
    playVoipSound(VoipSound.HANG_UP);
    const isLeft = leave();
    await new Promise((resolve) => setTimeout(resolve, TONE_SOUNDS_MS));
    ipcInvokeCurrentWindow("hide"); // however long the engine takes
    await isLeft;
    close(call);
  }

  /** The person reads why first. Whoever calls again at once must not find them busy with a call that is over. */
  function endBecause(why: string): void {
    toast(why);
    if (call.roomStatus) leave();
    setTimeout(onEndVoip, TEXT_SHOWS_MS);
  }

  /** There is no room: nobody has to leave it. */
  function giveUp(why: string): void {
    stopVoipSound();
    toast(why);
    ipcSend("retireWindow");
    setTimeout(close, REFUSAL_SHOWS_MS, call);
  }

  return { onEndVoip, endBecause, giveUp };
}
