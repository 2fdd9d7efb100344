import { spawnSync } from "node:child_process";
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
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
