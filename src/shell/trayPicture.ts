import { execFile } from "node:child_process";
import { join } from "node:path";
import { promisify } from "node:util";

/** A picture in the format of the desktop's tray: for each point its opacity, red, green and blue. */
export type Pixmap = [width: number, height: number, points: Buffer];

const DRAWER = join(import.meta.dirname, "drawPicture.ts");
/** The sizes of the icon that trays use, for displays with usual and with high resolution. */
const SIDES = [22, 32, 44, 64];
const BYTES_OF_A_POINT = 4;

export async function readPixmaps(picture: string): Promise<Pixmap[]> {
  const args = [DRAWER, picture, ...SIDES.map(String)];
  let { stdout: rest } = await promisify(execFile)(process.execPath, args, { encoding: "buffer" });
  return SIDES.map((side) => {
    const length = side * side * BYTES_OF_A_POINT;
    const points = rest.subarray(0, length);
    rest = rest.subarray(length);
    return [side, side, points];
  });
}

/** The same pictures, almost transparent. */
export function faded(pixmaps: Pixmap[]): Pixmap[] {
  const fade = (value: number, at: number) => (at % BYTES_OF_A_POINT === 0 ? value >> 2 : value);
  return pixmaps.map(([width, height, points]) => [width, height, Buffer.from(points.map(fade))]);
}
