/*
 * Runs openExternal against real child processes, with small shell scripts in place of the
 * desktop's opener and the browser. Each script writes its arguments to a file in a temporary
 * folder at the front of PATH, so a test reads that file to learn what was started and with what.
 * If the file is absent, the program was not run.
 */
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

/** Installs a program that writes its arguments to a file, in the place of the desktop's opener or another program. */
function installOpener(exitCode = 0, name = "xdg-open"): void {
  const program = join(folder, name);
  // Each argument gets a line of its own, so an address split in two would show as two lines. The
  // exit code decides whether openExternal takes the address as opened.
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > "${folder}/given to ${name}"\nexit ${exitCode}\n`);
  chmodSync(program, 0o755);
  vi.stubEnv("PATH", folder + delimiter + process.env.PATH);
}

const givenTo = (name = "xdg-open") => readFileSync(join(folder, `given to ${name}`), "utf8");

test.each([
  ["https://a.example/?a=1&b=$(x);'y' z", "https://a.example/?a=1&b=$(x);%27y%27%20z"],
  ["mailto:me@a.example", "mailto:me@a.example"],
  ["cabora://doc/1", "cabora://doc/1"],
])("%s is passed to the desktop as one argument", async (url, given) => {
  installOpener();
  await openExternal(url);
  expect(givenTo()).toBe(`${given}\n`);
});

test.each(["file:///etc/passwd", "javascript:alert(1)", "java\tscript:x", "/etc/passwd", "--help", ""])(
  "%j is not opened outside the client",
  async (url) => {
    installOpener();
    await expect(openExternal(url)).rejects.toThrow("not opened");
    expect(givenTo).toThrow();
  },
);

test("links allowed by the organisation open outside, but never files of this machine", async () => {
  installOpener();
  // The list names "file" on purpose: NEVER is checked before the list, so allowing that scheme
  // has no effect.
  const allowed = async () => ["crm", "file"];
  await openExternal("crm:7", undefined, allowed);
  expect(givenTo()).toBe("crm:7\n");
  await expect(openExternal("file:///etc/passwd", undefined, allowed)).rejects.toThrow("not opened");
  await expect(openExternal("other:7", undefined, allowed)).rejects.toThrow("not opened");
});

test("without a program for an address, the answer says so", async () => {
  installOpener(3);
  // The pattern ends right after doc/1, so the message has to leave out the query and the
  // fragment.
  await expect(openExternal("cabora://doc/1?key=7#k")).rejects.toThrow(/^No program opens cabora:..doc.1$/);
  vi.stubEnv("PATH", "");
  await expect(openExternal("cabora://doc/1")).rejects.toThrow("No program");
});

test("a chosen browser opens the address, and the default one if that fails", async () => {
  installOpener();
  installOpener(0, "google-chrome");
  await openExternal("https://a.example/", "chrome");
  expect(givenTo("google-chrome")).toBe("https://a.example/\n");
  expect(givenTo).toThrow();

  // Overwrites the first script. The browser now exits with 1, so takes gives false and xdg-open
  // receives the same address.
  installOpener(1, "google-chrome");
  await openExternal("https://a.example/", "chrome");
  expect(givenTo()).toBe("https://a.example/\n");
});
