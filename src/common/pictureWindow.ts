import type { Size } from "../bridge/geometry.ts";

const SCREEN_MARGIN: Size = { width: 120, height: 296 };
/** Title and tools. */
const BARS = 96;
const SMALLEST: Size = { width: 300, height: 400 };

/** The window for a picture in its own size, or as large as the display lets it be. */
export function getImgWindowSize(picture: Size, display: Size): Size {
  const room = {
    width: display.width - SCREEN_MARGIN.width,
    height: display.height - SCREEN_MARGIN.height,
  };
  const { width, height } = fitInto(room, picture);
  return {
    width: Math.trunc(Math.max(width, SMALLEST.width)),
    height: Math.trunc(Math.max(height, SMALLEST.height) + BARS),
  };
}

/** Never larger than it is. */
export function fitInto(room: Size, picture: Size): Size {
  const { width, height } = picture;
  if (width <= room.width && height <= room.height) return picture;
  const isTall = height * room.width > width * room.height;
  return isTall
    ? { width: (room.height * width) / height, height: room.height }
    : { width: room.width, height: (room.width * height) / width };
}
