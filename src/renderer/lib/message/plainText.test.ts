/*
 * Checks the clipboard text of three messages, one of which has to be dropped.
 */
import { expect, test } from "vitest";
import { buildDragBlueContentForRealClipboard } from "./plainText.ts";

test("several copied messages have sender and time each, and leave out restricted content", () => {
  const said = { senderName: "Ann", sendTimeStr: "3-5 09:07:03" };
  const messages = [
    { ...said, originalStr: "one" },
    { ...said, originalStr: "secret", isNetworkLimited: true },
    { ...said, from: "Bo", originalStr: "two" },
  ];
  // Bo replaces Ann in the last header because `from` goes before senderName.
  expect(buildDragBlueContentForRealClipboard(messages)).toBe("Ann 3-5 09:07:03\none\n\nBo 3-5 09:07:03\ntwo\n\n");
});
