/*
 * Hashes a text with SHA-256 and uses nine of its bytes to choose colours and positions for an SVG
 * of sky, sun and two hills, so nothing has to be stored.
 */
import { createHash } from "node:crypto";

const SKIES = [
  ["#f6c9a0", "#f4e3cf"],
  ["#2b3a5e", "#6f7fae"],
  ["#bfe0ea", "#eef6f4"],
  ["#f2b8b5", "#fbe9dd"],
  ["#a9c9a4", "#eaf1d8"],
  ["#c7bfe6", "#f1ecf8"],
] as const;
const HILLS = [
  ["#6c86a8", "#3f5a7d"],
  ["#3d4d78", "#1f2a45"],
  ["#6fa29a", "#3c6f6a"],
  ["#a8707a", "#6f4452"],
  ["#6d9160", "#3f6440"],
  ["#8877b0", "#544a7c"],
] as const;

/** A small picture for a person: the same text always gives the same one. */
export function drawLandscape(seed: string): string {
  const bytes = createHash("sha256").update(seed).digest();
  // Gives 0 to range - 1: with range 6, byte 200 gives 2. A changed range or palette length alters
  // existing pictures.
  const pick = (place: number, range: number) => bytes[place]! % range;
  const [top, bottom] = SKIES[pick(0, SKIES.length)]!;
  const [far, near] = HILLS[pick(1, HILLS.length)]!;
  const sun = `cx="${8 + pick(2, 25)}" cy="${7 + pick(3, 9)}" r="${3 + pick(4, 4)}"`;
  // The far ridge ends at x = 40 for any peak: with 7, 7 + 8 + 6 + 19 = 40.
  const [peak, height, shore, swell] = [7 + pick(5, 14), 12 + pick(6, 8), 27 + pick(7, 6), 3 + pick(8, 6)];
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160" viewBox="0 0 40 40">',
    `<linearGradient id="g" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>`,
    `<path fill="url(#g)" d="M0 0h40v40H0z"/><circle ${sun} fill="#fff6df"/>`,
    `<path fill="${far}" d="M0 29 ${peak} ${height}l8 9 6-6 ${26 - peak} 14V40H0z"/>`,
    `<path fill="${near}" d="M0 ${shore}c9-${swell} 15-4 21 0s12 3 19-${swell}V40H0z"/></svg>`,
  ].join("");
}
