import type { Size } from "../../../../bridge/geometry.ts";

const LARGEST_HEIGHT = 300;
const SHARE_OF_ROW = 0.7;
const ROW_PADDING = 40;

/**
 * The size of a picture before it is loaded, so that nothing moves afterwards. 0 x 0 if the message does not contain
 * it.
 */
export function pictureSize({ width = 0, height = 0 }: Partial<Size>, columnWidth: number): Size {
  if (!width || !height) return { width: LARGEST_HEIGHT, height: LARGEST_HEIGHT };
  const widest = SHARE_OF_ROW * (columnWidth - ROW_PADDING);
  const scale = Math.min(1, LARGEST_HEIGHT / height, columnWidth ? widest / width : 1);
  return { width: width * scale, height: height * scale };
}
