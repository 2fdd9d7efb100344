/**
 * Makes the sounds for new messages and calls: `node_modules/.bin/node scripts/makeSounds.ts`. The files are kept in
 * the repository, so this is needed only after a change in this file.
 */
import { writeFileSync } from "node:fs";
import { runInThisContext } from "node:vm";
import { wavHead } from "../src/engine/message/speaking.ts";
import { fileOfPackage } from "./fileOfPackage.ts";

const RATE = 22_050;
const LOUDNESS = 0.3;
const ENCODER = "@breezystack/lamejs@1.2.7";
const KILOBITS = 64;

interface Sound {
  seconds: number;
  strokes: { at: number; pitch: number }[];
  /** How quickly a tone fades. Soft tones last long. */
  fading: number;
}

/** Two soft tones, the second a fourth higher. */
const newMessage: Sound = {
  seconds: 0.6,
  strokes: [
    { at: 0, pitch: 659.26 },
    { at: 0.12, pitch: 880 },
  ],
  fading: 9,
};
/** The sound is repeated without a gap, so it contains the pause. */
const ringing: Sound = {
  seconds: 3,
  strokes: [523.25, 659.26, 783.99, 659.26, 783.99, 1046.5].map((pitch, index) => ({ at: index * 0.2, pitch })),
  fading: 5,
};
const hangingUp: Sound = {
  seconds: 0.7,
  strokes: [
    { at: 0, pitch: 659.26 },
    { at: 0.16, pitch: 440 },
  ],
  fading: 8,
};
const holding: Sound = {
  seconds: 1,
  strokes: [
    { at: 0, pitch: 440 },
    { at: 0.3, pitch: 440 },
  ],
  fading: 7,
};

writeFileSync("static/voice/newMsgComeIn.wav", asWav(newMessage));
writeFileSync("static/voice/call.wav", asWav(ringing));
writeFileSync("static/voice/holdsyscall.wav", asWav(holding));
writeFileSync("static/voice/closecall.mp3", asMp3(hangingUp));

function samplesOf({ seconds, strokes, fading }: Sound): Int16Array<ArrayBuffer> {
  return Int16Array.from({ length: RATE * seconds }, (_, index) => {
    const time = index / RATE;
    const sum = strokes.reduce((sum, { at, pitch }) => sum + stroke(time - at, pitch, fading), 0);
    const fadesOut = Math.min((seconds - time) / 0.05, 1);
    return Math.round(sum * fadesOut * LOUDNESS * 0x7fff);
  });
}

function stroke(time: number, pitch: number, fading: number): number {
  if (time < 0) return 0;
  const turn = 2 * Math.PI * pitch * time;
  const tone = Math.sin(turn) + 0.25 * Math.sin(2 * turn) * Math.exp(-12 * time);
  return tone * Math.min(time / 0.004, 1) * Math.exp(-fading * time);
}

function asWav(sound: Sound): Buffer {
  const samples = Buffer.from(samplesOf(sound).buffer);
  return Buffer.concat([wavHead(samples.length, RATE, 2), samples]);
}

function asMp3(sound: Sound): Buffer {
  const { Mp3Encoder } = runInThisContext(`${fileOfPackage(ENCODER, "dist/lamejs.iife.js")};lamejs`);
  const encoder = new Mp3Encoder(1, RATE, KILOBITS);
  return Buffer.concat([encoder.encodeBuffer(samplesOf(sound)), encoder.flush()].map((part) => Buffer.from(part)));
}
