import type { WebViewHandle } from "./webPage.ts";

const LARGEST_ICON = 64 * 1024;

/**
 * The page's own icon, fetched by the page: ours may load nothing from outside. Empty when there is none that can be had.
 */
export async function iconOf(view: WebViewHandle, address: string): Promise<string> {
  const icon = await view.run(`(${readPicture})(${JSON.stringify(address)}, ${LARGEST_ICON})`).catch(() => "");
  return typeof icon === "string" && icon.startsWith("data:image/") ? icon : "";
}

/** Runs in pages of strangers: it may use nothing from outside itself. */
async function readPicture(address: string, largest: number): Promise<string> {
  const picture = await (await fetch(address)).blob();
  if (picture.size > largest) return "";
  const reader = new FileReader();
  return new Promise((resolve) => {
    reader.onloadend = () => resolve(String(reader.result));
    reader.readAsDataURL(picture);
  });
}
