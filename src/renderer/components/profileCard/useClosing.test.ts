import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { effectScope, nextTick } from "vue";
import { openQuestions } from "../dialogWindow/dialogBox.ts";
import { holdCard, useClosing } from "./useClosing.ts";

const close = vi.fn();
const scope = effectScope();
const { keep, closeIn } = scope.run(() => useClosing(close))!;

beforeEach(() => {
  vi.useFakeTimers();
  close.mockClear();
});
afterEach(() => {
  keep();
  vi.useRealTimers();
});

test("a card without the pointer or focus closes, but not while something is being edited in it", async () => {
  const step = Promise.withResolvers<void>();
  const held = holdCard(step.promise);
  await nextTick();
  closeIn(500);
  await vi.advanceTimersByTimeAsync(5000);
  expect(close).not.toHaveBeenCalled();
  step.resolve();
  await held;
  await vi.advanceTimersByTimeAsync(400);
  expect(close).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(close).toHaveBeenCalledOnce();
});

test("a question of the card does not close it, although it takes the focus", async () => {
  closeIn(500);
  openQuestions.value++;
  await nextTick();
  closeIn(200);
  await vi.advanceTimersByTimeAsync(5000);
  openQuestions.value--;
  await vi.advanceTimersByTimeAsync(5000);
  expect(close).not.toHaveBeenCalled();
  closeIn(200);
  await vi.advanceTimersByTimeAsync(200);
  expect(close).toHaveBeenCalledOnce();
});
