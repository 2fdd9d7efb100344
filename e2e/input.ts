/**
 * Uses the display's own pointer and keyboard. These events pass the window manager and the browser like those of a
 * person.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import x11, { type XTest } from "x11";
import type { Point } from "../src/bridge/geometry.ts";
import { ANY_MODIFIER, FREEZE, GO_ON, NOTHING, REPLAY_POINTER } from "../src/shell/x11Codes.ts";
import { connect } from "./display.ts";

const SYMBOLS: Record<string, number> = {
  Backspace: 0xff08,
  Tab: 0xff09,
  Enter: 0xff0d,
  Escape: 0xff1b,
  Home: 0xff50,
  ArrowLeft: 0xff51,
  ArrowUp: 0xff52,
  ArrowRight: 0xff53,
  ArrowDown: 0xff54,
  F4: 0xffc1,
  PageUp: 0xff55,
  PageDown: 0xff56,
  F5: 0xffc2,
  F6: 0xffc3,
  F10: 0xffc7,
  ContextMenu: 0xff67,
  NextLayout: 0xfe08,
  Shift: 0xffe1,
  Control: 0xffe3,
  Alt: 0xffe9,
  CapsLock: 0xffe5,
  NumLock: 0xff7f,
};

/** The time between events, because programs follow the pointer step by step. It is that of a quick person. */
const STEP_MS = 20;
const HELD_MS = 1000;

export async function movePointer({ x, y }: Point): Promise<void> {
  await withDevices(async ({ FakeInput, MotionNotify }) =>
    FakeInput(MotionNotify, 0, 0, 0, Math.round(x), Math.round(y)),
  );
}

export async function click(at: Point, button: 1 | 2 | 3 | 8 = 1): Promise<void> {
  await movePointer(at);
  await withDevices(async ({ FakeInput, ButtonPress, ButtonRelease }) => {
    FakeInput(ButtonPress, button, 0, 0, 0, 0);
    await sleep(STEP_MS);
    FakeInput(ButtonRelease, button, 0, 0, 0, 0);
  });
}

export async function clickHolding(key: string, at: Point): Promise<void> {
  await movePointer(at);
  await withDevices(async ({ FakeInput, KeyPress, KeyRelease, ButtonPress, ButtonRelease }, codeOf) => {
    const code = codeOf(key);
    const steps = [
      [KeyPress, code],
      [ButtonPress, 1],
      [ButtonRelease, 1],
      [KeyRelease, code],
    ] as const;
    for (const [type, detail] of steps) {
      FakeInput(type, detail, 0, 0, 0, 0);
      await sleep(STEP_MS);
    }
  });
}

/**
 * Sends both clicks together. On a busy machine two separate ones might be too far apart. The pointer can slip by some
 * pixels during the first one. `pauseMs` lies between the two.
 */
export async function doubleClick(at: Point, slip = 0, pauseMs = STEP_MS): Promise<void> {
  await movePointer(at);
  await withDevices(async ({ FakeInput, ButtonPress, ButtonRelease, MotionNotify }) => {
    FakeInput(ButtonPress, 1, STEP_MS, 0, 0, 0);
    if (slip) FakeInput(MotionNotify, 0, STEP_MS, 0, Math.round(at.x) + slip, Math.round(at.y));
    FakeInput(ButtonRelease, 1, STEP_MS, 0, 0, 0);
    FakeInput(ButtonPress, 1, pauseMs, 0, 0, 0);
    FakeInput(ButtonRelease, 1, STEP_MS, 0, 0, 0);
    await sleep(pauseMs + 5 * STEP_MS);
  });
}

/** Drags with the left button from one point to the other, and holds it there until `hasFollowed` has resolved. */
export async function drag(from: Point, to: Point, hasFollowed?: () => Promise<unknown>): Promise<void> {
  await movePointer(from);
  await withDevices(async ({ FakeInput, ButtonPress, ButtonRelease, MotionNotify }) => {
    FakeInput(ButtonPress, 1, 0, 0, 0, 0);
    await sleep(5 * STEP_MS);
    for (const part of [0.03, 0.5, 1]) {
      const at = (start: number, end: number) => Math.round(start + (end - start) * part);
      FakeInput(MotionNotify, 0, 0, 0, at(from.x, to.x), at(from.y, to.y));
      await sleep(5 * STEP_MS);
    }
    try {
      await hasFollowed?.();
    } finally {
      FakeInput(ButtonRelease, 1, 0, 0, 0, 0);
    }
  });
}

/** Presses keys one after the other. Each is named as in pages, or has modifiers such as "Control+a". */
export async function press(...keys: string[]): Promise<void> {
  await withDevices(async ({ FakeInput, KeyPress, KeyRelease }, codeOf) => {
    for (const chord of keys) {
      const codes = chord.split("+").map(codeOf);
      for (const code of codes) FakeInput(KeyPress, code, 0, 0, 0, 0);
      await sleep(STEP_MS);
      for (const code of codes.reverse()) FakeInput(KeyRelease, code, 0, 0, 0, 0);
      await sleep(STEP_MS);
    }
  });
}

/** Presses the same keys several times, and all of it reaches the display at once, as after a moment in which it hung. */
export async function pressAtOnce(chord: string, times: number): Promise<void> {
  await withDevices(async ({ FakeInput, KeyPress, KeyRelease }, codeOf) => {
    const codes = chord.split("+").map(codeOf);
    for (let time = 0; time < times; time++) {
      for (const code of codes) FakeInput(KeyPress, code, 0, 0, 0, 0);
      for (const code of codes.toReversed()) FakeInput(KeyRelease, code, 0, 0, 0, 0);
    }
  });
}

/** Releases Control before the letter, as quick typists do. */
export async function roll(chord: string): Promise<void> {
  await withDevices(async ({ FakeInput, KeyPress, KeyRelease }, codeOf) => {
    const codes = chord.split("+").map(codeOf);
    for (const type of [KeyPress, KeyRelease]) for (const code of codes) FakeInput(type, code, STEP_MS, 0, 0, 0);
    await sleep(5 * STEP_MS);
  });
}

/** Keeps the last key down until `act` has resolved, as quick typists do when they press the next one. */
export async function overlap(chord: string, act: () => Promise<unknown>): Promise<void> {
  await withDevices(async ({ FakeInput, KeyPress, KeyRelease }, codeOf) => {
    const codes = chord.split("+").map(codeOf);
    for (const code of codes) FakeInput(KeyPress, code, 0, 0, 0, 0);
    for (const code of codes.slice(0, -1)) FakeInput(KeyRelease, code, STEP_MS, 0, 0, 0);
    try {
      await act();
    } finally {
      FakeInput(KeyRelease, codes.at(-1)!, 0, 0, 0, 0);
    }
  });
}

/** Holds the keys until the display has repeated them several times. */
export async function hold(chord: string): Promise<void> {
  await withDevices(async ({ FakeInput, KeyPress, KeyRelease }, codeOf) => {
    const codes = chord.split("+").map(codeOf);
    for (const code of codes) FakeInput(KeyPress, code, 0, 0, 0, 0);
    await sleep(HELD_MS);
    for (const code of codes.reverse()) FakeInput(KeyRelease, code, 0, 0, 0, 0);
  });
}

/** Holds back the next click until `act` has resolved, as a busy window manager does. */
export async function holdingClicks(act: () => Promise<unknown>): Promise<void> {
  const { client, screen } = await connect();
  const { root } = screen[0]!;
  const { ButtonPress } = x11.eventMask;
  client.GrabButton(root, 0, ButtonPress, FREEZE, GO_ON, NOTHING, NOTHING, 1, ANY_MODIFIER);
  const areHandled = () => promisify(client.QueryTree).call(client, root);
  await areHandled();
  await act();
  client.UngrabButton(root, 1, ANY_MODIFIER);
  client.AllowEvents(REPLAY_POINTER, 0);
  await areHandled();
  client.terminate();
}

/** Binds these keys for another program. Returns a function that releases them. */
export async function bindElsewhere(modifiers: number, key: string): Promise<() => void> {
  const { client, screen, min_keycode: first, max_keycode: last } = await connect();
  const symbols = await promisify(client.GetKeyboardMapping).call(client, first, last - first + 1);
  const code = first + symbols.findIndex(([symbol]) => symbol === key.charCodeAt(0));
  await new Promise<void>((resolve, reject) => {
    client.GrabKey(screen[0]!.root, 0, modifiers, code, 1, 1, (error) => (error ? reject(error) : resolve()));
  });
  return () => client.terminate();
}

async function withDevices(use: (devices: XTest, codeOf: (key: string) => number) => Promise<void>): Promise<void> {
  const { client, min_keycode: first, max_keycode: last } = await connect();
  const [devices, symbols] = await Promise.all([
    new Promise<XTest>((resolve, reject) => {
      client.require("xtest", (error, found) => (error ? reject(error) : resolve(found)));
    }),
    promisify(client.GetKeyboardMapping).call(client, first, last - first + 1),
  ]);
  await use(devices, (key) => first + symbols.findIndex(([symbol]) => symbol === (SYMBOLS[key] ?? key.charCodeAt(0))));
  await sleep(STEP_MS);
  client.terminate();
}
