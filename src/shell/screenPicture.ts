import { promisify } from "node:util";
import { constants, crc32, deflate } from "node:zlib";
import type { VisualType } from "x11";
import type { Bounds, Size } from "../bridge/geometry.ts";
import { ALL_PLANES, Z_PIXMAP } from "./x11Codes.ts";
import { ask, connectToDisplay } from "./xConnection.ts";

/** A picture of a part of the screen as PNG, in full resolution. Rejects if the part is outside the screen. */
export async function takeScreenPicture({ x, y, width, height }: Bounds): Promise<Buffer> {
  // The answer has several megabytes. On the shared connection, all windows would have to wait for it.
  const { client, screen } = await connectToDisplay();
  try {
    const [{ root = 0, depths = {} } = {}] = screen;
    const { data, depth, visualId } = await ask<{ data: Buffer; depth: number; visualId: number }>((reply) =>
      client.GetImage(Z_PIXMAP, root, x, y, width, height, ALL_PLANES, reply),
    );
    const colours = depths[depth]?.[visualId];
    if (!colours) throw new Error(`The display has no colours of ${depth} bits`);
    return await pictureOfPixels(data, { width, height }, colours);
  } finally {
    client.terminate();
  }
}

/** Converts points from the display's format to PNG. */
export function pictureOfPixels(data: Buffer, size: Size, colours: VisualType): Promise<Buffer> {
  return pngOf(rowsOf(data, size, colours), size);
}

/**
 * The rows in the format of PNG: red, green and blue with a byte each. Each row begins with the number of its filter, 0
 * for none.
 */
function rowsOf(data: Buffer, { width, height }: Size, colours: VisualType): Buffer {
  const [red, green, blue] = [colours.red_mask, colours.green_mask, colours.blue_mask].map(levelsOf) as [
    Levels,
    Levels,
    Levels,
  ];
  const rowLength = data.length / height;
  const Words = rowLength >= width * 4 ? Uint32Array : Uint16Array;
  const own = data.byteOffset % Words.BYTES_PER_ELEMENT === 0 ? data : Buffer.from(data);
  const pixels = new Words(own.buffer as ArrayBuffer, own.byteOffset, Math.floor(own.length / Words.BYTES_PER_ELEMENT));
  const perRow = rowLength / Words.BYTES_PER_ELEMENT;
  const rows = Buffer.allocUnsafe((width * 3 + 1) * height);
  let at = 0;
  for (let row = 0; row < height; row++) {
    rows[at++] = 0;
    const end = row * perRow + width;
    for (let pixel = row * perRow; pixel < end; pixel++) {
      const value = pixels[pixel]!;
      rows[at++] = red.values[(value & red.mask) >>> red.shift]!;
      rows[at++] = green.values[(value & green.mask) >>> green.shift]!;
      rows[at++] = blue.values[(value & blue.mask) >>> blue.shift]!;
    }
  }
  return rows;
}

interface Levels {
  mask: number;
  shift: number;
  /** The level of this colour for each possible value, from 0 to 255. Displays have 32, 64, 256 or 1024 levels. */
  values: Uint8Array;
}

function levelsOf(mask: number): Levels {
  const shift = 31 - Math.clz32(mask & -mask);
  const brightest = mask >>> shift;
  const values = Uint8Array.from({ length: brightest + 1 }, (_, level) => Math.round((level * 255) / brightest));
  return { mask, shift, values };
}

const deflated = promisify<Buffer, object, Buffer>(deflate);
const SIGNATURE = Buffer.from("\x89PNG\r\n\x1a\n", "latin1");

/** Makes a PNG of rows that begin with the number of their filter, 0 for none. */
export async function pngOf(rows: Buffer, { width, height }: Size): Promise<Buffer> {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2], 8); // 8 bits for each colour, no transparency
  const content = await deflated(rows, { level: constants.Z_BEST_SPEED });
  return Buffer.concat([SIGNATURE, chunk("IHDR", header), chunk("IDAT", content), chunk("IEND", Buffer.alloc(0))]);
}

function chunk(type: string, data: Buffer): Buffer {
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  sum.writeUInt32BE(crc32(data, crc32(type)));
  return Buffer.concat([length, Buffer.from(type), data, sum]);
}
