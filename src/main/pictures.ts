import type { Size } from "../bridge/geometry.ts";
import type { Shell } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";

const UNREADABLE: Size = { width: -1, height: -1 };

/** What pages ask about pictures that they cannot look into themselves. */
export function servePictures(table: RequestTable, shell: Pick<Shell, "focusedWindow">): void {
  table.answer({
    parseImageWH: (_, path) => sizeOf(path).catch(() => UNREADABLE),
    getDragSnapshot: async (_, { rect, needDataURL }) => {
      const picture = await shell.focusedWindow()?.capturePage(rect);
      return needDataURL && picture ? `data:image/png;base64,${picture.toString("base64")}` : picture;
    },
  });
}

async function sizeOf(path: string): Promise<Size> {
  const { imageSizeFromFile } = await import("image-size/fromFile"); // the start does without it
  const { width, height, orientation = 1 } = await imageSizeFromFile(path);
  const isOnItsSide = orientation > 4; // as phones store what was taken upright
  return isOnItsSide ? { width: height, height: width } : { width, height };
}
