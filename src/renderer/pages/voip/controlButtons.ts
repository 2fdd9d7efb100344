/*
 * Builds the row of buttons for the control bar from the current state of the call. The list is
 * made anew from the flags each time and nothing in the call is changed, so label, sign and order
 * of a button agree with each other. In a meeting, meetingButtons supplies the entries that take
 * the place of the button for adding members.
 */
import type { MainWindowTask } from "../../../bridge/meetings.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import { MOST_IN_CALL } from "../../../common/limits.ts";
import * as signs from "../../components/call/signs.ts";
import { t } from "../../lib/translator.ts";
import type { CallState } from "./callState.ts";
import { isFull, isLastInMeeting } from "./meeting.ts";
import type { Control } from "./useDevices.ts";

/** Events of the control bar. */
export type Order = "screenShow" | "documentShow" | "add" | "hangoff" | Control | MainWindowTask;

export interface ControlButton {
  name: string;
  /** Shown at the pointer in place of the name. */
  title?: string;
  sign: string;
  /**
   * For "video" the value is the present state, so true asks to close the camera. "audio" and
   * "speaker" carry the wanted state: while the microphone is on, the order has the value false.
   */
  order: Order;
  isDisabled?: boolean;
}

type Shown = Pick<
  CallState,
  | "meeting"
  | "plist"
  | "meetingType"
  | "roomStatus"
  | "changeVoice"
  | "screenShowVisible"
  | "documentShowVisible"
  | "hasMvUser"
  | "hasOutUser"
  | "isVideoOpen"
  | "audio"
  | "speaker"
>;

/** From left to right. */
export function controlButtons(call: Shown): ControlButton[] {
  // The camera button is chosen by comparing meetingType by size, so it depends on the numeric
  // order of the codes in VoipRoomType.
  const { meetingType, isVideoOpen, audio, speaker } = call;
  const canPresent = call.roomStatus && !call.hasMvUser;
  const isPresented = call.screenShowVisible || call.documentShowVisible;
  // Entries whose condition fails leave false in their place, so the order of this literal stays
  // the order on the bar.
  const buttons: (ControlButton | false)[] = [
    {
      name: t("屏幕演示"),
      sign: signs.SCREEN,
      order: "screenShow",
      isDisabled: !canPresent || call.screenShowVisible,
    },
    { name: t("文档演示"), sign: signs.DOCUMENT, order: "documentShow", isDisabled: !canPresent },
    ...(call.meeting
      ? meetingButtons(call)
      : [{ name: t("添加成员"), sign: signs.ADD_PERSON, order: "add", isDisabled: call.hasOutUser } as const]),
    meetingType === VoipRoomType.kSingleVideoType &&
      !call.changeVoice &&
      !isPresented && { name: t("转语音通话"), sign: signs.PHONE, order: { key: "video", value: true } },
    meetingType > VoipRoomType.kSingleVoiceType && {
      name: isVideoOpen ? t("关闭视频") : t("打开视频"),
      sign: isVideoOpen ? signs.CAMERA : signs.CAMERA_OFF,
      order: { key: "video", value: isVideoOpen },
    },
    {
      name: audio ? t("关闭麦克风") : t("打开麦克风"),
      sign: audio ? signs.MICROPHONE : signs.MICROPHONE_OFF,
      order: { key: "audio", value: !audio },
    },
    {
      name: speaker ? t("关闭音量") : t("打开音量"),
      sign: speaker ? signs.SPEAKER : signs.SPEAKER_OFF,
      order: { key: "speaker", value: !speaker },
    },
    call.meeting
      ? { name: t("离开会议"), sign: signs.HANG_UP, order: "hangoff" }
      : { name: t("挂断"), title: t("关闭"), sign: signs.HANG_UP, order: "hangoff" },
  ];
  return buttons.filter((button) => button !== false);
}

function meetingButtons(call: Shown): ControlButton[] {
  // With an empty plist the left side is undefined, which equals neither an id nor "", so the
  // button for passing on the host is left out.
  const isHost = call.plist[0]?.userId === call.meeting?.host;
  const buttons: (ControlButton | false)[] = [
    {
      name: isFull(call) ? t("会议人数已满，最多支持{a}人同时参加", { a: MOST_IN_CALL }) : t("邀请成员"),
      sign: signs.ADD_PERSON,
      order: { do: "invite" },
      isDisabled: isFull(call),
    },
    { name: t("分享到聊天"), sign: signs.SHARE, order: { do: "share" } },
    isHost && !isLastInMeeting(call) && { name: t("转让主持人"), sign: signs.PASS_HOST, order: { do: "host" } },
  ];
  return buttons.filter((button) => button !== false);
}
