/** Programs of the desktop that a client calls, as a test wants them. */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { inject, onTestFinished } from "vitest";

/** Where clients look first. */
export const PROGRAMS = mkdtempSync(join(inject("runFolder"), "programs-"));

/** The real one would open a browser that stays on the display, before the windows of all later tests. */
const OPENER = "xdg-open";
write(OPENER, "exit 0");

/** It is there until the test ends. Gives its file. */
export function program(name: string, script: string): string {
  onTestFinished(() => (name === OPENER ? void write(name, "exit 0") : rmSync(join(PROGRAMS, name), { force: true })));
  return write(name, script);
}

function write(name: string, script: string): string {
  const file = join(PROGRAMS, name);
  rmSync(file, { force: true }); // one that still runs cannot be written over
  writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return file;
}

/** A browser that writes down what it is asked to open, unless `before` ends it. Gives the way to read that. */
export function listeningBrowser(before = ""): () => string {
  const file = join(mkdtempSync(join(tmpdir(), "browser-")), "opened");
  writeFileSync(file, "");
  program("xdg-open", `${before}\necho "$1" >> ${file}`);
  return () => readFileSync(file, "utf8").trim();
}
