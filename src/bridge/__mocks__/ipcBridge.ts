import { vi } from "vitest";

/** For tests without an engine. They say what it answers, and look at what it was asked. */
export const request = vi.fn();

export class ipcBridge {
  request = request;
  onPush = vi.fn();
  removePushListener = vi.fn();
  broadcast = vi.fn();
}
