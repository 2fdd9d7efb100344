import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { LOCAL_PATH } from "../../common/wire.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";

/** Pages cannot open files. The host serves pictures of the client's folder under this address. */
export function localPicture(fileAddress: string | undefined): string | undefined {
  if (!fileAddress) return undefined;
  const path = relativeToAbsolute(fileAddress);
  return path.startsWith("/") ? LOCAL_PATH + path.split("/").map(encodeURIComponent).join("/") : undefined;
}

/** The address for sounds is made in the same way. */
export { localPicture as localSound };

/**
 * Loads a picture of any format, size and place: if the browser cannot show it, a copy is loaded. Rejects when it is no
 * picture.
 */
export async function loadPicture(fileAddress: string): Promise<HTMLImageElement> {
  return load(fileAddress).catch(async () =>
    load(await ipcInvoke("viewable_picture", relativeToAbsolute(fileAddress))),
  );
}

/** Loads it without decoding: pixels are read when it is drawn. */
function load(fileAddress: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error("The browser does not show this picture"));
    image.src = localPicture(fileAddress) ?? "";
  });
}
