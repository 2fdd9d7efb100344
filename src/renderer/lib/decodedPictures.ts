import { RecentMap } from "./recentMap.ts";

/** Each holds its file in memory. Files above 3 MB are shown by their thumbnails. */
const KEPT = 30;

const pictures = new RecentMap<string, HTMLImageElement>(KEPT);

/**
 * A picture that no element holds is read and decoded anew when its chat is opened again, and the browser keeps the
 * pixels of each earlier time too, up to hundreds of megabytes.
 */
export function keepDecoded(address: string): void {
  pictures.set(address, pictures.get(address) ?? Object.assign(new Image(), { src: address }));
}

export const isKeptDecoded = (address: string): boolean => pictures.has(address);

export function forgetDecodedPictures(): void {
  pictures.clear();
}
