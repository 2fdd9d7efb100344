import { deliver } from "../ipcBridge.ts";
import type { AnyPush } from "../native.ts";
import type { Pushes } from "../pushes.ts";
import type { Sketch } from "./sketch.ts";

/** For tests that replace the bridge: everything in the page that listens hears a push of the engine. */
export function enginePushes<Name extends keyof Pushes>(eventName: Name, eventData?: Sketch<Pushes[Name]>): void {
  deliver({ eventName, eventData: eventData ?? {} } as AnyPush);
}
