import { LOCAL_PATH } from "../../common/wire.ts";
import { relativeToAbsolute } from "./filePathUtil.ts";

/** Pages cannot open files. The host gives them the pictures that the client keeps, by this address. */
export function localPicture(fileAddress: string | undefined): string | undefined {
  if (!fileAddress) return undefined;
  const path = relativeToAbsolute(fileAddress);
  return path.startsWith("/") ? LOCAL_PATH + path.split("/").map(encodeURIComponent).join("/") : undefined;
}
