import type { Size } from "../../../bridge/geometry.ts";

/** Small stickers are enlarged to the first size, large ones reduced to the second. */
const SMALL = 90;
const LARGEST = 180;
const NEARLY_SQUARE = 30;

/** Fits a picture into a square. */
export function getImageScaleW(width: number, height: number, limit = 300): Size {
  const scale = Math.min(1, limit / Math.max(width, height));
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}

/** How large a sticker is shown. */
export function calculateEmotionSize(width: number, height: number): { msgItemWidth: number; msgItemHeight: number } {
  if (!width || !height) return { msgItemWidth: 0, msgItemHeight: 0 };
  const longer = Math.max(width, height);
  const scale = longerSideOf(width, height) / longer;
  return { msgItemWidth: width * scale, msgItemHeight: height * scale };
}

function longerSideOf(width: number, height: number): number {
  const longer = Math.max(width, height);
  const isNearlySquare = Math.min(width, height) < LARGEST && Math.abs(width - height) < NEARLY_SQUARE;
  if (isNearlySquare || longer <= SMALL) return longer;
  return longer > LARGEST ? LARGEST : Math.floor((1 - SMALL / longer) * SMALL + SMALL);
}
