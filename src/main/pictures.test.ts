/*
 * Requests the sizes of files in a temporary folder through a request table. A file that cannot be
 * measured has to give -1 by -1 as a normal answer, not a rejection.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { fakeShell, fakeWindow } from "./fakeShell.ts";
import { servePictures } from "./pictures.ts";
import { createRequestTable } from "./requestTable.ts";

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-pictures-"));
});
afterAll(() => rmSync(folder, { recursive: true }));

/** The first bytes of a photograph of 3 by 2 points, with the orientation in which the camera was held. */
const photograph = (orientation: number) =>
  Buffer.from(
    `ffd8ffe100224578696600004d4d002a0000000800010112000300000001000${orientation}000000000000` +
      "ffc00011080002000303011100021100031100ffd9",
    "hex",
  );

// Orientation 6 is above 4, so sizeOf swaps the stored 3 by 2 into 2 by 3. In the last two rows
// sizeOf rejects, and the handler turns that into UNREADABLE.
test.each([
  ["a photograph", photograph(1), { width: 3, height: 2 }],
  ["one taken upright", photograph(6), { width: 2, height: 3 }],
  ["a text", Buffer.from("text"), { width: -1, height: -1 }],
  ["nothing", undefined, { width: -1, height: -1 }],
])("the size of %s", async (name, content, size) => {
  const file = join(folder, name);
  // Without content no file is written, and the request names a path that does not exist.
  if (content) writeFileSync(file, content);
  const table = createRequestTable();
  servePictures(table, fakeShell([]));
  expect(await table.request({ window: fakeWindow(1), kind: "own" }, "parseImageWH", [file], "answered")).toEqual(size);
});
