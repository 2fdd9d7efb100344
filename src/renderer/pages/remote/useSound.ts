/*
 * Controls the microphone and the speaker of a session. The stream is pulled first, then the audio
 * device is opened after a pause, and finally the current mute state is sent. The refs hold what
 * the window shows, and a refused microphone switch is taken back.
 */
import { ref } from "vue";
import { request } from "../../../bridge/ipcBridge.ts";
import { DeviceError } from "../../../common/codes/call.ts";
import type { REMOTE_CALLING_TYPE } from "../../../common/codes/remote.ts";
import { toastFailure } from "../../lib/appHelper.ts";
import { type LostDevice, tellLostDevice } from "../../lib/callMedia/lostDevice.ts";
import { t } from "../../lib/translator.ts";

type Role = typeof REMOTE_CALLING_TYPE.ASK_CONTROL | typeof REMOTE_CALLING_TYPE.INVITE_CONTROL;

const LOUDEST = 100;
/** The sound of a room can only be opened after this time. */
const OPENS_AFTER_MS = 200;
const MICROPHONE_ERRORS: readonly number[] = [
  DeviceError.kMicrophoneMissing,
  DeviceError.kMicrophoneRefused,
  DeviceError.kMicrophoneFailed,
];

/** Sound in both directions. The microphone is off until the person switches it on. */
export function useSound() {
  const isMute = ref(true);
  const volume = ref(LOUDEST);

  async function start(voipType: Role): Promise<void> {
    await request("voip/pullVoipStream", { voipType });
    await new Promise((resolve) => setTimeout(resolve, OPENS_AFTER_MS));
    const { code } = await request("voip/openAudio", { isEnd: false });
    // A missing microphone is only reported. The start goes on, so the other person can still be
    // heard.
    if (MICROPHONE_ERRORS.includes(code)) tell(code);
    await request("voip/mute", { mute: isMute.value }); // the person may have clicked before the device was open
  }

  async function toggleMicrophone(): Promise<void> {
    // Changes the display before the engine answers. Codes up to 0 and kUnchanged keep the new
    // state, any other one restores the old one.
    isMute.value = !isMute.value;
    const { code } = await request("voip/mute", { mute: isMute.value });
    if (code <= 0 || code === DeviceError.kUnchanged) return;
    isMute.value = !isMute.value;
    tell(code);
  }

  function onDeviceLost(loss: LostDevice): void {
    tellLostDevice(loss);
    // With a replacement device the mute state stays as it was. Otherwise the microphone is
    // switched off until the person turns it on again.
    if (loss.isReplaced) return;
    isMute.value = true;
    request("voip/mute", { mute: true });
  }

  function setVolume(wanted: number): void {
    volume.value = wanted;
    request("voip/setSpeakerVolume", { volume: wanted });
  }

  return {
    isMute,
    volume,
    start,
    toggleMicrophone,
    onDeviceLost,
    setVolume,
    // The earlier volume is not remembered: 60 becomes 0, and the next click gives 100.
    toggleSpeaker: () => setVolume(volume.value > 0 ? 0 : LOUDEST),
  };
}

function tell(code: number): void {
  toastFailure(
    MICROPHONE_ERRORS.includes(code) ? t("打开音频失败，未检测到你的麦克风") : t("打开失败，未检测到你的设备"),
  );
}
