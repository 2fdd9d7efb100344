import { ref, watch } from "vue";
import type { Bounds, Display } from "../../../bridge/geometry.ts";
import { ipcCall, ipcInvoke, ipcInvokeMainWindow } from "../../../bridge/pageHelpers.ts";
import { defaultValue } from "../../../common/layout.ts";
import { ownWindow } from "../topBar/ownWindow.ts";

interface AddedWidth {
  /** How much wider the window is than the person has made it. */
  width: number;
  /** The window was moved from one x to the other, because it was near the edge of the screen. */
  step?: { from: number; to: number };
}

/** A window manager that has not resized the window by then has refused to. */
const RESIZED_WITHIN_MS = 500;

let added: AddedWidth = { width: 0 };
let wanted = 0;
let served = 0;
let isServing = false;

/** True while the window is changing its width. Its contents keep their own width until then. */
export const isChangingWidth = ref(false);

/**
 * Makes the main window wider by this much, and later gives the width back. A maximised window stays as it is until it
 * is restored.
 */
export function widenWindow(width: number): void {
  wanted = width;
  serve();
}

/** Called when the window is resized for another reason. */
export function forgetWidening(): void {
  added = { width: 0 };
  wanted = 0;
  served = 0;
}

/** The bounds that the person has given the main window. */
export async function ownBounds(): Promise<Bounds> {
  // read when the host is asked, because it may change
  const { width: extra, step } = ownWindow.isLarge ? { width: 0 } : added;
  const { x, y, width, height } = await ipcInvokeMainWindow("getBounds");
  const own = Math.max(width - extra, Math.min(width, defaultValue.minWinWidth));
  return { x: x === step?.to ? step.from : x, y, width: own, height };
}

export const ownWidth = (): number => (ownWindow.isLarge ? innerWidth : innerWidth - added.width);

watch(
  () => ownWindow.isLarge,
  async (isLarge) => {
    // The window may not have its smaller size yet.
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

async function change(extra: number): Promise<void> {
  isChangingWidth.value = true;
  const own = await ownBounds();
  const { workArea } = await displayOf(own);
  const width = Math.max(own.width, Math.min(own.width + extra, workArea.width));
  const x = Math.min(own.x, Math.max(workArea.x + workArea.width - width, workArea.x));
  served = extra;
  added = { width: width - own.width, step: extra > 0 && x < own.x ? { from: own.x, to: x } : undefined };
  ipcInvoke("invoke_set_bounds_on_mult_displays", { ...own, width, x: extra > 0 ? x : own.x });
  if (width !== innerWidth) await resized();
  isChangingWidth.value = false;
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
