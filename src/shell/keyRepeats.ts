import type { KeyboardExtension, XClient } from "x11";
import { EVENT } from "./x11Codes.ts";
import { ask } from "./xConnection.ts";

const USUAL_KEYBOARD = 0x100;
const ALL_PARTS = 0xff;
const SET_CLIENT_FLAGS = 21;
const WITHOUT_RELEASES = 1;

/**
 * For a key that is held down, the display reports a release and a press over and over. When it is busy, it gives the
 * same time to everything that has waited, and somebody who presses a key twice looks the same. After this call only
 * the presses are repeated on this connection, so each release is a real one.
 *
 * Answers which events tell from now on that the keyboard has changed: the usual ones no longer come. Displays without
 * the extension go on as before.
 */
export async function hideRepeatedReleases(x: XClient): Promise<number> {
  const keyboard = await ask<KeyboardExtension>((reply) => x.require("xkb", reply)).catch(() => undefined);
  if (!keyboard) return EVENT.mappingChanged;
  const { majorOpcode, firstEvent, EventType } = keyboard;
  await ask((reply) => keyboard.UseExtension(1, 0, reply));
  const changes = EventType.NewKeyboardNotify | EventType.MapNotify;
  keyboard.SelectEvents(USUAL_KEYBOARD, changes, 0, changes, ALL_PARTS, ALL_PARTS);

  // The library has no function for this request.
  const order = Buffer.alloc(28);
  order.writeUInt8(majorOpcode, 0);
  order.writeUInt8(SET_CLIENT_FLAGS, 1);
  order.writeUInt16LE(order.length / 4, 2);
  order.writeUInt16LE(USUAL_KEYBOARD, 4);
  order.writeUInt32LE(WITHOUT_RELEASES, 8); // which flags change
  order.writeUInt32LE(WITHOUT_RELEASES, 12);
  x.seq_num++;
  x.pack_stream.put(order);
  x.pack_stream.submit();
  return firstEvent;
}
