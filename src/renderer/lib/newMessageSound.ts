import { FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { getSwitch } from "./switches.ts";

const SOUND = "/static/voice/newMsgComeIn.wav";
/** Whoever installs the client for an organisation can put its own sound there. */
const OWN_SOUND = "/static/voice/custom_notification_sound.wav";

let player: Promise<HTMLAudioElement> | undefined;

/** One that still plays begins anew. */
export async function playNewMessageSound(): Promise<void> {
  player ??= load();
  const sound = await player;
  sound.currentTime = 0;
  await sound.play().catch(() => {}); // a machine without sound
}

async function load(): Promise<HTMLAudioElement> {
  const isOwnWanted = await getSwitch(FeatureSwitchKey.playCustomSound);
  return new Audio(isOwnWanted && (await fetch(OWN_SOUND)).ok ? OWN_SOUND : SOUND);
}
