import { VoipRoomType } from "../../../common/codes/call.ts";
import * as signs from "../../components/call/signs.ts";
import { t } from "../../lib/translator.ts";
import type { CallState } from "./callState.ts";
import type { Control } from "./useDevices.ts";

/** What the bar tells its window. */
export type Order = "screenShow" | "documentShow" | "add" | "hangoff" | Control;

export interface ControlButton {
  name: string;
  sign: string;
  order: Order;
  isDisabled?: boolean;
}

type Shown = Pick<
  CallState,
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
  const { meetingType, isVideoOpen, audio, speaker } = call;
  const canPresent = call.roomStatus && !call.hasMvUser;
  const isPresented = call.screenShowVisible || call.documentShowVisible;
  const buttons: (ControlButton | false)[] = [
    {
      name: t("屏幕演示"),
      sign: signs.SCREEN,
      order: "screenShow",
      isDisabled: !canPresent || call.screenShowVisible,
    },
    { name: t("文档演示"), sign: signs.DOCUMENT, order: "documentShow", isDisabled: !canPresent },
    { name: t("添加成员"), sign: signs.ADD_PERSON, order: "add", isDisabled: call.hasOutUser },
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
    { name: t("关闭"), sign: signs.HANG_UP, order: "hangoff" },
  ];
  return buttons.filter((button) => button !== false);
}
