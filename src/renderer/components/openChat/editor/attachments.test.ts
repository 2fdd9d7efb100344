/*
 * Checks sizes at and above the limits for pictures: exactly 10 MB still passes, one byte more
 * does not.
 */
import { expect, test } from "vitest";
import { shapeOf } from "./attachments.ts";

const MB = 1024 * 1024;

// The ending counts in capitals too, but only at the end of the path.
test.each([
  ["a.PNG", 10 * MB, false, true, undefined],
  ["a.png", 10 * MB + 1, false, false, "图片大小超过10M将以文件形式发送"],
  ["a.jpg", 7 * MB, true, false, "外部沟通时，图片大小超过6M将以文件形式发送"],
  ["a.gif", 2 * MB, false, false, "动态图大小超过1M，将以文件形式发送"],
  ["a.png.txt", 1, false, false, undefined],
])("%s of %i bytes, to another company: %s, is sent as a picture: %s", (path, size, isOutside, isPicture, notice) => {
  expect(shapeOf({ path, size, isFolder: false }, isOutside)).toMatchObject({ isPicture, ...(notice && { notice }) });
});
