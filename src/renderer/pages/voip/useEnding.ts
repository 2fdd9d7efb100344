import { request } from "../../../bridge/ipcBridge.ts";
import { ipcInvokeCurrentWindow, ipcSend, ipcSetGlobalAttr } from "../../../bridge/pageHelpers.ts";
import { playVoipSound, stopVoipSound, VoipSound } from "../../components/call/sounds.ts";
import { readingTimeOf } from "../../components/toast/toast.ts";
import { toast } from "../../lib/appHelper.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { getMsDiffTime } from "../../lib/times.ts";
import type { CallState } from "./callState.ts";

const TEXT_SHOWS_MS = 1500;
const REFUSAL_SHOWS_MS = 2000;
const TONE_SOUNDS_MS = 800;
/** The second click of a double one still meets this window, and the next letters go to the one behind it. */
const HIDES_AFTER_MS = 250;

/**
 * Ends a call: leaves its room once, and closes the window after the sound. A room can only be left when the engine has
 * answered to `creation`.
 */
export function useEnding(
  call: CallState,
  close: (call: CallState) => void,
  creation: () => Promise<unknown> | undefined,
) {
  let leaving: Promise<void> | undefined;
  const leave = (): Promise<void> => (leaving ??= leaveRoom());

  async function leaveRoom(): Promise<void> {
    call.isLeft = true;
    const talkSecends = call.beginTime ? getMsDiffTime(call.beginTime) : 0;
    await creation();
    request("voip/openAudio", { isEnd: true }); // the engine would wait for a device that is still being opened
    if (call.roomId) await requestInTime("voip/closeVoipRoom", { roomId: call.roomId, talkSecends, reason: 1 });
    await ipcSetGlobalAttr("voipRoomId", null);
    ipcSend("retireWindow");
  }

  async function onEndVoip(): Promise<void> {
    if (call.endFlag) return;
    call.endFlag = true;
    playVoipSound(VoipSound.HANG_UP);
    setTimeout(ipcInvokeCurrentWindow, HIDES_AFTER_MS, "hide");
    await Promise.all([leave(), new Promise((resolve) => setTimeout(resolve, TONE_SOUNDS_MS))]);
    close(call);
  }

  /**
   * Shows the reason before the window closes. The room is left at once, so that the person is not busy for the next
   * call.
   */
  function endBecause(why: string): void {
    toast(why);
    if (call.roomStatus) leave();
    setTimeout(onEndVoip, TEXT_SHOWS_MS);
  }

  /** Closes the window when no room was created. */
  function giveUp(why: string): void {
    stopVoipSound();
    toast(why);
    ipcSend("retireWindow");
    setTimeout(close, Math.max(REFUSAL_SHOWS_MS, readingTimeOf(why)), call);
  }

  return { onEndVoip, endBecause, giveUp };
}
