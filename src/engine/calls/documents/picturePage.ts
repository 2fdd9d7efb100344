/*
 * Makes a single JPEG page from a picture: turned upright, shrunk if needed and laid on white, as
 * JPEG has no transparency.
 */
import { extname } from "node:path";
import { createCanvas, loadImage } from "@napi-rs/canvas";
import sharp from "sharp";
import { type KeepPage, PAGE_WIDTH } from "./pageFiles.ts";

/**
 * Applies to the picture as it is read, not to the finished page.
 */
const MOST_PIXELS = 500_000_000;

export async function pageOfPicture(file: string, keep: KeepPage): Promise<void> {
  const picture = extname(file) === ".bmp" ? await readBitmap(file) : file;
  // Fits into 3104 by 6208 pixels: 6208 by 4000 becomes 3104 by 2000, while a smaller picture
  // keeps its size.
  const page = sharp(picture, { autoOrient: true, failOn: "error", limitInputPixels: MOST_PIXELS })
    .resize(2 * PAGE_WIDTH, 4 * PAGE_WIDTH, { fit: "inside", withoutEnlargement: true })
    .flatten({ background: "white" })
    .jpeg({ quality: 90 });
  await keep(await page.toBuffer());
}

/** Reads BMP files, which `sharp` cannot. */
async function readBitmap(file: string): Promise<Buffer> {
  const picture = await loadImage(file);
  const canvas = createCanvas(picture.width, picture.height);
  canvas.getContext("2d").drawImage(picture, 0, 0);
  return canvas.encode("png");
}
