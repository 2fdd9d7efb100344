/*
 * Checks with a fake player that a new sound of a call replaces the one before.
 */
import { expect, test, vi } from "vitest";
import { playVoipSound, stopVoipSound, VoipSound } from "./sounds.ts";

/** The sounds that are playing. */
const heard = new Set<FakeAudio>();

class FakeAudio {
  src = "";
  loop = false;
  /**
   * It must return a promise, because playVoipSound attaches a catch to the result.
   */
  async play() {
    heard.add(this);
  }
  pause() {
    heard.delete(this);
  }
}
vi.stubGlobal("Audio", FakeAudio);

const now = () => [...heard].map(({ src, loop }) => [src, loop]);

test("only one sound of a call plays at a time", () => {
  // Stopping before anything has played must not throw, as no player exists yet.
  stopVoipSound();
  playVoipSound();
  playVoipSound(VoipSound.CALL);
  expect(now()).toEqual([["/static/voice/call.wav", true]]);
  playVoipSound(VoipSound.HANG_UP);
  expect(now()).toEqual([["/static/voice/closecall.mp3", false]]);
  stopVoipSound();
  expect(now()).toEqual([]);
});
