/**
 * Makes the sound of a new message: `node_modules/.bin/node scripts/makeSounds.ts`. It is kept with the code: wanted
 * again only when this file changes.
 */
import { writeFileSync } from "node:fs";
import { wavHead } from "../src/engine/message/speaking.ts";

const RATE = 22_050;
const SECONDS = 0.6;
const LOUDNESS = 0.3;

/** Two soft strokes, the second a fourth higher. */
const strokes = [
  { at: 0, pitch: 659.26 },
  { at: 0.12, pitch: 880 },
];

const samples = Int16Array.from({ length: RATE * SECONDS }, (_, index) => {
  const time = index / RATE;
  const sum = strokes.reduce((sum, { at, pitch }) => sum + stroke(time - at, pitch), 0);
  const fadesOut = Math.min((SECONDS - time) / 0.05, 1);
  return Math.round(sum * fadesOut * LOUDNESS * 0x7fff);
});

function stroke(time: number, pitch: number): number {
  if (time < 0) return 0;
  const turn = 2 * Math.PI * pitch * time;
  const tone = Math.sin(turn) + 0.25 * Math.sin(2 * turn) * Math.exp(-12 * time);
  return tone * Math.min(time / 0.004, 1) * Math.exp(-9 * time);
}

const sound = Buffer.from(samples.buffer);
writeFileSync("static/voice/newMsgComeIn.wav", Buffer.concat([wavHead(sound.length, RATE, 2), sound]));
