import { localPicture } from "./localPicture.ts";

const FOCUSED_WITHIN_MS = 1000;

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

/** As PNG, which every program takes. Fails for what is no picture of the client's own folder. */
export async function copyPicture(fileAddress: string): Promise<void> {
  const answer = await fetch(localPicture(fileAddress) ?? "");
  if (!answer.ok) throw new Error(`No picture: ${answer.status}`);
  const picture = await answer.blob();
  const png = picture.type === "image/png" ? picture : await asPng(picture);
  await focused();
  await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
}

async function asPng(picture: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext("2d")?.drawImage(bitmap, 0, 0);
  bitmap.close();
  return canvas.convertToBlob();
}
