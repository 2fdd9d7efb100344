/*
 * Checks which local file stands for a picture: the picture itself, its thumbnail or nothing. A
 * mocked engine answers download requests by the picture's address, and its answers land in the
 * file cache that the lookups without a download read from. The first two tests go through
 * findPicture and knownPicture, the last through findCardPictures for links, videos, emergencies
 * and articles.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PictureRequest } from "../../../bridge/commands/message.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { fileCache } from "../fileCache.ts";
import { findCardPictures } from "./cardPictures.ts";
import { findPicture, knownPicture } from "./pictures.ts";

vi.mock("../../../bridge/ipcBridge.ts");

/** The engine does not have "gone", and cannot make a thumbnail of "odd". */
beforeEach(() => {
  // The cache outlives a single test, and the expectation that "b" is not yet known holds only if
  // it starts empty.
  fileCache.clear();
  engineAnswers({
    "message/downloadFile"(asked) {
      const { imageUrl, needThumbnail } = asked as PictureRequest;
      if (imageUrl === "gone" || (imageUrl === "odd" && needThumbnail)) return { code: 9 };
      return { data: { fileLocalPath: needThumbnail ? "/small" : `/${imageUrl}` } };
    },
  });
});

/**
 * 20000 × 6000 is 120 million pixels, above the limit of 100 million, although no file size is
 * given.
 */
const HUGE = { width: 20000, height: 6000 };

// The size limit itself, 3 × 1024 × 1024 = 3145728 bytes, still counts as small. Above it a failed
// thumbnail falls back to the whole file, but with too many pixels there is no such fallback, so
// the result is empty.
test.each<[string, Partial<PageMessage>, string]>([
  ["3 MiB", { url: "a", size: 3145728 }, "file:///a"],
  ["one byte more", { url: "a", size: 3145729 }, "file:///small"],
  ["large, without a thumbnail", { url: "odd", size: 3145729 }, "file:///odd"],
  ["too many pixels", { url: "a", ...HUGE }, "file:///small"],
  ["too many pixels, without a thumbnail", { url: "odd", ...HUGE }, ""],
  ["not to be had", { url: "gone" }, ""],
])("whether a picture is shown whole or as its thumbnail: %s", async (_, message, imageLocalPath) => {
  expect(await findPicture(message)).toMatchObject({ imageLocalPath, fileStatus: imageLocalPath ? "" : "failed" });
});

test("pictures that were shown before are available at once, also the sender's own if not too large", async () => {
  await findPicture({ url: "a" });
  // "b" was not requested before, so nothing is known of it. The entries with a path have no
  // address, like a picture during its upload.
  const messages = [{ url: "a" }, { url: "b" }, { path: "/own" }, { path: "/own", ...HUGE }];
  const shown = messages.map((message) => knownPicture(message).imageLocalPath);
  expect(shown).toEqual(["file:///a", undefined, "file:///own", undefined]);

  // Both files are in the cache now, and the thumbnail must win over the full picture.
  await findPicture({ url: "a" }, true); // the browser could not show the picture itself
  expect(knownPicture({ url: "a" }).imageLocalPath).toBe("file:///small");
});

const { LINK, VIDEO, APPNEWS, kContentEmergency } = ContentType;

test.each<[string, object, object]>([
  ["a link", { contentType: LINK, previewImageUrl: "a" }, { previewImagePath: "file:///a" }],
  [
    "a link that brings it",
    { contentType: LINK, previewImageUrl: "data:image/x" },
    { previewImagePath: "data:image/x" },
  ],
  ["a video", { contentType: VIDEO, previewImgUrl: "a" }, { msgPreviewImg: "file:///a" }],
  ["a video that has it", { contentType: VIDEO, previewImgUrl: "a", msgPreviewImg: "file:///a" }, {}],
  [
    "an emergency",
    { contentType: kContentEmergency, cardImageUrl: "gone", imageTextArea: { imageUrl: "b" } },
    { imageTextAreaPath: "file:///b" },
  ],
  [
    "articles, each its own",
    { contentType: APPNEWS, articles: [{}, { previewImageUrl: "b" }] },
    { articles: [{}, { previewImageUrl: "b", previewImagePath: "file:///b" }] },
  ],
])("the pictures of %s", async (_, message, found) => {
  expect(await findCardPictures(message)).toEqual(found);
});
