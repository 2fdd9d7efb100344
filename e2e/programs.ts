/** Replaces programs of the desktop that a client calls. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { inject, onTestFinished } from "vitest";

/** The folder in which clients look for programs first. */
export const PROGRAMS = mkdtempSync(join(inject("runFolder"), "programs-"));

/**
 * This program is always replaced. The real one would open a browser that stays on the display and covers the windows
 * of later tests.
 */
const OPENER = "xdg-open";
write(OPENER, "exit 0");

/** Installs a program until the test ends, and returns its path. */
export function program(name: string, script: string): string {
  onTestFinished(() => (name === OPENER ? void write(name, "exit 0") : rmSync(join(PROGRAMS, name), { force: true })));
  return write(name, script);
}

function write(name: string, script: string): string {
  const file = join(PROGRAMS, name);
  rmSync(file, { force: true }); // a program that is still running cannot be overwritten
  writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return file;
}

/**
 * Installs a browser that records the addresses that it is asked to open. `before` are commands that run first and may
 * end it. Returns a function that reads the record.
 */
export function listeningBrowser(before = ""): () => string {
  const file = join(mkdtempSync(join(tmpdir(), "browser-")), "opened");
  writeFileSync(file, "");
  program("xdg-open", `${before}\necho "$1" >> ${file}`);
  return () => readFileSync(file, "utf8").trim();
}
