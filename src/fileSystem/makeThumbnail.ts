/**
 * Runs as a process of its own: pictures come from other people, and one that crashes the decoder must not end the
 * client.
 */
import sharp from "sharp";
import type { ThumbnailSize } from "./thumbnails.ts";

const [source, target, size] = process.argv.slice(2) as [string, string, ThumbnailSize];

/** Larger pictures would not fit into memory. */
const MOST_PIXELS = 500_000_000;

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
