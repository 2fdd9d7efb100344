import { setTimeout as sleep } from "node:timers/promises";
import type { XClient } from "x11";
import type { Bounds, Edges, Point, Size } from "../bridge/geometry.ts";
import { ask, type XWindow } from "./xConnection.ts";

const LEFT_BUTTON = 256;
const POINTER_STEP_MS = 7;
/** Pushed together further, a window would have no title bar left to get hold of. */
const STILL_HANDY: Size = { width: 240, height: 120 };

interface Pointer extends Point {
  isHeld: boolean;
}

interface Drag {
  start: Bounds;
  /** Where in the window the pointer has taken hold. */
  held: Point;
  /** Without them the whole window moves. */
  edges?: Edges;
  minimum?: Size;
}

export async function readPointer(x: XClient, root: XWindow): Promise<Pointer> {
  const { rootX, rootY, keyMask } = await ask<{ rootX: number; rootY: number; keyMask: number }>((reply) =>
    x.QueryPointer(root, reply),
  );
  return { x: rootX, y: rootY, isHeld: (keyMask & LEFT_BUTTON) !== 0 };
}

/** Where the window belongs, step by step, until the button is up. */
export async function* draggedBounds(
  read: () => Promise<Pointer>,
  { start, held, edges, minimum }: Drag,
): AsyncGenerator<Partial<Bounds>> {
  const smallest = minimum ?? {
    width: Math.min(start.width, STILL_HANDY.width),
    height: Math.min(start.height, STILL_HANDY.height),
  };
  // A click that is over by now moves nothing, wherever the pointer has gone since.
  for (let pointer = await read(); pointer.isHeld; await sleep(POINTER_STEP_MS)) {
    pointer = await read();
    const by = { x: pointer.x - start.x - held.x, y: pointer.y - start.y - held.y };
    yield edges ? stretch(start, edges, by, smallest) : { x: start.x + by.x, y: start.y + by.y };
  }
}

/** The side opposite a pulled edge stays where it is, also when the window reaches its smallest size. */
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
