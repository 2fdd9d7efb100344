import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { fakeWindow } from "./fakeShell.ts";
import { serveLocalFiles } from "./localFiles.ts";
import { createRequestTable } from "./requestTable.ts";

const disk = mkdtempSync(join(tmpdir(), "kelvo-files-"));
const at = (path: string) => `${disk}/${path}`;
for (const file of ["data/engine.db", "data/people/a", "loaded/a", "loaded2/a", "home/sent", "home/key", "usb/a"]) {
  mkdirSync(dirname(at(file)), { recursive: true });
  writeFileSync(at(file), file);
}
symlinkSync(at("home/key"), at("loaded/link"));
symlinkSync(at("home"), at("loaded/door"));
afterAll(() => rmSync(disk, { recursive: true }));

const table = createRequestTable();
const invoke = vi.fn().mockImplementation(async (_, { path }) => ({
  code: 0,
  data: { downloadFolder: at("loaded"), isOfMessage: path === at("home/sent") },
}));
serveLocalFiles({
  table,
  dataDir: at("data"),
  chosen: new Set([at("usb"), at("home/saved")]),
  invoke,
  clipboard: { async copyFile() {}, finishCopy() {} },
  webViews: { grantFile: () => {} },
});
const ask = (name: string, ...paths: string[]) =>
  table.request({ window: fakeWindow(1), kind: "own" }, name, paths.map(at), "answered");

test.each([
  ["what the client keeps, into the downloads", "data/people/a", "loaded/b"],
  ["a download, under the name that was chosen", "loaded/a", "home/saved"],
  ["a file that was sent, into a chosen folder", "home/sent", "usb/b"],
  ["a file onto itself", "usb/a", "usb/a"],
])("copying files: %s", async (_, source, destination) => {
  await ask("copy_file", source, destination);
  expect(readFileSync(at(destination), "utf8")).toBe(source);
  expect(readdirSync(dirname(at(destination))).join()).not.toContain(".part");
});

test.each(["home/key", "data/engine.db", "loaded2/a", "loaded/../home/key", "loaded/link", "loaded/door/key"])(
  "%s can be neither opened, shown, copied nor replaced",
  async (path) => {
    for (const asked of [
      () => ask("open_file", path),
      () => ask("show_item_in_folder", path),
      () => ask("viewable_picture", path),
      () => ask("copy_file", path, "usb/c"),
      () => ask("copy_file", "usb/a", path),
    ]) {
      await expect(asked()).rejects.toThrow("Not among");
    }
  },
);

test("a slow desktop has time to find out that it has no program for a file", async () => {
  writeFileSync(at("xdg-open"), "#!/bin/sh\nsleep 3.2\nexit 3\n", { mode: 0o755 });
  vi.stubEnv("PATH", disk + delimiter + process.env.PATH);
  await expect(ask("open_file", "usb/a")).rejects.toThrow("No program opens");
  vi.unstubAllEnvs();
});

test.each(["home/sent", "home/new", "loaded/door/new"])("nothing can be written to %s", async (path) => {
  await expect(ask("copy_file", "usb/a", path)).rejects.toThrow("Not among");
});

test("a sent folder is copied with all its contents", async () => {
  mkdirSync(at("usb/report/pages"), { recursive: true });
  writeFileSync(at("usb/report/pages/1"), "first");
  await ask("copy_file", "usb/report", "loaded/copy");
  expect(readFileSync(at("loaded/copy/pages/1"), "utf8")).toBe("first");
});
