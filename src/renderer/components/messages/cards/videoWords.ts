import type { Size } from "../../../../bridge/geometry.ts";
import type { PageMessage } from "../../../../bridge/pageMessage.ts";

const USUAL: Size = { width: 150, height: 86 };
const SHARE_IN_HISTORIES = 0.9;

/** The size of a video's preview before it is loaded, so that nothing moves afterwards. */
export function videoSize(message: Partial<PageMessage>, isInHistory = false): Size {
  const { videoWidth, videoHeight, msgItemWidth, msgItemHeight } = message;
  const isKnown = Boolean(videoWidth || videoHeight);
  const share = isInHistory ? SHARE_IN_HISTORIES : 1;
  return {
    width: ((isKnown && (msgItemWidth || videoWidth)) || USUAL.width) * share,
    height: ((isKnown && (msgItemHeight || videoHeight)) || USUAL.height) * share,
  };
}

/** For example "01:15", or "1:02:05" from an hour on. */
export function durationOf(seconds = 0): string {
  const two = (value: number) => String(Math.floor(value)).padStart(2, "0");
  const hours = Math.floor(seconds / 3600);
  return `${hours ? `${hours}:` : ""}${two((seconds / 60) % 60)}:${two(seconds % 60)}`;
}
