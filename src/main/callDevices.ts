import type { CallDevices } from "../shell/protocol.ts";

/**
 * What a client has for calls. With `--trial` nobody's own camera opens: the browser draws a picture, and beeps or
 * plays a file in place of a voice. `KELVO_DEVICES` takes some of it away.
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
