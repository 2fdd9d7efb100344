import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { LOCAL_PATH } from "../../common/wire.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";

/** Pages cannot open files. The host gives them the pictures that the client keeps, by this address. */
export function localPicture(fileAddress: string | undefined): string | undefined {
  if (!fileAddress) return undefined;
  const path = relativeToAbsolute(fileAddress);
  return path.startsWith("/") ? LOCAL_PATH + path.split("/").map(encodeURIComponent).join("/") : undefined;
}

/** Players get theirs by the same address. */
export { localPicture as localSound };

/** Whatever its format, size and place: what the browser does not take comes as a copy. Fails when it is no picture. */
export async function loadPicture(fileAddress: string): Promise<HTMLImageElement> {
  return load(fileAddress).catch(async () =>
    load(await ipcInvoke("viewable_picture", relativeToAbsolute(fileAddress))),
  );
}

/** Its pixels are read when it is drawn, and only as many as that needs. */
function load(fileAddress: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error("The browser does not show this picture"));
    image.src = localPicture(fileAddress) ?? "";
  });
}
