import type { FoundFile } from "../../../../bridge/hostRequests.ts";
import { LARGEST_PICTURE_OUTSIDE, MB } from "../../../../common/limits.ts";
import { SENT_PICTURES } from "../../../../common/sentPictures.ts";
import { t } from "../../../lib/translator.ts";

/** In bytes. */
const LARGEST = { usual: 10 * MB, outside: LARGEST_PICTURE_OUTSIDE.sent, moving: MB };
const PICTURES = new RegExp(`\\.(?:${SENT_PICTURES.join("|")})$`, "i");

export interface Shape {
  /** If false, it is shown and sent as a file. */
  isPicture: boolean;
  /** The reason why a picture is sent as a file. */
  notice?: string;
  /** An animated picture that is too large to be sent as a picture. */
  isMoving?: true;
}

/** Large pictures are sent as files, because they would make conversations slow to load. */
export function shapeOf({ path, size, isFolder }: FoundFile, isOutside: boolean): Shape {
  if (isFolder || !PICTURES.test(path)) return { isPicture: false };
  if (/\.gif$/i.test(path) && size > LARGEST.moving) {
    const notice = t("动态图大小超过{a}M，将以文件形式发送", { a: LARGEST.moving / MB });
    return { isPicture: false, notice, isMoving: true };
  }
  if (isOutside && size > LARGEST.outside) {
    return { isPicture: false, notice: t("外部沟通时，图片大小超过{a}M将以文件形式发送", { a: LARGEST.outside / MB }) };
  }
  if (size > LARGEST.usual) {
    return { isPicture: false, notice: t("图片大小超过{a}M将以文件形式发送", { a: LARGEST.usual / MB }) };
  }
  return { isPicture: true };
}
