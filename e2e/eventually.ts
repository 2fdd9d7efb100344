import { vi } from "vitest";

/** How long a condition may take. It is long because of busy machines; otherwise nobody waits for it. */
export const PATIENCE_MS = 60_000;

/** Repeats the attempt until it succeeds. */
export function eventually<T>(attempt: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(attempt, { timeout: PATIENCE_MS, interval: 50 });
}
