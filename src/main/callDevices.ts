import type { CallDevices } from "../shell/protocol.ts";

/**
 * The cameras and microphones for calls. With `--trial` the real ones are not used: the browser draws a moving picture
 * and plays beeps or a sound file. The variable `KELVO_DEVICES` changes which devices there are.
 */
export function callDevices(isTrial: boolean, env: NodeJS.ProcessEnv): CallDevices {
  const { KELVO_DEVICES: kind, KELVO_VOICE: voice } = env;
  if (!isTrial || kind === "own") return { areAllowed: true, switches: [] };
  const camera = `--use-fake-device-for-media-stream=${kind === "no-camera" ? "device-count=0" : "fps=15"}`;
  return {
    areAllowed: kind !== "refused",
    switches: voice ? [camera, `--use-file-for-fake-audio-capture=${voice}`] : [camera],
  };
}
