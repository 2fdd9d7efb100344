import { vi } from "vitest";

/** A busy machine may take its time; a working one loses nothing by that. */
export const PATIENCE_MS = 60_000;

/** Tries until it succeeds. */
export function eventually<T>(attempt: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(attempt, { timeout: PATIENCE_MS, interval: 50 });
}
