/**
 * Runs as a process of its own: pictures come from other people, and one that crashes the decoder must not end the
 * client.
 */
import sharp from "sharp";
import type { ThumbnailSize } from "./thumbnails.ts";

const [source, target, size] = process.argv.slice(2) as [string, string, ThumbnailSize];

/** Larger pictures take too long. */
const MOST_PIXELS = 500_000_000;

/**
 * Most pictures are read line by line. Some are decoded as a whole, into up to twenty bytes for each pixel: a file of
 * one kilobyte can take gigabytes. How many depends on its format and decoder, so they are measured.
 */
const MOST_MEMORY = 1024 ** 3;
const MEASURED_EVERY_MS = 50;
setInterval(() => {
  // Any other end waits for the decoder.
  if (process.memoryUsage.rss() > MOST_MEMORY) process.kill(process.pid, "SIGKILL");
}, MEASURED_EVERY_MS).unref();

const picture = sharp(source, { autoOrient: true, failOn: "error", limitInputPixels: MOST_PIXELS });
const room = { fit: "inside", withoutEnlargement: true } as const;

// Twice the size in a chat, for displays with high resolution.
if (size === "card") await picture.resize(2400, 600, room).webp({ quality: 85 }).toFile(target);
// Quick rather than small: somebody waits for it, and it is not kept. The limit is above what cameras take: programs
// decode the whole picture when it is pasted.
else if (size === "whole") {
  await picture.resize(12_000, 12_000, room).png({ compressionLevel: 1 }).toFile(target);
}
// Enough for zooming in. JPEG, because the browser decodes it only as far as the shown size needs.
else await picture.resize(6000, 6000, room).flatten({ background: "white" }).jpeg({ quality: 90 }).toFile(target);
