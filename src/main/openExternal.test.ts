import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openExternal } from "./openExternal.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "kelvo-open-"));
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** A desktop whose opener writes down what it gets. */
function installOpener(exitCode = 0): void {
  const program = join(folder, "xdg-open");
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > "${folder}/given"\nexit ${exitCode}\n`);
  chmodSync(program, 0o755);
  vi.stubEnv("PATH", folder + delimiter + process.env.PATH);
}

test.each([
  ["https://a.example/?a=1&b=$(x);'y' z", "https://a.example/?a=1&b=$(x);%27y%27%20z"],
  ["mailto:me@a.example", "mailto:me@a.example"],
  ["cabora://doc/1", "cabora://doc/1"],
])("%s is handed over in one piece", async (url, given) => {
  installOpener();
  await openExternal(url);
  expect(readFileSync(join(folder, "given"), "utf8")).toBe(`${given}\n`);
});

test.each(["file:///etc/passwd", "javascript:alert(1)", "java\tscript:x", "/etc/passwd", "--help", ""])(
  "%j stays inside",
  async (url) => {
    installOpener();
    await expect(openExternal(url)).rejects.toThrow("not opened");
    expect(() => readFileSync(join(folder, "given"))).toThrow();
  },
);

test("a desktop that has no program for it", async () => {
  installOpener(3);
  await expect(openExternal("cabora://doc/1")).rejects.toThrow("No program");
  vi.stubEnv("PATH", "");
  await expect(openExternal("cabora://doc/1")).rejects.toThrow("ENOENT");
});
