import { loadPicture } from "./localPicture.ts";

/** Other programs take it as a picture. Fails when it is none. */
export async function clipboardCopyImage(path: string): Promise<void> {
  const copied = new ClipboardItem({ "image/png": loadPicture(path).then(toPng) });
  await navigator.clipboard.write([copied]);
}

async function toPng(image: HTMLImageElement): Promise<Blob> {
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
  canvas.getContext("2d")!.drawImage(image, 0, 0);
  return canvas.convertToBlob({ type: "image/png" });
}
