import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** A desktop whose browser writes down what it is asked to open. */
export function withBrowser(dataDir: string) {
  const file = join(dataDir, "opened");
  writeFileSync(file, "");
  writeFileSync(join(dataDir, "xdg-open"), `#!/bin/sh\necho "$1" >> ${file}\n`, { mode: 0o755 });
  return { env: { PATH: `${dataDir}:${process.env.PATH}` }, opened: () => readFileSync(file, "utf8").trim() };
}
