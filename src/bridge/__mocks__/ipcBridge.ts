import { vi } from "vitest";

// For tests without a host. They say what the engine answers, and look at what it was asked.
export const request = vi.fn();
export const onPush = vi.fn();
export const removePushListener = vi.fn();
export const broadcast = vi.fn();
