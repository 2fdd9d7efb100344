import { vi } from "vitest";

type Listener = (push: object) => void;
const listeners = new Set<Listener>();

// For tests without a host: each test sets the engine's answers and pushes, and checks what was asked.
export const request = vi.fn();
export const onPush = vi.fn((listener: Listener) => void listeners.add(listener));
export const removePushListener = vi.fn((listener: Listener) => void listeners.delete(listener));
export const broadcast = vi.fn();
export const deliver = (push: object) => {
  for (const hear of [...listeners]) hear(push);
};
