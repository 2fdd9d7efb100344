/*
 * Draws plain text as page pictures: the bytes are decoded, wrapped to the width between the
 * margins and written page by page on one reused canvas. Lines are measured with the pen that
 * draws them, so its font must be set before wrapping starts. When `keep` refuses a page, the loop
 * ends and the rest is never wrapped.
 */
import { readFile, stat } from "node:fs/promises";
import { createCanvas, type SKRSContext2D } from "@napi-rs/canvas";
import { type KeepPage, PAGE_WIDTH, TooLarge } from "./pageFiles.ts";

const HEIGHT = Math.round(PAGE_WIDTH * Math.SQRT2);
const MARGIN = 120;
const LINE = 42;
/**
 * The height is 2195, so (2195 - 240) / 42 leaves room for 46 whole lines.
 */
const LINES = Math.floor((HEIGHT - 2 * MARGIN) / LINE);

/** More than fits on the largest number of pages. */
const MOST_BYTES = 20 * 1024 * 1024;

export async function pagesOfText(file: string, keep: KeepPage): Promise<void> {
  if ((await stat(file)).size > MOST_BYTES) throw new TooLarge();
  const canvas = createCanvas(PAGE_WIDTH, HEIGHT);
  const pen = canvas.getContext("2d");
  pen.font = "26px sans-serif";
  const write = async (lines: readonly string[]) => {
    // Painting everything white also wipes the page before.
    pen.fillStyle = "white";
    pen.fillRect(0, 0, PAGE_WIDTH, HEIGHT);
    pen.fillStyle = "black";
    for (const [place, line] of lines.entries()) pen.fillText(line, MARGIN, MARGIN + (place + 0.75) * LINE);
    await keep(await canvas.encode("jpeg", 85));
  };

  let page: string[] = [];
  for (const line of wrapped(readText(await readFile(file)), PAGE_WIDTH - 2 * MARGIN, widthsOf(pen))) {
    // A full page is written only when another line follows, so 46 lines make one page and no
    // blank second one.
    if (page.length === LINES) {
      await write(page);
      page = [];
    }
    page.push(line);
  }
  // Empty text still yields one empty line, and so one blank page.
  await write(page);
}

/** Text that is no valid UTF-8 is read as GB 18030, which older Chinese editors write. */
export function readText(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder("utf-16le").decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder("utf-16be").decode(bytes);
  try {
    // Without `fatal`, wrong bytes would turn into replacement signs and the fallback would never
    // be reached.
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder("gb18030").decode(bytes);
  }
}

type Measure = (text: string) => number;

function widthsOf(pen: SKRSContext2D): Measure {
  const known = new Map<string, number>();
  return (text) => {
    const width = known.get(text) ?? pen.measureText(text).width;
    if (text.length < 20) known.set(text, width);
    return width;
  };
}

const words = new Intl.Segmenter("zh", { granularity: "word" });
const signs = new Intl.Segmenter("zh", { granularity: "grapheme" });
/** Signs that must not begin a line. They may exceed the width instead. */
const NEVER_FIRST = /^[，。、；：？！）》」』”’…,.;:?!)\]}]$/u;
/**
 * Stays within the right margin of 120. With a room of 1312, a full stop may end at 1372.
 */
const OVERHANG = 60;

/** Wraps a text to a width. A generator, so that only as many lines are measured as are needed. */
export function* wrapped(text: string, room: number, widthOf: Measure): Generator<string> {
  for (const paragraph of text.replaceAll("\t", "    ").split(/\r\n?|\n/)) {
    let line = "";
    let width = 0;
    for (const piece of piecesOf(paragraph, room, widthOf)) {
      const end = width + widthOf(piece);
      // An empty line takes any piece, even one wider than the room, so every piece finds a place.
      if (line === "" || end <= room + (NEVER_FIRST.test(piece) ? OVERHANG : 0)) {
        line += piece;
        width = end;
        continue;
      }
      yield line;
      // Spaces at a break are dropped. If nothing else is left, the next piece starts the line.
      line = piece.trimStart();
      width = widthOf(line);
    }
    yield line;
  }
}

function* piecesOf(paragraph: string, room: number, widthOf: Measure): Generator<string> {
  for (const { segment: word } of words.segment(paragraph)) {
    // A word wider than a whole line, such as a long address, is split into graphemes, which keeps
    // combined signs together.
    if (widthOf(word) <= room) yield word;
    else for (const { segment: sign } of signs.segment(word)) yield sign;
  }
}
