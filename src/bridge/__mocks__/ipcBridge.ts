import { vi } from "vitest";

// For tests without a host: each test sets the engine's answers and checks what was asked.
export const request = vi.fn();
export const onPush = vi.fn();
export const removePushListener = vi.fn();
export const broadcast = vi.fn();
