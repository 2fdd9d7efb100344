import type { Size } from "../../../../bridge/geometry.ts";

const LARGEST_HEIGHT = 300;
const SHARE_OF_ROW = 0.7;
const ROW_PADDING = 40;

/** What a picture takes before it is there, so that nothing moves when it comes. 0 x 0: its sender did not say. */
export function pictureSize({ width = 0, height = 0 }: Partial<Size>, columnWidth: number): Size {
  if (!width || !height) return { width: LARGEST_HEIGHT, height: LARGEST_HEIGHT };
  const widest = SHARE_OF_ROW * (columnWidth - ROW_PADDING);
  const scale = Math.min(1, LARGEST_HEIGHT / height, columnWidth ? widest / width : 1);
  return { width: width * scale, height: height * scale };
}
