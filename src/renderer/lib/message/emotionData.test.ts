/*
 * Checks that the emotion tables name existing pictures and that the screen decides between the
 * two face tables. The paths are relative, so the tests must run in the folder that holds
 * `static`.
 */
import { existsSync } from "node:fs";
import { afterEach, expect, test, vi } from "vitest";
import { emoji, getPindoEmotion, pindo_emotion_HD, pindo_emotion_SD } from "./emotionData.ts";

afterEach(() => void vi.unstubAllGlobals());

test("every face and emoji has its picture", () => {
  const pictures = [pindo_emotion_SD, pindo_emotion_HD, emoji].flatMap((table) => Object.keys(table));
  // Each face table has 109 offered and 26 former faces.
  expect(pictures).toHaveLength(135 + 135 + 105);
  expect(pictures.filter((picture) => !existsSync(picture))).toEqual([]);
});

test.each([
  [1920, 1, pindo_emotion_SD],
  [1920, 1.25, pindo_emotion_HD],
])("on a screen %i wide with ratio %f, faces have their own size", (width, ratio, table) => {
  // 1920 × 1 does not exceed the limit of 1920 pixels, 1920 × 1.25 = 2400 does.
  vi.stubGlobal("screen", { width });
  vi.stubGlobal("devicePixelRatio", ratio);
  expect(getPindoEmotion()).toBe(table);
});
