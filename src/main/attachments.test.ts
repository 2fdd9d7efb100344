import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { HostRequests } from "../bridge/hostRequests.ts";
import { serveAttachments } from "./attachments.ts";
import { fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";

let folder: string;
const table = createRequestTable();
const ask = <Name extends keyof HostRequests>(name: Name, ...args: HostRequests[Name]["args"]) =>
  table.request({ window: fakeWindow(1), kind: "own" }, name, args, "answered");

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-attachments-"));
  serveAttachments(table, join(folder, "kept"));
  for (const name of ["图.png", "图.txt"]) writeFileSync(join(folder, name), name);
});
afterAll(() => rmSync(folder, { recursive: true }));

test("pictures are kept under their names, apart from others of that name", async () => {
  const paths = [
    await ask("keep_picture", join(folder, "图.png")),
    await ask("keep_picture", join(folder, "图.png")),
    await ask("keep_picture", `data:image/jpeg;base64,${btoa("pixels")}`),
  ].map(String);
  expect(paths.every((path) => path.startsWith(join(folder, "kept")))).toBe(true);
  expect(new Set(paths).size).toBe(3);
  expect(paths.map((path) => readFileSync(path, "utf8"))).toEqual(["图.png", "图.png", "pixels"]);
  expect(basename(paths[0]!)).toBe("图.png");
});

test.each(["图.txt", "没有.png"])("%s is kept nowhere", async (name) => {
  await expect(ask("keep_picture", join(folder, name))).rejects.toThrow();
});

test("files that are gone are not among those found", async () => {
  const [picture, gone] = [join(folder, "图.png"), join(folder, "没有.png")];
  expect(await ask("look_at_files", [folder, gone, picture, "图.png"])).toEqual([
    { path: folder, size: expect.any(Number), isFolder: true },
    { path: picture, size: 7, isFolder: false },
  ]);
});
