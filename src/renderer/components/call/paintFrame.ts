import type { Pushes } from "../../../bridge/pushes.ts";

export type Frame = Pushes["voip/voipCaptureVideo"]["data"];

/** Incomplete frames are not painted. */
export function paintFrame(canvas: HTMLCanvasElement, { width, height, zoom, imageData }: Partial<Frame>): void {
  if (!width || !height || imageData?.length !== width * height * 4) return;
  // Setting the size clears the canvas, even if the size does not change.
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  canvas.style.zoom = String(zoom || 1);
  const { buffer, byteOffset } = imageData;
  const pixels = new ImageData(new Uint8ClampedArray(buffer as ArrayBuffer, byteOffset, imageData.length), width);
  canvas.getContext("2d")!.putImageData(pixels, 0, 0);
}

export function clearPicture(canvas: HTMLCanvasElement): void {
  canvas.getContext("2d")!.clearRect(0, 0, canvas.width, canvas.height);
}
