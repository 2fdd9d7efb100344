import { expect, test } from "vitest";
import { avatarLetters } from "./avatar.ts";

test.each([
  ["林晓雨", "晓雨", "雨"],
  ["欧阳静 ", "阳静", "静"],
  ["Emma Lindqvist", "EL", "E"],
  ["prince", "P", "P"],
  ["", "", ""],
])("without a picture, %j is shown as %j, in small avatars as %j", (name, usual, small) => {
  expect([avatarLetters(name, false), avatarLetters(name, true)]).toEqual([usual, small]);
});
