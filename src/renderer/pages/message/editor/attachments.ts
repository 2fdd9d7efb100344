import type { FoundFile } from "../../../../bridge/hostRequests.ts";
import { t } from "../../../lib/translator.ts";

const MB = 1024 * 1024;
const SMALL = 0.005 * MB;
const PICTURES = /\.(?:png|jpe?g|gif|webp|bmp)$/i;

interface Shape {
  /** How it is shown and sent. */
  as: "picture" | "small picture" | "file";
  /** Said when somebody may have expected a picture. */
  notice?: string;
}

/** Large pictures go as files: chats would be slow to load. */
export function shapeOf({ path, size }: FoundFile, isOutside: boolean): Shape {
  if (!PICTURES.test(path)) return { as: "file" };
  if (/\.gif$/i.test(path) && size > MB) return { as: "file", notice: t("动态图大小超过1M，将以文件形式发送") };
  if (isOutside && size > 6 * MB) return { as: "file", notice: t("外部沟通时，图片大小超过6M将以文件形式发送") };
  if (size > 10 * MB) return { as: "file", notice: t("图片大小超过10M将以文件形式发送") };
  return { as: size <= SMALL ? "small picture" : "picture" };
}
