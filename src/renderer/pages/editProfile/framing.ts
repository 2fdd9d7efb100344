export interface Framing {
  /** With 1, the frame is as large as the shorter side of the picture. */
  zoom: number;
  /** The middle of the frame, in fractions of the picture's width and height. */
  x: number;
  y: number;
}

/** The framed square in pixels of the picture. It never exceeds the picture. */
export function framedPart(width: number, height: number, { zoom, x, y }: Framing) {
  const side = Math.min(width, height) / zoom;
  const begin = (middle: number, length: number) => Math.min(Math.max(middle * length - side / 2, 0), length - side);
  return { side, left: begin(x, width), top: begin(y, height) };
}
