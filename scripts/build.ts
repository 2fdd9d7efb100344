/** Builds the pages and the host. */
import { renameSync, rmSync, utimesSync } from "node:fs";
import { build } from "vite";

const started = new Date();
const fresh = `.cache/dist-${process.pid}`;
const old = `${fresh}-old`;

try {
  await Promise.all([
    build({ build: { outDir: `../../${fresh}/pages`, emptyOutDir: true }, logLevel: "warn" }),
    build({ configFile: "vite.host.config.ts", build: { outDir: `${fresh}/host` }, logLevel: "warn" }),
  ]);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
// The build counts as made when it began, so that a source that was changed meanwhile is newer.
utimesSync(`${fresh}/pages/index.html`, started, started);

// The new build replaces the old one in a single step, so that a running client never finds an incomplete one.
try {
  renameSync("dist", old);
} catch {
  // the first build
}
renameSync(fresh, "dist");
rmSync(old, { recursive: true, force: true });
