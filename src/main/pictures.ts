import type { Size } from "../bridge/geometry.ts";
import type { Shell } from "../shell/types.ts";
import type { RequestTable } from "./requestTable.ts";

const UNREADABLE: Size = { width: -1, height: -1 };

/** Answers what pages need to know of pictures but cannot read from the files themselves. */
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
  const { imageSizeFromFile } = await import("image-size/fromFile"); // loaded late to keep the start quick
  const { width, height, orientation = 1 } = await imageSizeFromFile(path);
  const isOnItsSide = orientation > 4; // phones store upright photographs this way: width and height change places
  return isOnItsSide ? { width: height, height: width } : { width, height };
}
