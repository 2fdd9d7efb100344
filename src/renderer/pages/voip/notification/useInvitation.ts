import { computed, onScopeDispose, ref, shallowRef } from "vue";
import type { CallInvitation } from "../../../../bridge/callWindows.ts";
import type { AnyPush } from "../../../../bridge/native.ts";
import { ipcGetMainWinId, ipcInvokeCurrentWindow, ipcSend, ipcSendMsgByWinId } from "../../../../bridge/pageHelpers.ts";
import { closeRinging } from "../../../components/call/closeRinging.ts";
import { showRoom } from "../../../components/call/enteredRoom.ts";
import { hasEntered, memberChangeIn } from "../../../components/call/members.ts";
import { playVoipSound, stopVoipSound, VoipSound } from "../../../components/call/sounds.ts";
import { stillRings } from "../../../components/call/stillRings.ts";
import { usePushes, useWindowNews } from "../../../lib/listening.ts";
import { error } from "../../../lib/log.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { windowManager } from "../../../lib/windowManager.ts";
import { useUser } from "../../../store/modules/User.ts";
import { callKind, isKindForTwo, isVideoKind } from "../callState.ts";

const RINGS_FOR_MS = 65_000;
/** Leaves time for the sound that ends the call. */
const CLOSES_AFTER_MS = 800;

export type Answer = "accept" | "voice" | "decline";

/** Rings for an incoming call until the person answers, here or on another device, or the caller hangs up. */
export function useInvitation(given: CallInvitation) {
  const user = useUser();
  const invitation = shallowRef(given);
  const room = computed(() => invitation.value.currentRoomInfo);
  const isGroup = computed(() => !isKindForTwo(room.value.roomType));
  const isVideo = ref(false);
  /** The call has been answered or has ended. */
  const isOver = ref(false);
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function ring(next: CallInvitation): void {
    invitation.value = next;
    isVideo.value = isVideoKind(room.value.roomType);
    isOver.value = false;
    after(RINGS_FOR_MS, endSilently);
    stillRings(room.value.roomId).then((rings) => {
      if (invitation.value !== next || isOver.value) return;
      if (rings) playVoipSound(VoipSound.CALL);
      else endSilently();
    });
  }

  function after(ms: number, act: () => void): void {
    clearTimeout(waiting);
    waiting = setTimeout(act, ms);
  }

  function endSilently(): void {
    isOver.value = true;
    stopVoipSound();
    close();
  }

  async function close(): Promise<void> {
    clearTimeout(waiting);
    const ended = invitation.value;
    const main = await ipcGetMainWinId();
    if (main) ipcSendMsgByWinId(main, "voipWindowClosed");
    await closeRinging(() => invitation.value === ended);
  }

  /** Runs the answer, and closes the window in any case, unless the next call rings in it by then. */
  async function answer(how: Answer): Promise<void> {
    if (isOver.value) return;
    const answered = invitation.value;
    isOver.value = true;
    clearTimeout(waiting);
    if (how === "decline") playVoipSound(VoipSound.HANG_UP);
    else stopVoipSound();
    try {
      if (user.isNetWorkUnavailable) ipcSend("showNoNetworkTips");
      else if (how === "decline") await decline();
      else await enter(how === "accept" && isVideo.value, how === "voice");
    } catch (cause) {
      error(`[incomingCall] ${cause}`);
    }
    if (invitation.value !== answered) return;
    if (how === "decline") closeAfterTone();
    else close();
  }

  /** The window is hidden at once, so that it can show another call, and closed when the sound has ended. */
  function closeAfterTone(): void {
    ipcInvokeCurrentWindow("hide");
    after(CLOSES_AFTER_MS, close);
  }

  async function decline(): Promise<void> {
    const { code } = await requestInTime("voip/rejectEnterVoipRoom", { reason: 1, roomId: room.value.roomId });
    if (code !== 0) error(`[incomingCall] not declined: ${code}`);
  }

  async function enter(isOpenVideo: boolean, isChangeToVoice: boolean): Promise<void> {
    const { roomId } = room.value;
    const { code } = await requestInTime("voip/enterVoipRoom", { reenter: false, roomId, deviceType: 64, isOpenVideo });
    if (code !== 0) return error(`[incomingCall] not entered: ${code}`);
    const isMulti = isGroup.value;
    const call = { roomId, roomType: callKind(!isMulti, isOpenVideo), isMulti, isChangeToVoice };
    await showRoom(roomId, () => windowManager.showVoipWin(call));
  }

  function hear({ eventName, eventData }: AnyPush): void {
    switch (eventName) {
      case "voip/roomClearWithId":
      case "voip/roomHasHandle":
        if (isOver.value || !isMeant(eventData)) return;
        isOver.value = true;
        playVoipSound(VoipSound.HANG_UP);
        after(CLOSES_AFTER_MS, close);
        return;
      case "voip/roomInviteTimeOut":
        if (!isOver.value && isMeant(eventData)) endSilently();
        return;
      case "voip/memberChange": {
        const members = memberChangeIn(eventData.data, room.value.roomId)?.memberList ?? [];
        // A group's call can also be joined from its chat while it rings here.
        if (!isOver.value && hasEntered(members, user.currUserInfo.userId)) endSilently();
        const other = members.find(({ userId }) => userId !== user.currUserInfo.userId);
        if (members.length === 2 && other) isVideo.value = other.video;
      }
    }
  }

  const isMeant = ({ roomId }: { roomId?: string | number }) => !roomId || String(roomId) === String(room.value.roomId);

  usePushes(hear);
  // Nobody is rung by two calls at once: the former one is over, even if this window has not heard of that yet.
  useWindowNews("voipNotification", (next) => {
    ring(next);
    ipcInvokeCurrentWindow("showInactive");
  });
  onScopeDispose(() => {
    clearTimeout(waiting);
    stopVoipSound();
  });
  ring(given);

  return { invitation, room, isGroup, isVideo, isOver, answer };
}
