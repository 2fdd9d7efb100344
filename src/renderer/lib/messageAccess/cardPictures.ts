/*
 * Finds local paths for the pictures that a card still lacks and returns them as a partial message
 * to be merged into the original. The kind of the message decides which fields are tried, and an
 * empty object means that there is nothing to add.
 */
import type { PageMessage } from "../../../bridge/pageMessage.ts";
import { ContentType } from "../../../common/codes/message.ts";
import { isArticleMsg, isEmergencyMsg, isVideoMsg } from "../message/kinds.ts";
import { imageLocalPath } from "./pictures.ts";

type Found = Partial<PageMessage>;

/** The missing pictures of a card. Those that cannot be loaded are left out. */
export async function findCardPictures(message: Found): Promise<Found> {
  const { previewImgUrl, previewImageUrl, cardImageUrl, imageTextArea, articles, videoId } = message;
  // A field that is already filled starts no lookup, and an empty path gives no field, so merging
  // the result cannot erase a picture.
  const find = async (field: keyof Found, url = "", isVideoPreview = false): Promise<Found> => {
    const path = !message[field] && (await pictureAt(url, isVideoPreview));
    return path ? { [field]: path } : {};
  };
  if (isVideoMsg(message)) return find("msgPreviewImg", previewImgUrl, previewImgUrl === videoId);
  if (message.contentType === ContentType.LINK) return find("previewImagePath", previewImageUrl);
  if (isEmergencyMsg(message)) {
    // Both lookups start before either is awaited, and each adds its own field or nothing.
    const found = [find("cardImagePath", cardImageUrl), find("imageTextAreaPath", imageTextArea?.imageUrl)];
    return Object.assign({}, ...(await Promise.all(found)));
  }
  // Without an article that has an address but no path, the list is not rebuilt.
  if (!isArticleMsg(message) || !articles?.some((one) => one.previewImageUrl && !one.previewImagePath)) return {};
  const illustrated = articles.map(async (article) => {
    const previewImagePath = await pictureAt(article.previewImageUrl);
    // An article whose picture is not found stays as it is, including a path it had before.
    return previewImagePath ? { ...article, previewImagePath } : article;
  });
  // The whole list is returned in its old order, because merging replaces `articles` as one field.
  return { articles: await Promise.all(illustrated) };
}

/** Small pictures are a part of the message. */
async function pictureAt(url = "", isVideoPreview = false): Promise<string> {
  return url.startsWith("data:image") ? url : imageLocalPath(url, { isVideoPreview });
}
