/*
 * Tables of cases for the texts and sizes shown with files and pictures; each row holds the input,
 * then the expected results. The failure texts are expected in Chinese, so these cases hold only
 * while the translator returns its keys unchanged.
 */
import { expect, test } from "vitest";
import { readablizeBytes, readablizeSimpleBytes } from "../../../common/fileSize.ts";
import { getErrMsgByErrCode, getFileFilters, isImage } from "./fileTexts.ts";
import { calculateEmotionSize, getImageScaleW } from "./pictureSize.ts";

test.each([
  ["0", "0 B", "0 B"],
  [500, "500.0 B", "500B"],
  [1536, "1.5 K", "2K"],
  ["2048", "2.0 K", "2K"],
  [1048576, "1.00 M", "1M"],
  [1024 ** 5, "1.00 P", "1P"],
  ["", "0 B", "0 B"],
])("%s bytes are shown as %s or %s", (size, exact, rounded) => {
  // 1536 / 1024 is 1.5, which the short form rounds up to 2K. Sizes may come as strings, and an
  // empty one counts as zero.
  expect([readablizeBytes(size), readablizeSimpleBytes(size)]).toEqual([exact, rounded]);
});

test.each([
  [1, "上传失败", "下载失败，请重试"],
  [2, "已取消上传", ""],
  [9, "文件不存在", "文件不存在"],
  [5, "", ""],
])("failure %i has the text %j or %j", (code, upload, download) => {
  // Code 9 has one text for both directions. A cancelled download stays silent, and so does the
  // unlisted code 5.
  expect([getErrMsgByErrCode(code), getErrMsgByErrCode(code, false)]).toEqual([upload, download]);
});

test.each([
  [100, 110, 100, 110],
  [400, 200, 180, 90],
  [200, 400, 90, 180],
  [150, 100, 126, 84],
  [60, 80, 60, 80],
  [0, 50, 0, 0],
])("a sticker of %i x %i is shown as %i x %i", (width, height, msgItemWidth, msgItemHeight) => {
  // The proportions are kept: 150 x 100 becomes 126 x 84, both times 0.84. A width of zero must
  // give zeros, not NaN.
  expect(calculateEmotionSize(width, height)).toEqual({ msgItemWidth, msgItemHeight });
});

test.each([
  [600, 300, 300, 150],
  [300, 600, 150, 300],
  [200, 100, 200, 100],
])("a picture of %i x %i is reduced to %i x %i", (width, height, fitWidth, fitHeight) => {
  expect(getImageScaleW(width, height)).toEqual({ width: fitWidth, height: fitHeight });
});

test.each([
  ["/a/photo.PNG", true, ["*", "png"]],
  ["/a/notes.txt", false, ["*", "txt"]],
  ["/a.png/README", false, ["*"]],
])("the ending and kind of the file name %s", (path, isPicture, extensions) => {
  // In the last row the dot belongs to a folder, so the file has no ending and only the filter for
  // all files remains.
  expect([isImage(path), getFileFilters(path).flatMap((filter) => filter.extensions)]).toEqual([isPicture, extensions]);
});
