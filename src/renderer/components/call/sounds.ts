import type { ValueOf } from "../../../common/valueOf.ts";

export const VoipSound = { CALL: "call", HANG_UP: "hangup", HOLD: "hold" } as const;
export type VoipSound = ValueOf<typeof VoipSound>;

const SOUNDS: Record<VoipSound, { file: string; isRepeated?: true }> = {
  call: { file: "call.wav", isRepeated: true },
  hangup: { file: "closecall.mp3" },
  hold: { file: "holdsyscall.wav" },
};

/** One player for the page, so that the sound of hanging up ends the ringing. */
let player: HTMLAudioElement | undefined;

export function playVoipSound(sound: VoipSound = VoipSound.CALL): void {
  const { file, isRepeated = false } = SOUNDS[sound];
  player ??= new Audio();
  player.pause();
  player.src = `/static/voice/${file}`;
  player.loop = isRepeated;
  player.play().catch(() => {}); // a machine without sound, or stopped before it began
}

export function stopVoipSound(): void {
  player?.pause();
}
