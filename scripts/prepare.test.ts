import { spawnSync } from "node:child_process";
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";

let bin: string;

beforeEach(() => {
  bin = mkdtempSync(join(tmpdir(), "kelvo-bin-"));
  program("sudo", 'shift; exec "$@"');
  program("npm", "exit 1"); // the tests must not change the packages with which they run
  program("fc-list", "echo Noto");
});

afterEach(() => rmSync(bin, { recursive: true }));

function program(name: string, script: string) {
  writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`);
  chmodSync(join(bin, name), 0o755);
}

/** Runs the script on a machine that lacks only the browser. */
function prepare() {
  const env = { ...process.env, PATH: `${bin}:${process.env.PATH}`, KELVO_BROWSER: "missing-browser" };
  return spawnSync(process.execPath, ["scripts/prepare.mjs"], { env, encoding: "utf8" });
}

test("a package that cannot be installed is named in one line, with the way out", () => {
  program("apt-get", 'echo "W: Failed to fetch the list"; echo "E: Unable to locate package" >&2; exit 100');
  const { status, stderr } = prepare();
  expect(status).toBe(1);
  expect(stderr).toMatch(/^Could not install chromium.*Failed to fetch.*sudo apt-get install chromium.*\n$/);
});

test("what is missing is installed once", () => {
  program("apt-get", `cp ${bin}/sudo ${bin}/missing-browser`);
  expect(prepare()).toMatchObject({ status: 0, stdout: expect.stringContaining("Installing chromium") });
  expect(prepare()).toMatchObject({ status: 0, stdout: "" });
});

test("a machine that lacks only emoji gets a font for them", () => {
  program("missing-browser", "exit");
  program("fc-list", 'case "$1" in *zh) echo Noto; esac');
  program("apt-get", "exit");
  expect(prepare()).toMatchObject({ status: 0, stdout: "Installing fonts-noto-color-emoji …\n" });
});

/** Root could write everywhere. */
const AS_ANYBODY = process.getuid?.() === 0 ? ["setpriv", "--bounding-set=-all", "--inh-caps=-all"] : [];

test.each([
  ["starts as it was last built", ["dist/current/pages"], { status: 0, stderr: "" }],
  ["says who can build it when it never was", [], { status: 1, stdout: "" }],
])("in a folder of somebody else the client %s", (_, built, expected) => {
  const folder = join(bin, "client");
  const folders = ["src", "i18n", "static", "node_modules/.bin", ...built].map((name) => join(folder, name));
  for (const path of folders) mkdirSync(path, { recursive: true });
  writeFileSync(join(folder, "node_modules/.bin/node"), "");
  for (const name of built) writeFileSync(join(folder, name, "index.html"), "");
  writeFileSync(join(folder, "package.json"), "{}"); // newer than the build
  chmodSync(folder, 0o555);
  const [program = "", ...args] = [...AS_ANYBODY, process.execPath, resolve("scripts/prepare.mjs"), "build"];
  const env = { ...process.env, PATH: `${bin}:${process.env.PATH}`, KELVO_BROWSER: "sudo" };
  const { status, stdout, stderr } = spawnSync(program, args, { cwd: folder, env, encoding: "utf8" });
  chmodSync(folder, 0o755);
  expect({ status, stdout, stderr }).toMatchObject(expected);
  expect(stdout + stderr).toMatch(/^The client .* Its owner can .*\n$/);
});
