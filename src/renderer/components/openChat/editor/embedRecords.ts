/*
 * Translates the data of an embed into the fields of a message, so that code written for messages
 * can draw, open and copy embeds too. Kinds without a case give an empty record, so callers must
 * expect each field to be missing.
 */
import type { PageMessage } from "../../../../bridge/pageMessage.ts";
import { ContentType } from "../../../../common/codes/message.ts";
import { readablizeBytes } from "../../../../common/fileSize.ts";
import type { EmbedData, EmbedKind } from "../../../lib/content/content.ts";
import { t } from "../../../lib/translator.ts";

/** The message that would be sent for an embed. */
export function recordOf(kind: EmbedKind, data: EmbedData): Partial<PageMessage> {
  const { title, desc, address, url, path, latitude, longitude, zoom, message } = data as Record<string, string>;
  const { contentType, size } = data;
  switch (kind) {
    case "image":
      return { contentType: ContentType.CONTENT_IMAGEE, fileLocalPath: url };
    case "file":
      // Without a size the embed is labelled as a folder. The path "./" becomes empty, which
      // callers treat as no file.
      return {
        contentType: Number(contentType) as ContentType,
        name: title,
        fileLocalPath: url === "./" ? "" : url,
        fileSizeStr: size === undefined ? t("文件夹") : readablizeBytes(size),
      };
    case "video":
      return { contentType: ContentType.VIDEO, name: path?.split("/").at(-1), fileLocalPath: path };
    case "location":
      return {
        contentType: ContentType.LOCATION,
        title,
        address: address ?? desc,
        latitude: Number(latitude),
        longitude: Number(longitude),
        zoom: Number(zoom),
      };
    case "forward":
      // The stored message is spread last, so a content type of its own replaces the one given
      // here.
      return { contentType: ContentType.FORWARD, ...JSON.parse(message ?? "{}") };
    default:
      return {};
  }
}
