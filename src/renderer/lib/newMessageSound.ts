import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { getSwitch } from "./switches.ts";

const SOUND = "/static/voice/newMsgComeIn.wav";
/** An organisation can install its own sound under this name. */
const OWN_SOUND = "/static/voice/custom_notification_sound.wav";

let player: Promise<HTMLAudioElement> | undefined;

/** A sound that is still playing starts again. */
export async function playNewMessageSound(): Promise<void> {
  player ??= load();
  const sound = await player;
  sound.currentTime = 0;
  await sound.play().catch(() => {}); // fails on a machine without sound
}

async function load(): Promise<HTMLAudioElement> {
  const isOwnWanted = await getSwitch(FeatureSwitchKey.playCustomSound);
  return new Audio(isOwnWanted && (await fetch(OWN_SOUND)).ok ? OWN_SOUND : SOUND);
}
