import type { UserId } from "../../../bridge/ids.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { type CallState, callKind, isKindForTwo, isVideoKind } from "./callState.ts";
import { memberOf } from "./members.ts";
import { resizeWinSize } from "./windowSize.ts";

/** The view of a call of two. It clears its pictures when the call becomes a voice call. */
export interface PictureView {
  clearAllCanvas(): void;
}

/** The kind of the call: with two or more people, by video or voice. It can change at any time. */
export function useKind(call: CallState, myId: UserId) {
  let pictures: PictureView | null = null;
  const myself = () => memberOf(call, myId);

  function changeKind(kind: VoipRoomType): void {
    if (kind !== call.meetingType) handleWithMeetingType(kind);
  }

  function handleWithMeetingType(kind: VoipRoomType): void {
    call.meetingType = call.plist.length > 2 ? callKind(false, isVideoKind(kind)) : kind;
    call.isVideoOpen = isVideoKind(kind);
    if (!call.isVideoOpen) call.openScreenAndChangeVideo = false;
    const me = myself();
    if (me) me.video = call.isVideoOpen;
    resizeWinSize(call);
  }

  function handleOnVideoToAudioPush(isCameraOn: boolean): void {
    const me = myself();
    if (me) me.isOpenVideo = isCameraOn;
    changeKind(callKind(isKindForTwo(call.meetingType), isCameraOn));
    if (me) me.video = isCameraOn;
    if (!isCameraOn) pictures?.clearAllCanvas();
  }

  function fallBackToVoice(): void {
    call.winFocus = true;
    call.changeVoice = true;
    changeKind(VoipRoomType.kSingleVoiceType);
    pictures?.clearAllCanvas();
  }

  /** Changes between video and voice call. Two people either both send pictures or none. */
  function followPictures(haveBothPictures: boolean): void {
    if (call.meetingType === VoipRoomType.kSingleVideoType && !haveBothPictures) {
      fallBackToVoice();
      return;
    }
    call.changeVoice = false;
    if (call.meetingType === VoipRoomType.kSingleVoiceType && haveBothPictures) {
      changeKind(VoipRoomType.kSingleVideoType);
    }
  }

  const showPictures = (view: PictureView | null) => {
    pictures = view;
  };

  return { changeKind, handleWithMeetingType, handleOnVideoToAudioPush, followPictures, showPictures };
}
