import { ref } from "vue";
import { request } from "../../bridge/ipcBridge.ts";
import { localPicture } from "./localPicture.ts";

/** False without a map service: then places are shown by title and address. */
export const hasMaps = ref(false);

let isAsked = false;

/** Asks the engine once for each page. */
export async function lookForMaps(): Promise<void> {
  if (isAsked) return;
  isAsked = true;
  const { code, data } = await request("setting/hasMaps");
  hasMaps.value = code === 0 && data.hasMaps;
  isAsked = code === 0;
}

export async function mapPicture(zoom: number, x: number, y: number): Promise<string | undefined> {
  const { code, data } = await request("setting/getMapPicture", { zoom, x, y });
  return code === 0 ? localPicture(data.path) : undefined;
}
