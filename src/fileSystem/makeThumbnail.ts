/** A process of its own: pictures come from other people, and one that breaks the decoder must not end the client. */
import sharp from "sharp";
import type { ThumbnailSize } from "./thumbnails.ts";

const [source, target, size] = process.argv.slice(2) as [string, string, ThumbnailSize];

/** More would take the memory of the whole machine. */
const MOST_PIXELS = 500_000_000;

const picture = sharp(source, { autoOrient: true, failOn: "error", limitInputPixels: MOST_PIXELS });
const room = { fit: "inside", withoutEnlargement: true } as const;

// Twice what a chat shows, for screens with small pixels.
if (size === "card") await picture.resize(2400, 600, room).webp({ quality: 85 }).toFile(target);
// Enough to look at details. The browser decodes no more of this format than it shows.
else await picture.resize(6000, 6000, room).flatten({ background: "white" }).jpeg({ quality: 90 }).toFile(target);
