import { beforeEach, expect, test, vi } from "vitest";
import type { PictureRequest } from "../../../bridge/commands/message.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { fileCache } from "../fileCache.ts";
import { findCardPictures } from "./cardPictures.ts";
import { findPicture, knownPicture } from "./pictures.ts";

vi.mock("../../../bridge/ipcBridge.ts");

/** The engine does not have "gone", and cannot make a thumbnail of "odd". */
beforeEach(() => {
  fileCache.clear();
  vi.mocked(request).mockImplementation((async (_: string, { imageUrl, needThumbnail }: PictureRequest) => {
    if (imageUrl === "gone" || (imageUrl === "odd" && needThumbnail)) return { code: 9 };
    return { code: 0, data: { fileLocalPath: needThumbnail ? "/small" : `/${imageUrl}` } };
  }) as never);
});

const HUGE = { width: 20000, height: 6000 };

test.each<[string, Partial<PageMessage>, string]>([
  ["3 MiB", { url: "a", size: 3145728 }, "file:///a"],
  ["one byte more", { url: "a", size: 3145729 }, "file:///small"],
  ["large, without a thumbnail", { url: "odd", size: 3145729 }, "file:///odd"],
  ["too many pixels", { url: "a", ...HUGE }, "file:///small"],
  ["too many pixels, without a thumbnail", { url: "odd", ...HUGE }, ""],
  ["not to be had", { url: "gone" }, ""],
])("a picture: %s", async (_, message, imageLocalPath) => {
  expect(await findPicture(message)).toMatchObject({ imageLocalPath, fileStatus: imageLocalPath ? "" : "failed" });
});

test("what was shown once is there at once; the sender's own file too, unless it would take all memory", async () => {
  await findPicture({ url: "a" });
  const messages = [{ url: "a" }, { url: "b" }, { path: "/own" }, { path: "/own", ...HUGE }];
  const shown = messages.map((message) => knownPicture(message).imageLocalPath);
  expect(shown).toEqual(["file:///a", undefined, "file:///own", undefined]);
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
