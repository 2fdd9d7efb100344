import { mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** A desktop whose browser writes down what it is asked to open. */
export function withBrowser() {
  const folder = mkdtempSync(join(tmpdir(), "browser-"));
  const file = join(folder, "opened");
  writeFileSync(file, "");
  writeFileSync(join(folder, "xdg-open"), `#!/bin/sh\necho "$1" >> ${file}\n`, { mode: 0o755 });
  return { env: { PATH: `${folder}:${process.env.PATH}` }, opened: () => readFileSync(file, "utf8").trim() };
}
