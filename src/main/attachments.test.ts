/*
 * Sends requests to the attachment handlers through a request table and compares the answers with
 * real files in a temporary folder. The tests share that folder and the table, and some add files
 * of their own, so a new test should choose names that are not taken. The two files made at the
 * start contain their own names as text, which lets a kept copy be recognised by its content.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { HostRequests, KeptPicture, WeighedFile } from "../bridge/hostRequests.ts";
import { serveAttachments } from "./attachments.ts";
import { fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";

let folder: string;
const table = createRequestTable();
/**
 * The arguments are checked against the name of the request, but the answer is not typed by it, so
 * callers cast it.
 */
const ask = <Name extends keyof HostRequests>(name: Name, ...args: HostRequests[Name]["args"]) =>
  table.request({ window: fakeWindow(1), kind: "own" }, name, args, "answered");

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-attachments-"));
  serveAttachments(table, join(folder, "kept"));
  for (const name of ["图.png", "图.txt"]) writeFileSync(join(folder, name), name);
});
afterAll(() => rmSync(folder, { recursive: true }));

test("pictures keep their names, also beside others with the same name", async () => {
  // The requests run one after the other, so the second one meets a name that is already taken.
  const paths = [
    await ask("keep_picture", join(folder, "图.png")),
    await ask("keep_picture", join(folder, "图.png")),
    await ask("keep_picture", `data:image/jpeg;base64,${btoa("pixels")}`),
  ].map((kept) => (kept as KeptPicture).path);
  expect(paths.every((path) => path.startsWith(join(folder, "kept")))).toBe(true);
  expect(new Set(paths).size).toBe(3);
  // The data URL is stored decoded: its file holds the six letters of "pixels", not the base64
  // text.
  expect(paths.map((path) => readFileSync(path, "utf8"))).toEqual(["图.png", "图.png", "pixels"]);
  expect(basename(paths[0]!)).toBe("图.png");
});

test("a TIFF is sent unchanged and shown in a format that the browser supports", async () => {
  const source = join(folder, "扫描.tif");
  await sharp({ create: { width: 3, height: 2, channels: 3, background: "red" } }).toFile(source);
  const { path, shown } = (await ask("keep_picture", source)) as KeptPicture;
  expect(readFileSync(path)).toEqual(readFileSync(source));
  // The copy to show is still 3 pixels wide, so a small picture is not enlarged.
  expect(await sharp(shown).metadata()).toMatchObject({ format: "webp", width: 3 });
});

test("the size of a folder is that of all files below it", async () => {
  const path = join(folder, "夹");
  mkdirSync(join(path, "里"), { recursive: true });
  for (const name of ["a", "里/b"]) writeFileSync(join(path, name), "12345");
  // The link leads back to the folder above. Following it would count other files and come round
  // to this folder again; the expected 10 bytes are just the two files of five.
  symlinkSync(folder, join(path, "回"));
  expect(await ask("weigh_files", [path], 60_000)).toEqual([{ path, size: 10, isFolder: true }]);
  // When the time is over before anything was counted, the answer still says that the folder is not empty.
  const [unfinished] = (await ask("weigh_files", [path], -1)) as WeighedFile[];
  expect(unfinished).toMatchObject({ isFolder: true, isLarger: true });
  expect(unfinished!.size).toBeGreaterThan(0);
});

// The first file exists but has no picture's ending; the second has the ending but does not exist.
test.each(["图.txt", "没有.png"])("%s is not stored anywhere", async (name) => {
  await expect(ask("keep_picture", join(folder, name))).rejects.toThrow();
});

test("deleted files are not among the results", async () => {
  const [picture, gone] = [join(folder, "图.png"), join(folder, "没有.png")];
  // The bare "图.png" is left out as well, although the folder holds a file of that name. The size
  // of 7 is that of the name written into the file: three bytes for the character in UTF-8 and
  // four for ".png".
  expect(await ask("look_at_files", [folder, gone, picture, "图.png"])).toEqual([
    { path: folder, size: expect.any(Number), isFolder: true },
    { path: picture, size: 7, isFolder: false },
  ]);
});
