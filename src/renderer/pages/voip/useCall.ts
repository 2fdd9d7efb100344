/*
 * Runs a call in its window: creates a room or joins an existing one, fills the shared call state
 * and keeps it in step with the engine's pushes. Both ways in store call.roomId, by which hear
 * tells this call's pushes from those of others, and check call.endFlag between their steps,
 * because the call may end while a request is pending. In a created call, the clock and the
 * streams start when the first other person enters. Ending, the kind of call and the devices are
 * left to useEnding, useKind and useDevices, which work on the same state.
 */
import { onScopeDispose } from "vue";
import type { CallParams } from "../../../bridge/callWindows.ts";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { AnyPush } from "../../../bridge/native.ts";
import {
  ipcGetMainWinId,
  ipcInvokeCurrentWindow,
  ipcSendMsgByWinId,
  ipcSetGlobalAttr,
} from "../../../bridge/pageHelpers.ts";
import type { MemberChange } from "../../../bridge/pushes.ts";
import { PVMergeSingleRecordType } from "../../../common/codes/call.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { exitText, memberChangeIn, voipDisplayName } from "../../components/call/members.ts";
import { whyNotRung } from "../../components/call/refusals.ts";
import { playVoipSound, stopVoipSound, VoipSound } from "../../components/call/sounds.ts";
import { toast } from "../../lib/appHelper.ts";
import { getGroupMember } from "../../lib/conversation/requests.ts";
import { usePushes } from "../../lib/listening.ts";
import { error } from "../../lib/log.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { diffTime } from "../../lib/times.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";
import { ringPeople } from "./addingPeople.ts";
import { type CallState, callKind, createCallState, isKindForTwo, isVideoKind } from "./callState.ts";
import {
  inOrder,
  invited,
  isSame,
  loadPeople,
  memberOf,
  noteOutsiders,
  othersGone,
  showCloseReason,
  takeMembers,
  takeVoices,
} from "./members.ts";
import { useDevices } from "./useDevices.ts";
import { useEnding } from "./useEnding.ts";
import { useKind } from "./useKind.ts";

const DEVICES_REST_MS = 100;
const ROOM_CLOSED = 2;

/**
 * Follows the return value of useCall, so removing a name there breaks the type check of users
 * such as useScreenShow.
 */
export type CallCore = ReturnType<typeof useCall>;

/** A call from its beginning to its end. `close` closes the window. */
export function useCall(params: CallParams, close: (call: CallState) => void) {
  const call = createCallState();
  const user = useUser();
  const myId = user.currUserInfo.userId!;
  let talkTimer: ReturnType<typeof setInterval> | undefined;
  // The request that creates the room, once sent. Member pushes wait for it, and useEnding gets it
  // through a function because it is still undefined at that point.
  let creation: Promise<unknown> | undefined;
  const { onEndVoip, endBecause, giveUp } = useEnding(call, close, () => creation);

  const kind = useKind(call, myId);
  const { changeKind, handleWithMeetingType } = kind;
  const { onControlPV, onDeviceLost, controlMedia } = useDevices(call, kind);

  // Beginning

  async function initVoipRoom(): Promise<void> {
    if ("roomId" in params) await initRoomByData(params);
    else await initRoomByCreate(params);
  }

  async function initRoomByCreate({ convId, meetingType, userIds }: Extract<CallParams, { convId: unknown }>) {
    // Messages are later matched against this id to find the record of this call.
    call.convId = convId;
    // Without a list of people, all members returned for the conversation are called.
    const ids = userIds ?? (await getGroupMember(convId)).users.map(({ userId }) => userId);
    const people = await user.getUsers({ userIds: ids, needRefreshSelf: false, arraytype: true, needAvatar: true });
    if (call.endFlag) return; // the call has ended
    call.plist = inOrder(
      people.map((person) => invited(person, myId)),
      myId,
    );
    handleWithMeetingType(meetingType);
    noteOutsiders(call);
    playVoipSound(VoipSound.CALL);
    const saasIds = people.map(({ saasUserId }) => saasUserId as UserId);
    await request("profile/getUserList", { userIds: saasIds, isSaasUsers: true });
    await user.getExternalUser(people.filter(({ saasUserId }) => saasUserId === "0").map(({ userId }) => userId));
    if (call.endFlag) return;

    const voipType = isVideoKind(meetingType) ? 1 : 0;
    const asked = requestInTime("voip/createVoipRoom", { conversationId: convId, userIds: ids, voipType, roomId: 0 });
    // Set before the await, so that a push arriving while the engine still works on the room finds
    // something to wait for.
    creation = asked;
    const created = await asked;
    const { code, roomId = "" } = created;
    // Stored even if the call has ended meanwhile. A failure leaves it empty, and success without
    // an id is treated as a failure below.
    call.roomId = code === 0 ? roomId : "";
    if (call.endFlag) return;
    if (!call.roomId) return giveUp(whyNotRung(created));
    call.isVoipInitiate = true;
    ipcSetGlobalAttr("voipRoomId", roomId);
    // Set before controlMedia, so that pullStream does not schedule the devices a second time when
    // somebody enters.
    call.captureFlag = true;
    await controlMedia(false);
  }

  async function initRoomByData(given: Extract<CallParams, { roomId: unknown }>): Promise<void> {
    const { roomId, roomType } = given;
    ipcSetGlobalAttr("voipRoomId", roomId);
    // A joined room counts as already talking: handleMemberChange will not start the clock again,
    // and handleAlone will not offer to ring everybody again.
    call.roomStatus = true;
    call.isMemberStatusChange = true;
    call.roomId = roomId;
    if ("meeting" in given) {
      call.meeting = { ...given.meeting, host: "" };
      call.audio = !given.meeting.isMuted;
    }
    const { code, memberList = [], pvConference, meeting } = await request("voip/getCurrentRoom", { roomId });
    if (call.endFlag) return;
    if (code !== 0) return endBecause(call.meeting ? t("会议已结束") : t("通话已结束"));
    if (call.meeting) call.meeting.host = pvConference?.presenterId ?? "";
    call.plist = inOrder(memberList, myId);
    handleWithMeetingType(roomType);
    loadPeople(
      call,
      memberList.map(({ userId }) => userId),
    );
    // The others may have hung up before this window was ready. Nothing more is heard of them then.
    const { isAlone, exitReason } = othersGone(memberList, myId);
    // Only a call for two names the reason for the exit; a group, or a reason without text, gets
    // the general message. Meetings are exempt, since one may wait there alone.
    if (isAlone && !call.meeting)
      return endBecause((isKindForTwo(roomType) && exitText(exitReason)) || t("通话已结束"));
    initRoomTimeCount(meeting?.realBeginTime);
    await pullStream();
  }

  // While they talk

  async function pullStream(): Promise<void> {
    const userIds = call.plist.map(({ userId }) => userId);
    await request("voip/pullVoipStream", { userIds, needVideo: isVideoKind(call.meetingType) });
    // Leaving is checked when the timer fires, not when it is set, because the person may go
    // within these 100 ms.
    if (!call.captureFlag) setTimeout(() => call.isLeft || controlMedia(false), DEVICES_REST_MS);
  }

  /** Starts the clock. In a meeting it counts from its beginning, in seconds. */
  function initRoomTimeCount(begun = 0): void {
    // Keeps a single clock running if this is called again.
    clearInterval(talkTimer);
    // A start of 1,700,000,000 seconds becomes 1,700,000,000,000 ms. A start later than this
    // computer's time is cut to now, so the duration cannot begin below zero; 0 or a missing start
    // also means now.
    call.beginTime = begun > 0 ? Math.min(begun * 1000, Date.now()) : Date.now();
    talkTimer = setInterval(() => {
      if (!call.endFlag) call.timeStr = diffTime(call.beginTime);
    }, 1000);
  }

  function handleMemberChange({ memberList, eventType }: MemberChange): void {
    const news = takeMembers(call, memberList, myId);
    if (news.newcomers.length > 0) loadPeople(call, news.newcomers);
    if (news.hasOtherEntered) call.showReinviteAll = false;
    // Only the first other person to enter starts the talk. roomStatus is set at once, so later
    // arrivals neither restart the clock nor pull the streams here.
    if (news.hasOtherEntered && !call.roomStatus) {
      call.roomStatus = true;
      call.isMemberStatusChange = true;
      stopVoipSound();
      initRoomTimeCount();
      pullStream();
    }
    // In a call for two the reason is passed to handleAlone instead.
    if (!isKindForTwo(call.meetingType)) for (const userId of news.left) showCloseReason(call, userId);
    if (call.meeting) {
      // This event alone does not end the meeting; endWithMeeting asks the engine first.
      if (eventType === ROOM_CLOSED) endWithMeeting();
      return; // in a meeting, people may wait there for others
    }
    if (news.isAlone) handleAlone(isKindForTwo(call.meetingType) ? exitText(news.exitReason) : "");
    else if (memberList.length === 2) kind.followPictures(memberList.every(({ video }) => video));
    else call.changeVoice = false;
    // A third member turns a call for two into a group call, and it stays a video or voice call as
    // before.
    if (memberList.length > 2 && isKindForTwo(call.meetingType))
      changeKind(callKind(false, isVideoKind(call.meetingType)));
  }

  // Being alone need not end the call. If this person started it, more than two are listed and
  // nobody else has entered yet, the window stays and offers to ring them again. Otherwise the
  // call ends, with a message if there is a reason.
  function handleAlone(why: string): void {
    if (!call.isMemberStatusChange && call.plist.length > 2 && call.isVoipInitiate) {
      call.showReinviteAll = true;
      stopVoipSound();
    } else if (why) {
      endBecause(why);
    } else {
      onEndVoip();
    }
  }

  async function reinviteAll(): Promise<void> {
    call.showReinviteAll = false;
    playVoipSound(VoipSound.CALL);
    const userIds = call.plist.map(({ userId }) => userId).filter((userId) => !isSame(userId, myId));
    // On success the ringing goes on until somebody enters. On failure the sound stops and the
    // offer returns, unless the call has ended by then.
    if ((await ringPeople(userIds, call.roomId)) || call.endFlag) return;
    stopVoipSound();
    call.showReinviteAll = true;
  }

  /** Closes this window. The main window offers to return to the call. */
  async function tellDropped(): Promise<void> {
    const main = await ipcGetMainWinId();
    const { roomId, meeting, meetingType } = call;
    const dropped = { roomId, isVideo: isVideoKind(meetingType), meetingId: meeting?.id };
    if (main) ipcSendMsgByWinId(main, "droppedFromCall", dropped);
  }

  /** Waits a moment: if only this person was removed, another push follows. */
  async function endWithMeeting(): Promise<void> {
    // The answer decides: code 0 means the room still exists, and the window stays as it is.
    const { code } = await request("voip/getCurrentRoom", { roomId: call.roomId });
    if (code !== 0) endBecause(t("会议已结束"));
  }

  async function followHost(changed: readonly string[]): Promise<void> {
    if (!call.meeting || !changed.includes(call.meeting.id)) return;
    const { code, pvConference } = await request("voip/getCurrentRoom", { roomId: call.roomId });
    // If the request fails, the former host is kept.
    if (code === 0) call.meeting.host = pvConference?.presenterId ?? "";
  }

  // What the engine tells

  function hear(push: AnyPush): unknown {
    if (call.endFlag) return;
    switch (push.eventName) {
      case "voip/memberChange": {
        // Until this room has its id, pushes may belong to another call of this person, so they wait.
        if (!call.roomId) return creation?.then(() => call.roomId && hear(push));
        const change = memberChangeIn(push.eventData.data, call.roomId);
        if (!change) return;
        // Changes of type 4 go to takeVoices alone and skip the handling of people who enter or
        // leave.
        return change.eventType === 4 ? takeVoices(call, change.memberList) : handleMemberChange(change);
      }
      case "meeting/update":
        return void followHost(push.eventData.meetingIdList);
      case "voip/transferToAudio":
        return kind.handleOnVideoToAudioPush(push.eventData.isCameraOn);
      case "voip/roomClearWithId": {
        const { roomId } = push.eventData;
        // A push without a room id is taken to mean this call. Ids are compared as text, so 9 and
        // "9" match.
        if (roomId && String(roomId) !== String(call.roomId)) return;
        tellDropped();
        return onEndVoip();
      }
      case "voip/networkChanged": {
        const { isSelf, networkTips } = push.eventData;
        if (!isSelf && networkTips) toast(networkTips);
        return;
      }
      case "message/receiveEnd": {
        if (!call.roomId) return; // the message belongs to an earlier call
        // The other person may have called at the same moment, which also leaves a record in this chat.
        const record = push.eventData.messages.find(
          ({ conversationId, sender }) => conversationId === call.convId && isSame(sender, myId),
        );
        // Only the first message found in this chat from this person counts; if it is of another
        // type, nothing happens.
        if (record?.contentType !== ContentType.kPVMergeSingleMsg) return;
        ipcInvokeCurrentWindow({ setAlwaysOnTop: true });
        // A missed call ends the window only with fewer than three people listed; with three or
        // more it stays open.
        if (record.recordType === PVMergeSingleRecordType.kSingle_Record_Missed && call.plist.length < 3) onEndVoip();
      }
    }
  }

  usePushes((push) => {
    // An exception thrown while handling one push is logged with the name of the event and goes no
    // further.
    try {
      hear(push);
    } catch (cause) {
      error(`[call] ${push.eventName}: ${cause}`);
    }
  });
  onScopeDispose(() => {
    clearInterval(talkTimer);
    stopVoipSound();
  });

  const getShareUserName = () => voipDisplayName(memberOf(call, call.shareUserId));

  return {
    call,
    myId,
    showPictures: kind.showPictures,
    initVoipRoom,
    onControlPV,
    onDeviceLost,
    onEndVoip,
    reinviteAll,
    getShareUserName,
  };
}
