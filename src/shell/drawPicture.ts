/** Prints the points of a picture, in squares of these sides. A process of its own: the decoder would stay in the host's memory. */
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
