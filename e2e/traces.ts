import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { App } from "./app.ts";

/** Everything that a client has printed or written into its folder, as one text. */
export function traces({ dataDir, output }: App): string {
  const files = readdirSync(dataDir, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), "latin1")).join("\n") + output();
}
