const RATE = 8000;
const SYLLABLE = 0.22;
const PAUSE = 0.3;
/** Pitch at the beginning and end of a syllable for each of the four tones, relative to the speaker's voice. */
const TONES = [
  [1.2, 1.2],
  [0.95, 1.25],
  [0.9, 0.8],
  [1.25, 0.8],
] as const;

/** Makes a sound file (WAV) for a sample voice message: a hum with one syllable for each character. */
export function makeSpeech(words: string): { sound: Buffer; seconds: number } {
  const parts = [...words].map((sign) => (/[\p{L}\p{N}]/u.test(sign) ? sign.codePointAt(0)! : undefined));
  const pieces = parts.map((code) => (code === undefined ? Buffer.alloc(RATE * PAUSE, 128) : syllable(code)));
  const samples = Buffer.concat(pieces);
  return {
    sound: Buffer.concat([wavHead(samples.length, RATE, 1), samples]),
    seconds: Math.ceil(samples.length / RATE),
  };
}

function syllable(code: number): Buffer {
  const samples = Buffer.alloc(RATE * SYLLABLE);
  const [begin, end] = TONES[code % TONES.length]!;
  const openness = 2 + (code % 5);
  let phase = 0;
  for (const at of samples.keys()) {
    const share = at / samples.length;
    phase += (2 * Math.PI * 170 * (begin + (end - begin) * share)) / RATE;
    let wave = 0;
    for (let overtone = 1; overtone <= 8; overtone++) {
      wave += Math.sin(phase * overtone) / (1 + Math.abs(overtone - openness));
    }
    samples[at] = 128 + 32 * wave * Math.sin(Math.PI * share);
  }
  return samples;
}

/** The header of a WAV file with one channel. */
export function wavHead(length: number, rate: number, bytesInSample: 1 | 2): Buffer {
  const head = Buffer.alloc(44);
  head.write("RIFF", 0);
  head.writeUInt32LE(36 + length, 4);
  head.write("WAVEfmt ", 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20); // not compressed
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(rate, 24);
  head.writeUInt32LE(rate * bytesInSample, 28);
  head.writeUInt16LE(bytesInSample, 32);
  head.writeUInt16LE(8 * bytesInSample, 34);
  head.write("data", 36);
  head.writeUInt32LE(length, 40);
  return head;
}
