import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { effectScope, nextTick, type Ref } from "vue";
import { isMenuOpen } from "../../lib/contextMenu.ts";
import { openQuestions } from "../dialogWindow/dialogBox.ts";
import { holdCard, useClosing } from "./useClosing.ts";

vi.mock("../../lib/contextMenu.ts", async () => ({ isMenuOpen: (await import("vue")).ref(false) }));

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

test("a click elsewhere closes a card that the pointer has just left, before a question there can keep it", async () => {
  closeIn(1000);
  await vi.advanceTimersByTimeAsync(300);
  closeIn(200);
  closeIn(1000);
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

test("a menu of the card keeps it open, and one of something else does not", async () => {
  const menu = isMenuOpen as Ref<boolean>;
  menu.value = true;
  await nextTick();
  closeIn(500); // the pointer has gone from the card to the menu
  await vi.advanceTimersByTimeAsync(5000);
  expect(close).not.toHaveBeenCalled();
  menu.value = false;
  await vi.advanceTimersByTimeAsync(500);
  expect(close).toHaveBeenCalledOnce();

  closeIn(200);
  menu.value = true;
  await vi.advanceTimersByTimeAsync(200);
  expect(close).toHaveBeenCalledTimes(2);
  menu.value = false;
});
