import type { WebViewHandle } from "./webPage.ts";

const LARGEST_ICON = 64 * 1024;

/**
 * The icon of a page. The foreign page loads it, because ours may not load anything from outside. Empty when that
 * fails.
 */
export async function iconOf(view: WebViewHandle, address: string): Promise<string> {
  const icon = await view.run(`(${readPicture})(${JSON.stringify(address)}, ${LARGEST_ICON})`).catch(() => "");
  return typeof icon === "string" && icon.startsWith("data:image/") ? icon : "";
}

/** Runs inside the foreign page, so it may not use anything defined outside. */
async function readPicture(address: string, largest: number): Promise<string> {
  const picture = await (await fetch(address)).blob();
  if (picture.size > largest) return "";
  const reader = new FileReader();
  return new Promise((resolve) => {
    reader.onloadend = () => resolve(String(reader.result));
    reader.readAsDataURL(picture);
  });
}
