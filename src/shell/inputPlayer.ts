/**
 * Plays on this display what somebody does from afar: a process of its own, which is told each list in a line. However
 * the client ends, its lines end too, and then nothing stays held down.
 */
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import type { XTest } from "x11";
import type { Bounds, Point, Size } from "../bridge/geometry.ts";
import type { RemoteOperation } from "../bridge/media.ts";
import { KEY_TYPE, MOUSE_TYPE, OPERATION_TYPE } from "../common/codes/remote.ts";
import { isModifier, type KeyboardState, placeOfKey } from "./keyPlaces.ts";
import { monitorsOf } from "./monitors.ts";
import { ask, connectToDisplay } from "./xConnection.ts";

/** Without a list everything is let go. */
export interface PlayerLine {
  operations?: RemoteOperation[];
  /** In which their positions count. */
  picture?: Size;
}

/**
 * A held key that nothing more is heard of comes up before the display begins to repeat it: when the connection is lost,
 * it would delete a whole text. The other side repeats what is held there.
 */
const KEY_HELD_FOR_MS = 250;
/** A click gives the keys to another window, which takes the desktop a moment: the first letter would go astray. */
const KEYS_FOLLOW_CLICK_WITHIN_MS = 100;
const WHEEL_STEP = 120;
const NUM_LOCK = 16;
const [LEFT, MIDDLE, RIGHT, UP, DOWN] = [1, 2, 3, 4, 5];
const BUTTONS: Record<number, [button: number, isDown: boolean]> = {
  [MOUSE_TYPE.LeftButtonDown]: [LEFT, true],
  [MOUSE_TYPE.LeftButtonUp]: [LEFT, false],
  [MOUSE_TYPE.MiddleButtonDown]: [MIDDLE, true],
  [MOUSE_TYPE.MiddleButtonUp]: [MIDDLE, false],
  [MOUSE_TYPE.RightButtonDown]: [RIGHT, true],
  [MOUSE_TYPE.RightButtonUp]: [RIGHT, false],
};

const display = await connectToDisplay();
const { client: x, screen, min_keycode: first, max_keycode: last } = display;
const root = screen[0]?.root ?? 0;
const device = await ask<XTest>((reply) => x.require("xtest", reply));

const heldButtons = new Set<number>();
/** By the code that the other side knows the key by: the layout may change before it comes up. */
const heldKeys = new Map<number, { place: number; timer?: NodeJS.Timeout }>();
let turned = 0;
let clickedAt = Number.NEGATIVE_INFINITY;

const play = (type: number, detail: number, { x, y }: Point = { x: 0, y: 0 }) =>
  device.FakeInput(type, detail, 0, 0, x, y);

function moveTo({ xPos, yPos }: { xPos: number; yPos: number }, picture: Size, area: Bounds): void {
  // The outermost points of the picture are those of the screen.
  const on = (at: number, drawn: number, real: number) => Math.round((at * (real - 1)) / Math.max(1, drawn - 1));
  const place = { x: area.x + on(xPos, picture.width, area.width), y: area.y + on(yPos, picture.height, area.height) };
  play(device.MotionNotify, 0, place);
}

function press(button: number, isDown: boolean): void {
  if (heldButtons.has(button) === isDown) return;
  play(isDown ? device.ButtonPress : device.ButtonRelease, button);
  clickedAt = performance.now();
  if (isDown) heldButtons.add(button);
  else heldButtons.delete(button);
}

/** Finely turned wheels come to a step after a while. */
function turn(by: number): void {
  turned = Math.sign(by) === Math.sign(turned) ? turned + by : by;
  for (; Math.abs(turned) >= WHEEL_STEP; turned -= Math.sign(turned) * WHEEL_STEP) {
    const button = turned > 0 ? DOWN : UP;
    play(device.ButtonPress, button);
    play(device.ButtonRelease, button);
  }
}

function release(keyCode: number): void {
  const held = heldKeys.get(keyCode);
  if (!held) return;
  clearTimeout(held.timer);
  heldKeys.delete(keyCode);
  play(device.KeyRelease, held.place);
}

function hold(keyCode: number, place: number | undefined): void {
  if (place === undefined) return;
  const isHeldLong = isModifier(keyCode);
  if (isHeldLong && heldKeys.has(keyCode)) return;
  release(keyCode);
  play(device.KeyPress, place);
  const timer = isHeldLong ? undefined : setTimeout(release, KEY_HELD_FOR_MS, keyCode);
  heldKeys.set(keyCode, { place, timer });
}

function letGo(): void {
  for (const button of heldButtons) press(button, false);
  for (const keyCode of heldKeys.keys()) release(keyCode);
}

/** Both may have changed since the last list. */
async function readKeyboard() {
  const [symbols, { keyMask }] = await Promise.all([
    ask<number[][]>((reply) => x.GetKeyboardMapping(first, last - first + 1, reply)),
    ask<{ keyMask: number }>((reply) => x.QueryPointer(root, reply)),
  ]);
  const state: KeyboardState = { layout: (keyMask >> 13) & 1, hasNumLock: (keyMask & NUM_LOCK) !== 0 };
  return { keys: { first, symbols }, state };
}

/** The other side is shown the first one. */
async function readArea(): Promise<Bounds> {
  const [{ bounds } = { bounds: { x: 0, y: 0, width: 1, height: 1 } }] = await monitorsOf(display);
  return bounds;
}

async function obey({ operations, picture }: PlayerLine): Promise<void> {
  if (!operations || !picture) return letGo();
  const [{ keys, state }, area] = await Promise.all([readKeyboard(), readArea()]);
  for (const operation of operations) {
    if (operation.opType === OPERATION_TYPE.key) {
      const { keyOp, keyCode } = operation;
      const wait = clickedAt + KEYS_FOLLOW_CLICK_WITHIN_MS - performance.now();
      if (wait > 0) await sleep(wait);
      if (keyOp === KEY_TYPE.UP) release(keyCode);
      else hold(keyCode, placeOfKey(keyCode, keys, state));
    } else {
      const { mouseOp, wheelData = 0 } = operation;
      moveTo(operation, picture, area);
      if (mouseOp === MOUSE_TYPE.Wheel) turn(wheelData);
      const button = BUTTONS[mouseOp];
      if (button) press(...button);
    }
  }
}

// A terminal ends all processes of a client together: this one is the last.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => {});

for await (const line of createInterface({ input: process.stdin })) await obey(JSON.parse(line));
letGo();
await readArea(); // answered after that
process.exit();
