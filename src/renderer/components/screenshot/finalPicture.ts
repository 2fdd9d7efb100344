import type { Bounds, Point } from "../../../bridge/geometry.ts";

interface Layers {
  /** The picture of the screen, and the drawing above the selected part. */
  ground: HTMLCanvasElement;
  drawing?: HTMLCanvasElement | null;
  notes: HTMLElement[];
}

/** A PNG of a part of the screen with everything drawn on it. `part` is in pixels, so that nothing is scaled. */
export async function composePicture(layers: Layers, part: Bounds, scale: number): Promise<Blob> {
  const { ground, drawing, notes } = layers;
  const canvas = new OffscreenCanvas(part.width, part.height);
  const pen = canvas.getContext("2d")!;
  pen.drawImage(ground, -part.x, -part.y);
  if (drawing) pen.drawImage(drawing, 0, 0);
  const { left, top } = ground.getBoundingClientRect();
  const corner = { x: left + part.x / scale, y: top + part.y / scale };
  for (const note of notes) drawText(pen, note, corner, scale);
  return canvas.convertToBlob();
}

/** Draws each line as the page has wrapped it. */
function drawText(pen: OffscreenCanvasRenderingContext2D, note: HTMLElement, corner: Point, scale: number): void {
  const { color, fontSize, fontWeight, fontFamily } = getComputedStyle(note);
  pen.font = `${fontWeight} ${Number.parseFloat(fontSize) * scale}px ${fontFamily}`;
  pen.fillStyle = color;
  const { fontBoundingBoxAscent } = pen.measureText("");
  for (const { text, x, y } of linesOf(note)) {
    pen.fillText(text, (x - corner.x) * scale, (y - corner.y) * scale + fontBoundingBoxAscent);
  }
}

function linesOf(note: HTMLElement): (Point & { text: string })[] {
  const lines: (Point & { text: string })[] = [];
  const range = document.createRange();
  for (const node of note.childNodes) {
    if (!(node instanceof Text)) continue;
    for (const { segment, index } of new Intl.Segmenter().segment(node.data)) {
      range.setStart(node, index);
      range.setEnd(node, index + segment.length);
      const [place] = range.getClientRects();
      if (!place || segment === "\n") continue;
      const line = lines.at(-1);
      if (!line || place.top > line.y + place.height / 2) lines.push({ text: segment, x: place.left, y: place.top });
      else {
        line.text += segment;
        line.x = Math.min(line.x, place.left);
      }
    }
  }
  return lines;
}
