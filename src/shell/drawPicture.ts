/**
 * Prints the points of a picture in squares of the given sizes. It runs as a process of its own, because the decoder
 * would otherwise stay in the host's memory.
 */
import sharp from "sharp";

const [picture = "", ...sides] = process.argv.slice(2);

for (const side of sides.map(Number)) {
  const points = await sharp(picture, { density: 288 }).resize(side, side).ensureAlpha().raw().toBuffer();
  for (let at = 0; at < points.length; at += 4) {
    const [red = 0, green = 0, blue = 0, opacity = 0] = points.subarray(at, at + 4);
    points.set([opacity, red, green, blue], at);
  }
  process.stdout.write(points);
}
