import { request } from "../../../bridge/ipcBridge.ts";
import { ipcSend } from "../../../bridge/pageHelpers.ts";
import { DeviceError, VoipRoomType } from "../../../common/codes/call.ts";
import { playVoipSound, VoipSound } from "../../components/call/sounds.ts";
import { toastFailure } from "../../lib/appHelper.ts";
import { type LostDevice, tellLostDevice } from "../../lib/callMedia/lostDevice.ts";
import { t } from "../../lib/translator.ts";
import { useUser } from "../../store/modules/User.ts";
import { type CallState, callKind, isKindForTwo } from "./callState.ts";

/** A click in the control bar. For a video, `true` switches the camera off; for the others, `true` switches them on. */
export interface Control {
  key: "video" | "audio" | "speaker";
  value: boolean;
}

interface Kinds {
  changeKind(kind: VoipRoomType): void;
  /** Called when the engine has changed the camera by itself. */
  handleOnVideoToAudioPush(isCameraOn: boolean): void;
}

/** Camera, microphone and loudspeaker of this person. */
export function useDevices(call: CallState, { changeKind, handleOnVideoToAudioPush }: Kinds) {
  let isSwitchingCamera = false;

  function onControlPV({ key, value }: Control): void {
    if (key === "speaker") call.speaker = value;
    if (useUser().isNetWorkUnavailable) {
      playVoipSound(VoipSound.HANG_UP);
      ipcSend("showNoNetworkTips");
    } else if (key === "speaker") request("voip/setSpeaker", { speakerOn: value });
    else if (key === "audio") handleAudio(value);
    else handleVideoToAudio(value);
  }

  async function handleAudio(isOpen: boolean): Promise<void> {
    call.audio = isOpen;
    const { code } = await request("voip/mute", { mute: !isOpen });
    if (code !== 0 && code !== DeviceError.kUnchanged) {
      call.audio = !isOpen;
      handleAudioVideoError(code);
    } else if (!isOpen && call.plist[0]) {
      call.plist[0].mute = true;
    }
  }

  async function handleVideoToAudio(isEnd: boolean, hasBeenSaid = false): Promise<void> {
    if (isSwitchingCamera) return;
    isSwitchingCamera = true;
    try {
      await new Promise((resolve) => setTimeout(resolve, CAMERA_RESTS_MS));
      const { code } = await request("voip/openVideo", { isEnd });
      if (!hasFailed(code) || hasBeenSaid) handleOnVideoToAudioPush(!isEnd);
      else handleAudioVideoError(code);
    } finally {
      isSwitchingCamera = false;
    }
  }

  function handleAudioVideoError(code: number, isCameraOut = CAMERA_ERRORS.includes(code)): void {
    if (call.isLeft) return; // a device that was being opened was given up
    toastFailure(deviceErrorText(code));
    if (code === DeviceError.kNoDevice) call.audio = false;
    if (code === DeviceError.kNoDevice || isCameraOut) goOnWithoutCamera();
  }

  function goOnWithoutCamera(): void {
    changeKind(callKind(isKindForTwo(call.meetingType), false));
    handleVideoToAudio(true, true);
  }

  /** Says so to the person, because the others would see a still picture or hear nothing. */
  function onDeviceLost(loss: LostDevice): void {
    tellLostDevice(loss);
    if (loss.isReplaced) return;
    if (loss.device === "camera") goOnWithoutCamera();
    else handleAudio(false);
  }

  /** Opens or closes camera and microphone, one after the other, so that faults of both are reported once. */
  async function controlMedia(isEnd: boolean): Promise<void> {
    let isCameraOut = false;
    if (call.meetingType !== VoipRoomType.kSingleVoiceType && call.meetingType !== VoipRoomType.kMultiVoiceType) {
      const { code } = await request("voip/openVideo", { isEnd });
      isCameraOut = hasFailed(code);
      // A camera that takes too long has no code of its own.
      if (isCameraOut) handleAudioVideoError(code, true);
    }
    if (!call.audio) return;
    const { code } = await request("voip/openAudio", { isEnd });
    if (!hasFailed(code)) return;
    call.audio = false;
    if (!isCameraOut) handleAudioVideoError(code);
  }

  return { onControlPV, controlMedia, onDeviceLost };
}

/** Clicks within this time count as one. */
const CAMERA_RESTS_MS = 100;

/** Whether a device could not be opened. Codes below 0 are only remarks. */
const hasFailed = (code: number): boolean => code > 0 && code !== DeviceError.kUnchanged;

const CAMERA_ERRORS: readonly number[] = [
  DeviceError.kCameraMissing,
  DeviceError.kCameraRefused,
  DeviceError.kCameraBusy,
  DeviceError.kCameraFailed,
];

function deviceErrorText(code: number): string {
  if (CAMERA_ERRORS.includes(code)) return t("打开视频失败，请检查你的摄像头或者摄像头权限是否开启");
  switch (code) {
    case DeviceError.kNoDevice:
      return t("打开视频和音频失败，未检测到你的设备");
    case DeviceError.kMicrophoneMissing:
    case DeviceError.kMicrophoneRefused:
    case DeviceError.kMicrophoneFailed:
      return t("打开音频失败，请检查你的麦克风或者麦克风权限是否开启");
    default:
      return t("打开失败，未检测到你的设备");
  }
}
