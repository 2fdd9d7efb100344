/**
 * Repeats the pointer and keyboard input of a remote person on this display. It runs as a process of its own and reads
 * its orders line by line. When the client ends, for whatever reason, the lines end too, and all keys and buttons are
 * released.
 */
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import type { Bounds, Size } from "../bridge/geometry.ts";
import type { InputConsent, RemoteOperation } from "../bridge/media.ts";
import { KEY_TYPE, MOUSE_TYPE, OPERATION_TYPE } from "../common/codes/remote.ts";
import { isWayland } from "./desktopScreen.ts";
import { deviceOfPortal, deviceOfX, type InputDevice } from "./inputDevice.ts";
import { isModifier, type KeyboardState, placeOfKey } from "./keyPlaces.ts";
import { ask, connectToDisplay } from "./xConnection.ts";

/** One line of input. Without operations all keys and buttons are released. */
export interface PlayerLine {
  operations?: RemoteOperation[];
  /** The size of the picture that the remote person sees. Positions refer to it. */
  picture?: Size;
}

/**
 * A key is released after this time unless the remote side repeats it, which it does for keys that are held. It is
 * shorter than the delay after which the display repeats a key itself: with a lost connection a held Delete key would
 * remove a whole text.
 */
const KEY_HELD_FOR_MS = 250;
/**
 * The desktop needs this long to move the focus after it has heard of a click. Keys that come earlier wait, or the first
 * letter would go to the old window.
 */
const KEYS_FOLLOW_CLICK_WITHIN_MS = 100;
/** A busy window manager hears of clicks late. One that hangs delays the keys after a click by no more than this. */
const CLICK_HEARD_WITHIN_MS = 2000;
const CLICK_CHECKED_EVERY_MS = 10;
const WHEEL_STEP = 120;
const NUM_LOCK = 16;
/** In the pointer's state, the bits of the buttons follow this one. */
const BEFORE_BUTTONS = 128;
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
let device: InputDevice | undefined = isWayland() ? undefined : await deviceOfX(display);
/** Undefined until the person is asked. */
let consent: InputConsent | undefined;

const heldButtons = new Set<number>();
/**
 * The pressed keys, by the remote side's code. The local key is stored because the keyboard layout can change before
 * the release.
 */
const heldKeys = new Map<number, { place: number; timer?: NodeJS.Timeout }>();
let turned = 0;
/** The time of the last click, until a key has followed it. */
let clickedAt: number | undefined;

/**
 * Asks the person at this desktop once, when there is something to play. What comes until they have answered is lost:
 * played later, it would hit other things than were aimed at.
 */
async function askForDevice(): Promise<void> {
  if (consent) return;
  tell("asked");
  device = await deviceOfPortal(refuse).catch(() => undefined);
  if (device) tell("given");
  else refuse();
}

function refuse(): void {
  device = undefined;
  tell("refused");
}

function tell(now: InputConsent): void {
  if (now !== consent) process.stdout.write(`${now}\n`);
  consent = now;
}

function moveTo({ xPos, yPos }: { xPos: number; yPos: number }, picture: Size, area: Bounds): void {
  // The edges of the picture correspond exactly to the edges of the screen.
  const on = (at: number, drawn: number, real: number) => Math.round((at * (real - 1)) / Math.max(1, drawn - 1));
  const place = { x: area.x + on(xPos, picture.width, area.width), y: area.y + on(yPos, picture.height, area.height) };
  device?.move(place);
}

function press(button: number, isDown: boolean): void {
  if (heldButtons.has(button) === isDown) return;
  device?.press(button, isDown);
  clickedAt = performance.now();
  if (isDown) heldButtons.add(button);
  else heldButtons.delete(button);
}

/**
 * Until the window manager has heard of a click, the display holds back the pointer but no keys, and still reports a
 * released button as held.
 */
async function isHeldBack(): Promise<boolean> {
  const { keyMask } = await ask<{ keyMask: number }>((reply) => x.QueryPointer(root, reply));
  return [LEFT, MIDDLE, RIGHT].some(
    (button) => !heldButtons.has(button) && (keyMask & (BEFORE_BUTTONS << button)) !== 0,
  );
}

/** Resolves when keys go to what was clicked last. */
async function focusFollowed(): Promise<void> {
  if (clickedAt === undefined) return;
  const latest = clickedAt + CLICK_HEARD_WITHIN_MS;
  while (performance.now() < latest && (await isHeldBack())) {
    await sleep(CLICK_CHECKED_EVERY_MS);
    clickedAt = performance.now();
  }
  await sleep(Math.max(0, clickedAt + KEYS_FOLLOW_CLICK_WITHIN_MS - performance.now()));
  clickedAt = undefined;
}

/** Adds up small movements of a fine wheel until they make one step of a usual wheel. */
function turn(by: number): void {
  turned = Math.sign(by) === Math.sign(turned) ? turned + by : by;
  for (; Math.abs(turned) >= WHEEL_STEP; turned -= Math.sign(turned) * WHEEL_STEP) {
    const button = turned > 0 ? DOWN : UP;
    device?.press(button, true);
    device?.press(button, false);
  }
}

function release(keyCode: number): void {
  const held = heldKeys.get(keyCode);
  if (!held) return;
  clearTimeout(held.timer);
  heldKeys.delete(keyCode);
  device?.type(held.place, false);
}

function hold(keyCode: number, place: number | undefined): void {
  if (place === undefined) return;
  const isHeldLong = isModifier(keyCode);
  if (isHeldLong && heldKeys.has(keyCode)) return;
  release(keyCode);
  device?.type(place, true);
  const timer = isHeldLong ? undefined : setTimeout(release, KEY_HELD_FOR_MS, keyCode);
  heldKeys.set(keyCode, { place, timer });
}

function letGo(): void {
  for (const button of heldButtons) press(button, false);
  for (const keyCode of heldKeys.keys()) release(keyCode);
}

/** Read for each list of input, because layout and Num Lock can change at any time. */
async function readKeyboard() {
  const [symbols, { keyMask }] = await Promise.all([
    ask<number[][]>((reply) => x.GetKeyboardMapping(first, last - first + 1, reply)),
    ask<{ keyMask: number }>((reply) => x.QueryPointer(root, reply)),
  ]);
  const state: KeyboardState = { layout: (keyMask >> 13) & 1, hasNumLock: (keyMask & NUM_LOCK) !== 0 };
  return { keys: { first, symbols }, state };
}

async function obey({ operations, picture }: PlayerLine): Promise<void> {
  if (!operations || !picture) return letGo();
  if (!device) return void askForDevice();
  const [{ keys, state }, area] = await Promise.all([readKeyboard(), device.area()]);
  for (const operation of operations) {
    if (operation.opType === OPERATION_TYPE.key) {
      const { keyOp, keyCode } = operation;
      await focusFollowed();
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

// A terminal sends these signals to all processes of the client. This one ends when its input ends, so that it can
// release the keys.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => {});

for await (const line of createInterface({ input: process.stdin })) await obey(JSON.parse(line));
letGo();
await device?.area(); // the display answers after it has handled the releases
process.exit();
