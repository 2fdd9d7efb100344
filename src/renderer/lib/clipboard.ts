import { loadPicture } from "./localPicture.ts";

const FOCUSED_WITHIN_MS = 5000;

/** The browser lets only the page write that has the keys: a menu gives them back a moment after it was clicked. */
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

/** Which every program takes. Fails when it is no picture. */
export async function pngOf(path: string): Promise<Blob> {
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
