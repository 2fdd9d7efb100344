/*
 * Drives the notice of an incoming meeting, from the first ring until its window closes. Ringing,
 * refusal and the final tone share a single timer, so starting one countdown cancels the one
 * before. The person ends the notice through enter or decline, the engine through pushes, and
 * otherwise the timer does. While isBusy is set, timeouts and answers on other devices are
 * ignored.
 */
import { computed, onScopeDispose, ref, shallowRef } from "vue";
import type { MeetingInvitation } from "../../../bridge/callWindows.ts";
import { ipcCloseCurrentWindow } from "../../../bridge/pageHelpers.ts";
import { MEETING_RINGS_FOR_MS, MeetingStatus } from "../../../common/codes/meeting.ts";
import { playVoipSound, stopVoipSound, VoipSound } from "../../components/call/sounds.ts";
import { stillRings } from "../../components/call/stillRings.ts";
import { usePushes } from "../../lib/listening.ts";
import { error } from "../../lib/log.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { EnterType } from "../../store/meetings/launchRecord.ts";
import {
  enterMeeting,
  getMeetingDetail,
  type MergedMeeting,
  preHandleMembers,
} from "../../store/meetings/meetingUtils.ts";

/** Leaves time for the sound that ends the ringing. */
const CLOSES_AFTER_MS = 800;

/** Rings for a meeting until the person answers, here or on another device, or the creator cancels it. */
export function useMeetingNotice({ roomData }: MeetingInvitation) {
  const { roomId, meeting: given } = roomData;
  const meeting = shallowRef<MergedMeeting>();
  const isBusy = ref(false);
  let waiting: ReturnType<typeof setTimeout> | undefined;

  // Replaces the running countdown, so at most one is pending.
  const after = (ms: number, act: () => void) => {
    clearTimeout(waiting);
    waiting = setTimeout(act, ms);
  };
  function close(): void {
    clearTimeout(waiting);
    ipcCloseCurrentWindow();
  }
  function endSilently(): void {
    stopVoipSound();
    close();
  }

  async function begin(): Promise<void> {
    if (!given) return close();
    after(MEETING_RINGS_FOR_MS, endSilently);
    // The room may have closed before this window was ready, so the sound waits for the answer.
    // The countdown above is already running by then.
    stillRings(roomId).then((rings) => (rings ? playVoipSound(VoipSound.CALL) : endSilently()));
    // Shown at once with an empty member list, which is filled when preHandleMembers is done.
    meeting.value = { ...given, membersWithMv: [] } as MergedMeeting;
    meeting.value = (await preHandleMembers(given)) as MergedMeeting;
  }

  /** After a refusal, which was explained, the notice stays without ringing. */
  async function enter(withVideo: boolean): Promise<void> {
    // Set before the first await, so a second click cannot enter twice. It is reset after a
    // refusal alone; on success the window closes.
    if (isBusy.value || !given) return;
    isBusy.value = true;
    clearTimeout(waiting); // entering may need a permission, which takes time
    stopVoipSound();
    const options = { enter_type: EnterType.enterNew, isOpenVideo: withVideo && given.isVideo };
    const { code } = await enterMeeting(given.meetingId, options);
    if (code === 0) return close();
    isBusy.value = false;
    after(MEETING_RINGS_FOR_MS, endSilently);
  }

  async function decline(): Promise<void> {
    playVoipSound(VoipSound.HANG_UP);
    const { code } = await requestInTime("voip/rejectEnterVoipRoom", { reason: 1, roomId: roomId ?? "" });
    if (code !== 0) error(`[meetingNotice] not declined: ${code}`);
    close();
  }

  // A push without a room id counts as meant for this notice. Ids may be numbers or strings, so 9
  // and "9" have to match.
  const isMeant = (data: { roomId?: string | number }) => !data.roomId || String(data.roomId) === String(roomId);

  usePushes(async ({ eventName, eventData }) => {
    if (eventName === "voip/roomInviteTimeOut" && !isBusy.value && isMeant(eventData)) endSilently();
    // A cleared room ends the notice even during entering, unlike an answer from elsewhere.
    const isOver = eventName === "voip/roomClearWithId" || (eventName === "voip/roomHasHandle" && !isBusy.value);
    if (isOver && isMeant(eventData)) {
      playVoipSound(VoipSound.HANG_UP);
      after(CLOSES_AFTER_MS, close);
    }
    if (eventName !== "meeting/update" || !given || !eventData.meetingIdList.includes(given.meetingId)) return;
    const now = await getMeetingDetail(given.meetingId);
    // Other states, or no detail at all, leave it ringing.
    if (now?.meetingStatus === MeetingStatus.Quit) endSilently();
  });
  onScopeDispose(() => {
    clearTimeout(waiting);
    stopVoipSound();
  });
  begin();

  return { meeting, people: computed(() => meeting.value?.membersWithMv ?? []), isBusy, enter, decline };
}
