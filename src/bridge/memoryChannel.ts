/*
 * Joins a page's channel to a host object in the same process: what the page sends goes to the
 * host's handlers, and `deliver` raises events for the page's listeners.
 */
import { EventEmitter } from "node:events";
import { fromText, toText } from "../common/wire.ts";
import type { HostChannel } from "./channel.ts";

export interface MemoryHost {
  message?(name: string, args: unknown[]): void;
  request?(name: string, args: unknown[]): unknown;
}

/** For tests: a page's channel without a browser. Values are copied as on the way to the host. */
export function openMemoryChannel(host: MemoryHost): HostChannel & { deliver(name: string, ...args: unknown[]): void } {
  const page = new EventEmitter();
  return {
    send: (name, ...args) => host.message?.(name, copy(args)),
    // Being async, this turns a failing copy or handler into a rejection; `send` and `invokeSync`
    // throw at the caller.
    invoke: async (name, ...args) => copy(await host.request?.(name, copy(args))),
    invokeSync: (name, ...args) => copy(host.request?.(name, copy(args))),
    on: (name, listener) => page.on(name, listener),
    once: (name, listener) => page.once(name, listener),
    off: (name, listener) => (listener ? page.off(name, listener) : page.removeAllListeners(name)),
    deliver: (name, ...args) => page.emit(name, ...copy(args)),
  };
}

function copy<Value>(value: Value): Value {
  // `undefined` skips the text form, as when the host has no `request`.
  return value === undefined ? value : (fromText(toText(value)) as Value);
}
