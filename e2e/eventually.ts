import { vi } from "vitest";

/** Tries until it succeeds. A busy machine may take its time; a working one loses nothing by that. */
export function eventually<T>(attempt: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(attempt, { timeout: 20_000, interval: 50 });
}
