import { RecentMap } from "./recentMap.ts";

/** Each picture keeps its file in memory. Files above 3 MB are shown by their thumbnails. */
const KEPT = 30;

const pictures = new RecentMap<string, HTMLImageElement>(KEPT);

/**
 * Keeps a reference to a picture. Without one it would be decoded again when its chat is opened again, and the browser
 * also keeps the pixels of earlier decodings, up to hundreds of megabytes.
 */
export function keepDecoded(address: string): void {
  pictures.set(address, pictures.get(address) ?? Object.assign(new Image(), { src: address }));
}

export const isKeptDecoded = (address: string): boolean => pictures.has(address);

export function forgetDecodedPictures(): void {
  pictures.clear();
}
