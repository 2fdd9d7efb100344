import { expect, test } from "vitest";
import { buildDragBlueContentForRealClipboard } from "./plainText.ts";

test("several copied messages say who wrote each and when, without those that must not be seen here", () => {
  const said = { senderName: "Ann", sendTimeStr: "3-5 09:07:03" };
  const messages = [
    { ...said, originalStr: "one" },
    { ...said, originalStr: "secret", isNetworkLimited: true },
    { ...said, from: "Bo", originalStr: "two" },
  ];
  expect(buildDragBlueContentForRealClipboard(messages)).toBe("Ann 3-5 09:07:03\none\n\nBo 3-5 09:07:03\ntwo\n\n");
});
