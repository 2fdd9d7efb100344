import type { Bounds, Display, Point } from "../bridge/geometry.ts";
import { defaultValue } from "../common/layout.ts";
import type { Shell, ShellWindow } from "../shell/types.ts";

/** How much of a window has to stay visible, so that it can be moved back. */
const VISIBLE_PART = 10;

type Given = { [Field in keyof Bounds]?: unknown };

export interface Placing {
  insideScreen?: boolean;
}

export type MultiDisplayTool = ReturnType<typeof createMultiDisplayTool>;

/** Places windows on the available displays. */
export function createMultiDisplayTool(
  shell: Pick<Shell, "getDisplayMatching" | "getDisplayNearestPoint" | "onDisplaysChange">,
) {
  function setBoundsInside(window: ShellWindow, bounds: Bounds, display?: Display): void {
    const whole = boundsWrap(bounds);
    window.setBounds(clampIntoWorkArea(whole, display ?? shell.getDisplayMatching(whole)));
  }

  function setPositionInside(window: ShellWindow, x: number, y: number, display?: Display): void {
    setBoundsInside(window, { ...window.getBounds(), x, y }, display);
  }

  function setSizeInside(window: ShellWindow, width: number, height: number, display?: Display): void {
    setBoundsInside(window, { ...window.getBounds(), width, height }, display);
  }

  /** The same point in the units of the window's new display, which may have another scale. */
  function pointOnItsDisplay(window: ShellWindow, point: Point): Point {
    const { x, y } = window.getBounds();
    return toDisplayCoordinates(point, shell.getDisplayNearestPoint({ x, y }), shell.getDisplayNearestPoint(point));
  }

  return {
    setBoundsInside,
    setPositionInside,
    setSizeInside,

    /** Places the window on the display of its upper left corner, even if most of it would lie on the next one. */
    setBoundsFromCorner(window: ShellWindow, bounds: Bounds): void {
      setBoundsInside(window, bounds, shell.getDisplayNearestPoint(bounds));
    },

    setBoundsOnMultDisplays(window: ShellWindow, bounds: Bounds, { insideScreen }: Placing = {}): void {
      const wanted = boundsWrap(bounds);
      if (insideScreen) setBoundsInside(window, wanted);
      else window.setBounds(boundsWrap({ ...wanted, ...pointOnItsDisplay(window, wanted) }));
    },

    setPositionOnMultDisplays(window: ShellWindow, x: number, y: number, { insideScreen }: Placing = {}): void {
      const wanted = boundsWrap({ ...window.getBounds(), x, y });
      const reachable = insideScreen ? clampIntoWorkArea(wanted, shell.getDisplayMatching(wanted)) : wanted;
      const point = pointOnItsDisplay(window, reachable);
      window.setPosition(Math.round(point.x), Math.round(point.y));
    },

    setSizeOnMultDisplays(window: ShellWindow, width: number, height: number): void {
      window.setSize(Math.round(width), Math.round(height));
    },

    /** Moves saved bounds back into view if their display is gone or smaller now. */
    getVisibleBounds(saved: Given): Partial<Bounds> {
      const known = boundsWrap(saved);
      if (known.x === undefined || known.y === undefined) return known;
      const bounds = { width: 0, height: 0, ...known } as Bounds;
      const display = shell.getDisplayMatching(bounds);
      return isSeen(bounds, display.bounds) ? known : { ...known, ...clampIntoWorkArea(bounds, display) };
    },

    /**
     * On a small display the minimum size of the window is reduced to what fits. The sign-in window is smaller in any
     * case.
     */
    onScaleFactor(window: ShellWindow): void {
      shell.onDisplaysChange(() => {
        if (window.isDestroyed()) return;
        const bounds = window.getBounds();
        const { workArea } = shell.getDisplayMatching(bounds);
        const width = Math.min(defaultValue.mainWinSize.width, workArea.width - VISIBLE_PART);
        const height = Math.min(defaultValue.mainWinSize.height, workArea.height - VISIBLE_PART);
        if (bounds.width >= width || bounds.height >= height) window.setMinimumSize(width, height);
      });
    },
  };
}

/** Rounds the values to whole numbers, and leaves out those that are no numbers. */
export function boundsWrap(bounds: Bounds): Bounds;
export function boundsWrap(bounds: Given): Partial<Bounds>;
export function boundsWrap(bounds: Given): Partial<Bounds> {
  const whole = Object.entries(bounds)
    .filter((entry): entry is [string, number] => typeof entry[1] === "number")
    .map(([field, value]) => [field, Math.round(value) + 0]);
  return Object.fromEntries(whole);
}

/** Moves the bounds into the work area. Bounds that are too large keep their upper left corner inside. */
export function clampIntoWorkArea(bounds: Bounds, { workArea }: Pick<Display, "workArea">): Bounds {
  const within = (start: number, length: number, from: number, room: number) =>
    Math.max(from, Math.min(start, from + room - length));
  return {
    ...bounds,
    x: within(bounds.x, bounds.width, workArea.x, workArea.width),
    y: within(bounds.y, bounds.height, workArea.y, workArea.height),
  };
}

type Place = Pick<Display, "bounds" | "scaleFactor">;

/**
 * Converts a point that was counted in the units of the neighbouring display to those of the display on which it lies.
 * Their scales may differ.
 */
export function toDisplayCoordinates(point: Point, { bounds: from, scaleFactor }: Place, to: Place): Point {
  const target = to.bounds;
  const k = to.scaleFactor / scaleFactor;
  const along = { x: from.x + (point.x - target.x) * k, y: from.y + (point.y - target.y) * k };
  if (k === 1) return { x: point.x, y: point.y };
  if (target.x === from.x + from.width) return { x: along.x + from.width, y: along.y };
  if (target.y === from.y - target.height) return { x: along.x, y: from.y + (point.y - from.y) * k };
  if (target.x === from.x - target.width) return { x: along.x - target.width * k, y: along.y };
  if (target.y === from.y + from.height) return { x: along.x, y: along.y + from.height };
  return { x: point.x, y: point.y };
}

function isSeen(window: Bounds, display: Bounds): boolean {
  const overlaps = (start: number, length: number, from: number, room: number) =>
    start + VISIBLE_PART <= from + room && start + length - VISIBLE_PART >= from;
  return (
    overlaps(window.x, window.width, display.x, display.width) &&
    overlaps(window.y, window.height, display.y, display.height)
  );
}
