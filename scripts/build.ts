/** Builds the pages. */
import { renameSync, rmSync, utimesSync } from "node:fs";
import { build } from "vite";

const started = new Date();
const fresh = `.cache/dist-${process.pid}`;
const old = `${fresh}-old`;

try {
  await build({ build: { outDir: `../../${fresh}`, emptyOutDir: true }, logLevel: "warn" });
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
// A source that was changed during the build has to look newer than its result.
utimesSync(`${fresh}/index.html`, started, started);

// Exchanged at once: a client that is running meanwhile never finds half a build.
try {
  renameSync("dist", old);
} catch {
  // the first build
}
renameSync(fresh, "dist");
rmSync(old, { recursive: true, force: true });
