import type { Bounds, Point } from "../bridge/geometry.ts";

const SIZE = { width: 315, height: 194 };
const MARGIN = 40;
const GAP = 10;

/**
 * The places of the notices that are shown, counted from the bottom. Several meetings can begin at the same time, and
 * their notices stand one above the other.
 */
const taken = new Set<number>();

export const meetingNotices = {
  open<Result>({ x, y, width, height }: Bounds, show: (place: Point, onClose: () => void) => Result): Result {
    const most = Math.floor((height - MARGIN) / (SIZE.height + GAP));
    const free = Array.from({ length: most }, (_, at) => at).find((at) => !taken.has(at)) ?? 0;
    taken.add(free);
    const place = {
      x: x + width - SIZE.width - MARGIN,
      y: y + height - MARGIN - SIZE.height - free * (SIZE.height + GAP),
    };
    return show(place, () => taken.delete(free));
  },
};
