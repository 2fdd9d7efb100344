import type { FoundFile } from "../../../../bridge/hostRequests.ts";
import { SENT_PICTURES } from "../../../../common/sentPictures.ts";
import { t } from "../../../lib/translator.ts";

const MB = 1024 * 1024;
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
  if (/\.gif$/i.test(path) && size > MB) {
    return { isPicture: false, notice: t("动态图大小超过1M，将以文件形式发送"), isMoving: true };
  }
  if (isOutside && size > 6 * MB) return { isPicture: false, notice: t("外部沟通时，图片大小超过6M将以文件形式发送") };
  if (size > 10 * MB) return { isPicture: false, notice: t("图片大小超过10M将以文件形式发送") };
  return { isPicture: true };
}
