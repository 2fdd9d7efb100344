/** A process of its own: pictures come from other people, and one that breaks the decoder must not end the client. */
import sharp from "sharp";

const [source, target] = process.argv.slice(2);

// Twice what a chat shows, for screens with small pixels.
await sharp(source, { autoOrient: true, failOn: "error" })
  .resize(2400, 600, { fit: "inside", withoutEnlargement: true })
  .webp({ quality: 85 })
  .toFile(target!);
