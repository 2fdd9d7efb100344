import { createHash } from "node:crypto";
import { crc32, deflateSync } from "node:zlib";

type Colour = [red: number, green: number, blue: number];

const PALETTES: [sky: Colour, horizon: Colour, hills: Colour][] = [
  [
    [246, 201, 160],
    [244, 227, 207],
    [63, 90, 125],
  ],
  [
    [43, 58, 94],
    [111, 127, 174],
    [31, 42, 69],
  ],
  [
    [164, 208, 224],
    [238, 246, 244],
    [60, 111, 106],
  ],
  [
    [242, 184, 181],
    [251, 233, 221],
    [111, 68, 82],
  ],
  [
    [169, 201, 164],
    [234, 241, 216],
    [63, 100, 64],
  ],
];
const SHADES = 96;
const HILLS = 3;

/** Draws a landscape as PNG. The same seed always gives the same picture. */
export function drawPicture(seed: string, width: number, height: number): Uint8Array {
  const random = createHash("sha256").update(seed).digest();
  const [sky, horizon, hills] = PALETTES[random[0]! % PALETTES.length]!;
  const colours = [
    ...Array.from({ length: SHADES }, (_, shade) => mix(sky, horizon, shade / SHADES)),
    ...Array.from({ length: HILLS }, (_, hill) => mix(horizon, hills, (hill + 1) / HILLS)),
  ];
  // One byte for each pixel, and one at the beginning of each line for its filter, which is none.
  const pixels = Buffer.alloc((width + 1) * height);
  for (let y = 0; y < height; y++) {
    pixels.fill(Math.floor((y / height) * SHADES), y * (width + 1) + 1, (y + 1) * (width + 1));
  }
  for (let hill = 0; hill < HILLS; hill++) {
    const [wave, phase] = [1 + (random[hill + 1]! % 4), random[hill + 5]! / 40];
    for (let x = 0; x < width; x++) {
      const rise = Math.sin((x / width) * wave * Math.PI + phase) * 0.1;
      for (let y = Math.floor(height * (0.55 + hill * 0.14 - rise)); y < height; y++) {
        pixels[y * (width + 1) + 1 + x] = SHADES + hill;
      }
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // 8 bits for each pixel, with a palette.
  header.set([8, 3], 8);
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk("IHDR", header),
    chunk("PLTE", Buffer.from(colours.flat())),
    chunk("IDAT", deflateSync(pixels, { level: 1 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function mix(from: Colour, to: Colour, share: number): number[] {
  return from.map((part, index) => Math.round(part + (to[index]! - part) * share));
}

function chunk(kind: string, data: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(kind), data]);
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  checksum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, checksum]);
}
