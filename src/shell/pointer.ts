import { setTimeout as sleep } from "node:timers/promises";
import type { XClient } from "x11";
import type { Bounds, Edges, Point, Size } from "../bridge/geometry.ts";
import { ask, type XWindow } from "./xConnection.ts";

const LEFT_BUTTON = 256;
const POINTER_STEP_MS = 7;
/** The smallest size to which a window can be reduced with the pointer, so that its title bar stays usable. */
const STILL_HANDY: Size = { width: 240, height: 120 };

interface Pointer extends Point {
  isHeld: boolean;
}

interface Drag {
  start: Bounds;
  /** The point of the window at which the pointer holds it. */
  held: Point;
  /** The edges that are moved. Without them the whole window moves. */
  edges?: Edges;
  minimum?: Size;
}

export async function readPointer(x: XClient, root: XWindow): Promise<Pointer> {
  const { rootX, rootY, keyMask } = await ask<{ rootX: number; rootY: number; keyMask: number }>((reply) =>
    x.QueryPointer(root, reply),
  );
  return { x: rootX, y: rootY, isHeld: (keyMask & LEFT_BUTTON) !== 0 };
}

/** The window's new bounds at each step, until the button is released. */
export async function* draggedBounds(
  read: () => Promise<Pointer>,
  { start, held, edges, minimum }: Drag,
): AsyncGenerator<Partial<Bounds>> {
  const smallest = minimum ?? {
    width: Math.min(start.width, STILL_HANDY.width),
    height: Math.min(start.height, STILL_HANDY.height),
  };
  // If the button is released already, the window does not move, even if the pointer has moved since.
  for (let pointer = await read(); pointer.isHeld; await sleep(POINTER_STEP_MS)) {
    pointer = await read();
    const by = { x: pointer.x - start.x - held.x, y: pointer.y - start.y - held.y };
    yield edges ? stretch(start, edges, by, smallest) : { x: start.x + by.x, y: start.y + by.y };
  }
}

/** The bounds when some edges are moved. The opposite edges stay in place, also when the smallest size is reached. */
function stretch(start: Bounds, edges: Edges, by: Point, smallest: Size): Bounds {
  const width = Math.max(smallest.width, start.width + (edges.right ? by.x : edges.left ? -by.x : 0));
  const height = Math.max(smallest.height, start.height + (edges.bottom ? by.y : edges.top ? -by.y : 0));
  return {
    x: edges.left ? start.x + start.width - width : start.x,
    y: edges.top ? start.y + start.height - height : start.y,
    width,
    height,
  };
}
