export interface Framing {
  /** 1 shows the whole of the shorter side. */
  zoom: number;
  /** The middle of the frame, as parts of the picture's width and height. */
  x: number;
  y: number;
}

/** The square that the frame shows, in the picture's own pixels. It never leaves the picture. */
export function framedPart(width: number, height: number, { zoom, x, y }: Framing) {
  const side = Math.min(width, height) / zoom;
  const begin = (middle: number, length: number) => Math.min(Math.max(middle * length - side / 2, 0), length - side);
  return { side, left: begin(x, width), top: begin(y, height) };
}
