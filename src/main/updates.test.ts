/*
 * Runs the update request against a real temporary folder, with small shell scripts in place of
 * the desktop's programs. The scripts note what they were given, so a test can tell whether the
 * package, its folder or nothing was opened. The table is set up once, while the offer, the
 * package and the scripts are renewed before each test, so a test may spoil them freely.
 */
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import type { VersionData } from "../bridge/update.ts";
import { fakeWindow } from "./fakeShell.ts";
import { createRequestTable } from "./requestTable.ts";
import { serveUpdates } from "./updates.ts";

const disk = mkdtempSync(join(tmpdir(), "kelvo-updates-"));
const file = join(disk, "updateFile", "DezazIduze_9.1.deb");
const content = "a package";
const described = { fileSize: content.length, sha256: createHash("sha256").update(content).digest("hex") };
let offer: Partial<VersionData>;
afterAll(() => rmSync(disk, { recursive: true }));

const table = createRequestTable();
serveUpdates({
  table,
  dataDir: disk,
  // Requests other than the one for the offer fail with code 1. The offer is read at each call, so
  // later changes to it count.
  invoke: async (name) => ({ code: name === "setting/getUpdateInfo" ? 0 : 1, data: offer }) as never,
  log: () => {},
});
const install = (version: string) =>
  table.request({ window: fakeWindow(1), kind: "own" }, "install_update", [version], "answered");

/** Installs a program that writes its arguments to a file. */
function program(name: string, script: string): void {
  // The script runs before the argument is noted, so an exit in it leaves no trace of that call.
  writeFileSync(join(disk, name), `#!/bin/sh\n${script}\necho "$1" >> "${disk}/given to ${name}"\n`, { mode: 0o755 });
}
const given = () =>
  existsSync(join(disk, "given to xdg-open")) && readFileSync(join(disk, "given to xdg-open"), "utf8");

beforeEach(() => {
  // The folder comes first in PATH, so its scripts are found before the real programs of the same
  // name.
  vi.stubEnv("PATH", disk + delimiter + process.env.PATH);
  // without a file manager on the bus, folders are opened by the opener
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
  mkdirSync(join(disk, "updateFile"), { recursive: true });
  writeFileSync(file, content);
  // Any output counts as an installer; printing nothing means that there is none.
  program("xdg-mime", "echo installer.desktop");
  program("xdg-open", "");
  rmSync(join(disk, "given to xdg-open"), { force: true });
  offer = { hasNewVersion: true, version: "9.1", ...described };
});

test("the offered package is passed to the desktop's installer", async () => {
  expect(await install("9.1")).toBe("taken");
  expect(given()).toBe(`${file}\n`);
});

// "b package" still has 9 bytes, so only the checksum gives it away; the cut leaves "ckage", whose
// 5 bytes differ in size too.
test.each<[string, () => void]>([
  ["one changed byte", () => writeFileSync(file, content.replace("a", "b"))],
  ["half of it", () => writeFileSync(file, content.slice(4))],
  ["none", () => rmSync(file)],
])("%s is not opened, and is deleted", async (_, spoil) => {
  spoil();
  expect(await install("9.1")).toBe("spoilt");
  expect([given(), existsSync(file)]).toEqual([false, false]);
});

// The withdrawn offer names 9.0, so its size and checksum are not applied to 9.1, and the package
// counts as unchecked instead of spoilt.
test.each<[string, () => void, outcome: string]>([
  ["no checksum", () => delete offer.sha256, "unchecked"],
  ["an offer that was withdrawn", () => Object.assign(offer, { hasNewVersion: false, version: "9.0" }), "unchecked"],
  ["no program for packages", () => program("xdg-mime", ""), "noInstaller"],
  ["a program that refuses", () => program("xdg-open", 'case "$1" in *.deb) exit 4; esac'), "refused"],
])("with %s the package is kept and its folder shown", async (_, change, outcome) => {
  change();
  expect(await install("9.1")).toBe(outcome);
  // When the opener refuses the package, it exits before noting it, so the folder is the only line
  // here as well.
  expect(given()).toBe(`${join(disk, "updateFile")}\n`);
  expect(readFileSync(file, "utf8")).toBe(content);
});

test("nothing is opened once a newer version is offered", async () => {
  offer.version = "9.2";
  expect(await install("9.1")).toBe("replaced");
  expect(given()).toBe(false);
});

// The version becomes part of a file name, so it is refused before a path is built from it.
test.each(["../9.1", "", "9.1/../../x"])("%j is refused as a version", async (version) => {
  await expect(install(version)).rejects.toThrow("No version");
  expect(given()).toBe(false);
});
