import type { Bounds, Point } from "../../../bridge/geometry.ts";

export type ShapeKind = "rectangle" | "ellipse" | "arrow" | "curve" | "mosaic";
export type Tool = ShapeKind | "text";
export type Thickness = 3 | 5 | 7;

/** One movement of the pointer, measured from the corner of the selection in units of the page. */
export interface Stroke {
  kind: ShapeKind;
  colour: string;
  thickness: Thickness;
  /** The whole path for pen and mosaic, only both ends for other tools. */
  points: Point[];
}

export const isPath = (kind: ShapeKind): boolean => kind === "curve" || kind === "mosaic";

type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** `scale`: pixels for each unit. `mosaic`: the selection in large squares. */
export function drawStrokes(pen: Pen, strokes: Stroke[], scale: number, mosaic?: CanvasImageSource): void {
  // The mosaic lies below everything else, because other strokes may explain it.
  const isMosaic = ({ kind }: Stroke) => kind === "mosaic";
  for (const stroke of [...strokes.filter(isMosaic), ...strokes.filter((stroke) => !isMosaic(stroke))]) {
    const points = stroke.points.map(({ x, y }) => ({ x: x * scale, y: y * scale }));
    const [start, end = start] = [points[0], points.at(-1)];
    if (!start || !end || (points.length < 2 && !isPath(stroke.kind))) continue;
    pen.lineWidth = stroke.thickness * scale;
    pen.strokeStyle = pen.fillStyle = stroke.colour;
    pen.lineCap = "butt";
    pen.lineJoin = "miter";
    pen.beginPath();
    if (stroke.kind === "rectangle") pen.rect(start.x, start.y, end.x - start.x, end.y - start.y);
    else if (stroke.kind === "ellipse") addEllipse(pen, start, end);
    else if (stroke.kind === "arrow") {
      addArrow(pen, stroke, scale);
      pen.fill();
      continue;
    } else {
      pen.lineCap = pen.lineJoin = "round";
      pen.lineWidth = 2 * scale * (stroke.kind === "mosaic" ? MOSAIC_RADIUS[stroke.thickness] : penRadius(stroke));
      if (stroke.kind === "mosaic") pen.strokeStyle = (mosaic && pen.createPattern(mosaic, "no-repeat")) ?? "black";
      for (const { x, y } of points) pen.lineTo(x, y);
      if (points.length === 1) pen.lineTo(start.x + 0.01, start.y); // a dot
    }
    pen.stroke();
  }
}

export const MOSAIC_RADIUS: Record<Thickness, number> = { 3: 15, 5: 18, 7: 20 };
const penRadius = ({ thickness }: Stroke) => Math.ceil(thickness / 3);

function addEllipse(pen: Pen, start: Point, end: Point): void {
  const [width, height] = [Math.abs(end.x - start.x), Math.abs(end.y - start.y)];
  pen.ellipse((start.x + end.x) / 2, (start.y + end.y) / 2, width / 2, height / 2, 0, 0, 2 * Math.PI);
}

/** The least distance of the tip from the start, so that short arrows stay visible. */
const TIP_AWAY = 12.5;
const HALF_ANGLE = Math.PI / 6;

/** The arrow begins with a point and widens up to its head. */
function addArrow(pen: Pen, { points, thickness }: Stroke, scale: number): void {
  const [start, end] = [points[0]!, points.at(-1)!];
  const away = (from: number, to: number) => (to + (to - from < 2 * TIP_AWAY ? TIP_AWAY : 0)) * scale;
  const tail = { x: start.x * scale, y: start.y * scale };
  const tip = { x: away(start.x, end.x), y: away(start.y, end.y) };
  const angle = Math.atan2(tip.y - tail.y, tip.x - tail.x);
  const side = headSide(Math.hypot(tip.x - tail.x, tip.y - tail.y), thickness, scale);
  const corner = (turn: number): Point => ({
    x: tip.x - side * Math.cos(angle + turn),
    y: tip.y - side * Math.sin(angle + turn),
  });
  const [left, right] = [corner(-HALF_ANGLE), corner(HALF_ANGLE)];
  const mixed = (a: Point, b: Point, part: number) => ({ x: a.x + (b.x - a.x) * part, y: a.y + (b.y - a.y) * part });
  for (const { x, y } of [tail, mixed(left, right, 1 / 4), left, tip, right, mixed(right, left, 1 / 4)]) {
    pen.lineTo(x, y);
  }
  pen.closePath();
}

const LARGEST_SIDE: Record<Thickness, number> = { 3: 12.5, 5: 25, 7: 50 };

/** The size of the head, in four steps for longer arrows. */
export function headSide(length: number, thickness: Thickness, scale: number): number {
  const largest = LARGEST_SIDE[thickness] * scale;
  const step = (length * 3) / thickness;
  if (step < 50) return 12.5;
  if (step < 150) return Math.min(largest, 25);
  return step < 250 ? Math.min(largest, 50) : largest;
}

/** The side of the squares, each of which has one colour. */
const SQUARE = 10;

/** A part of the picture in which nothing can be read any more. */
export function makeMosaic(picture: HTMLCanvasElement, { x, y, width, height }: Bounds, scale: number) {
  const mosaic = new OffscreenCanvas(width, height);
  const pen = mosaic.getContext("2d", { willReadFrequently: true })!;
  pen.drawImage(picture, -x, -y);
  const pixels = pen.getImageData(0, 0, width, height).data;
  const side = Math.round(SQUARE * scale);
  for (let top = 0; top < height; top += side) {
    for (let left = 0; left < width; left += side) {
      const [red, green, blue] = pixels.subarray((top * width + left) * 4);
      pen.fillStyle = `rgb(${red} ${green} ${blue})`;
      pen.fillRect(left, top, side, side);
    }
  }
  return mosaic;
}
