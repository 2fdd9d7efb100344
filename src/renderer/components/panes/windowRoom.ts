import { ref, watch } from "vue";
import type { Bounds, Display } from "../../../bridge/geometry.ts";
import { ipcCall, ipcInvoke, ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";
import { defaultValue } from "../../../common/layout.ts";
import { ownWindow } from "../topBar/ownWindow.ts";

interface Room {
  /** By so much the window is wider than people have made it. */
  width: number;
  /** Near the edge of the screen it had to step aside. */
  step?: { from: number; to: number };
}

/** What a window manager has not done after this time it will not do. */
const RESIZED_WITHIN_MS = 500;

let lent: Room = { width: 0 };
let wanted = 0;
let served = 0;
let isServing = false;

/** The window is about to change its width: what stands in it already keeps its own meanwhile. */
export const isMakingRoom = ref(false);

/**
 * The main window gets wider by so much, and later gives back what it got. One that fills the screen stays, and follows
 * when it no longer does.
 */
export function askForRoom(width: number): void {
  wanted = width;
  serve();
}

/** The window gets another size for another reason. */
export function forgetRoom(): void {
  lent = { width: 0 };
  wanted = 0;
  served = 0;
}

/** The main window as people have made it. */
export async function ownBounds(): Promise<Bounds> {
  const { width: room, step } = ownWindow.isLarge ? { width: 0 } : lent; // as it is when the host is asked
  const { x, y, width, height } = await ipcInvokeMainWindow("getBounds");
  const own = Math.max(width - room, Math.min(width, defaultValue.minWinWidth));
  return { x: x === step?.to ? step.from : x, y, width: own, height };
}

export const ownWidth = (): number => (ownWindow.isLarge ? innerWidth : innerWidth - lent.width);

watch(
  () => ownWindow.isLarge,
  async (isLarge) => {
    // It may not have shrunk yet.
    if (!isLarge && innerWidth >= screen.availWidth) await resized();
    serve();
  },
);

async function serve(): Promise<void> {
  if (isServing) return;
  isServing = true;
  while (served !== wanted && !ownWindow.isLarge) await change(wanted);
  isServing = false;
}

async function change(room: number): Promise<void> {
  isMakingRoom.value = true;
  const own = await ownBounds();
  const { workArea } = await displayOf(own);
  const width = Math.max(own.width, Math.min(own.width + room, workArea.width));
  const x = Math.min(own.x, Math.max(workArea.x + workArea.width - width, workArea.x));
  served = room;
  lent = { width: width - own.width, step: room > 0 && x < own.x ? { from: own.x, to: x } : undefined };
  ipcInvoke("invoke_set_bounds_on_mult_displays", { ...own, width, x: room > 0 ? x : own.x });
  if (width !== innerWidth) await resized();
  isMakingRoom.value = false;
}

async function displayOf(bounds: Bounds): Promise<Display> {
  return (await ipcCall("invoke_screen", { getDisplayMatching: [bounds] })).getDisplayMatching;
}

function resized(): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      removeEventListener("resize", done);
      clearTimeout(timer);
      resolve();
    };
    const timer = setTimeout(done, RESIZED_WITHIN_MS);
    addEventListener("resize", done);
  });
}
