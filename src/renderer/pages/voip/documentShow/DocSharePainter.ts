/*
 * Paints what members draw over a shared document and lets it fade. The map of strokes is the only
 * record: each change clears the canvas and paints it again from there. A completed stroke rests
 * for SHOWN_MS and then fades frame by frame. The fading holds the stroke object it began with and
 * stops once the map has another one, or none, for that member.
 */
import type { DocumentStroke } from "../../../../bridge/commands/calls.ts";
import type { UserId } from "../../../../bridge/ids.ts";

type Line = DocumentStroke["lines"][number];

interface Stroke {
  line: Line;
  /** In percent. */
  opacity: number;
  rest?: ReturnType<typeof setTimeout>;
}

export interface Place {
  x: number;
  y: number;
}

/** Positions of strokes are in such parts of the page, so that they fit every size. */
export const PAGE_UNITS = 10_000;

const SHOWN_MS = 2000;
const FADING_MS = 200;
const DOT = 4;
/**
 * In pixels. The head of an arrow alone reaches back about 28 pixels, so shorter lines are drawn
 * plainly.
 */
const SHORT = 35;
const HEAD = { length: 30, angle: (20 * Math.PI) / 180 } as const;

/** Draws the latest stroke of each member above the page. */
export class DocSharePainter {
  readonly #strokes = new Map<UserId, Stroke>();
  #context?: CanvasRenderingContext2D;

  /**
   * Without a canvas, strokes are still stored and timed; those left in the map are painted as
   * soon as one is bound.
   */
  bindContext(surface: HTMLCanvasElement | null): void {
    this.#context = surface?.getContext("2d") ?? undefined;
    this.drawLines();
  }

  draw(member: UserId, { lines, complete }: Pick<DocumentStroke, "lines" | "complete">): void {
    for (const line of lines) {
      clearTimeout(this.#strokes.get(member)?.rest);
      this.#strokes.set(member, { line, opacity: 100 });
    }
    // Looked up after the loop, because a message without lines can still complete the stroke that
    // an earlier one has stored.
    const stroke = this.#strokes.get(member);
    if (complete && stroke) stroke.rest = setTimeout(() => this.#disappearLine(member, stroke), SHOWN_MS);
    this.drawLines();
  }

  clear(): void {
    for (const { rest } of this.#strokes.values()) clearTimeout(rest);
    this.#strokes.clear();
    this.drawLines();
  }

  drawLines(): void {
    const context = this.#context;
    if (!context) return;
    const { width, height } = context.canvas;
    context.clearRect(0, 0, width, height);
    // On a canvas 800 pixels wide, an x of 2500 becomes 2500 * 800 / 10000 = 200.
    const place = ({ x, y }: Place) => ({
      x: Math.trunc((x * width) / PAGE_UNITS),
      y: Math.trunc((y * height) / PAGE_UNITS),
    });
    for (const { line, opacity } of this.#strokes.values()) {
      context.globalAlpha = opacity / 100;
      drawLine(context, place(line.start), place(line.end));
    }
  }

  #disappearLine(member: UserId, stroke: Stroke): void {
    const begun = performance.now();
    const fade = () => {
      if (this.#strokes.get(member) !== stroke) return; // the member has continued to draw
      stroke.opacity = 100 - (100 * (performance.now() - begun)) / FADING_MS;
      // The stroke has to leave the map before the repaint: a canvas ignores a negative
      // globalAlpha and would keep the value set before.
      if (stroke.opacity > 0) requestAnimationFrame(fade);
      else this.#strokes.delete(member);
      this.drawLines();
    };
    fade();
  }
}

function drawLine(context: CanvasRenderingContext2D, start: Place, end: Place): void {
  const length = Math.hypot(end.x - start.x, end.y - start.y);
  context.fillStyle = context.strokeStyle = "#ff0000";
  context.beginPath();
  if (length === 0) {
    context.arc(start.x, start.y, DOT, 0, 2 * Math.PI);
    context.fill();
  } else if (length < SHORT) {
    context.lineWidth = 6;
    context.moveTo(start.x, start.y);
    context.lineTo(end.x, end.y);
    context.stroke();
  } else {
    // The first lineTo after beginPath only sets the starting point, and fill closes the outline.
    for (const { x, y } of arrow(start, end)) context.lineTo(x, y);
    context.fill();
  }
}

/** The corners of an arrow, which is thin at the start and has a head at the end. */
export function arrow(start: Place, end: Place): Place[] {
  // From (0, 0) to (100, 0), a is about (71.8, -10.3) and b (71.8, 10.3), so the shaft meets the
  // head at y = 5.1 and y = -5.1.
  const direction = Math.atan2(end.y - start.y, end.x - start.x);
  const corner = (angle: number) => ({
    x: end.x - HEAD.length * Math.cos(direction + angle),
    y: end.y - HEAD.length * Math.sin(direction + angle),
  });
  const between = (one: Place, other: Place) => ({ x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 });
  const a = corner(HEAD.angle);
  const b = corner(-HEAD.angle);
  const middle = between(a, b);
  return [start, between(b, middle), b, end, a, between(a, middle)];
}
