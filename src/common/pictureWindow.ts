import type { Size } from "../bridge/geometry.ts";

const SCREEN_MARGIN: Size = { width: 120, height: 296 };
/** Height of the title bar and the tool bar. */
const BARS = 96;
const SMALLEST: Size = { width: 300, height: 400 };

/** Size of the window for a picture in full size, as far as the display has room. */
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

/** Scales a picture down to fit. Smaller pictures keep their size. */
export function fitInto(room: Size, picture: Size): Size {
  const { width, height } = picture;
  if (width <= room.width && height <= room.height) return picture;
  const isTall = height * room.width > width * room.height;
  return isTall
    ? { width: (room.height * width) / height, height: room.height }
    : { width: room.width, height: (room.width * height) / width };
}
