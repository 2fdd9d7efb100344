import type { ScreenSaver, XInput } from "x11";
import { ask, connectToDisplay } from "./xConnection.ts";

/** Whatever a hand does. The display tells these events also while another program holds keyboard or pointer. */
const BY_HAND = ["RawKeyPress", "RawKeyRelease", "RawButtonPress", "RawButtonRelease", "RawMotion", "RawTouchBegin"];

/**
 * Resolves with a function that tells for how many milliseconds nobody has used keyboard or pointer.
 *
 * The time that the display itself measures begins anew after each sound or film too, when the program that has played it
 * no longer keeps the screen bright. So it only counts where this function has not listened to the devices. It listens
 * until the first event after each question: otherwise a moved pointer would wake this thread a thousand times a second.
 */
export async function followInput(): Promise<() => Promise<number>> {
  const { client, screen } = await connectToDisplay();
  const root = screen[0]?.root ?? 0;
  const [saver, devices] = await Promise.all([
    ask<ScreenSaver>((reply) => client.require("screen-saver", reply)).catch(() => undefined),
    ask<XInput>((reply) => client.require("xinput", reply)).catch(() => undefined),
  ]);
  const tellsHands = Boolean(devices?.xi2); // not on very old displays
  let isListening = false;
  let usedAt = Number.NEGATIVE_INFINITY;

  function listen(on: boolean) {
    isListening = on && tellsHands;
    if (tellsHands) devices?.XISelectEvents(root, { deviceId: devices.AllMasterDevices, mask: on ? BY_HAND : [] });
  }

  client.on("event", () => {
    if (!isListening) return; // this one was already on its way
    usedAt = performance.now();
    listen(false);
  });

  return async () => {
    // A display that does not measure it counts as used just now.
    const { idle } = saver ? await ask<{ idle: number }>((reply) => saver.QueryInfo(root, reply)) : { idle: 0 };
    const now = performance.now();
    if (!isListening) {
      usedAt = Math.max(usedAt, now - idle);
      listen(true);
    }
    return now - usedAt;
  };
}
