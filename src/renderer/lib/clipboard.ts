import { loadPicture } from "./localPicture.ts";

const FOCUSED_WITHIN_MS = 5000;

/** The browser lets only a focused page write. After a click in a menu the focus comes back with a short delay. */
function focused(): Promise<void> {
  if (document.hasFocus()) return Promise.resolve();
  return new Promise((resolve) => {
    addEventListener("focus", () => resolve(), { once: true });
    setTimeout(resolve, FOCUSED_WITHIN_MS);
  });
}

export async function copyText(text: string): Promise<void> {
  await focused();
  await navigator.clipboard.writeText(text);
}

/** PNG, because every program takes it. Rejects when the file is no picture. */
async function pngOf(path: string): Promise<Blob> {
  const picture = await loadPicture(path);
  const canvas = new OffscreenCanvas(picture.naturalWidth, picture.naturalHeight);
  canvas.getContext("2d")?.drawImage(picture, 0, 0);
  return canvas.convertToBlob();
}

export async function clipboardCopyImage(path: string): Promise<void> {
  const png = await pngOf(path);
  await focused();
  await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
}
