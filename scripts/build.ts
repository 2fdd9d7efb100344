/**
 * Builds the pages and the host. Each build has a folder of its own, to which `dist/current` leads. A client that is
 * running keeps to its build, and finds there what it loads later.
 */
import { globSync, renameSync, rmSync, statSync, symlinkSync, utimesSync } from "node:fs";
import { basename } from "node:path";
import { build } from "vite";

/** A running client loses what it has not loaded yet only after so many later builds. */
const KEPT_BUILDS = 5;

const started = new Date();
const fresh = `dist/${started.getTime()}-${process.pid}`;

try {
  await Promise.all([
    build({ build: { outDir: `../../${fresh}/pages`, emptyOutDir: true }, logLevel: "warn" }),
    build({ configFile: "vite.host.config.ts", build: { outDir: `${fresh}/host` }, logLevel: "warn" }),
  ]);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  rmSync(fresh, { recursive: true, force: true });
  process.exit(1);
}
// The build counts as made when it began, so that a source that was changed meanwhile is newer.
utimesSync(`${fresh}/pages/index.html`, started, started);

// The link is replaced in a single step, so that a client that starts now finds one build or the other.
symlinkSync(basename(fresh), `${fresh}/link`);
renameSync(`${fresh}/link`, "dist/current");

const age = (folder: string) => statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? 0;
const builds = globSync("dist/*", { exclude: ["dist/current"] }).sort((a, b) => age(b) - age(a));
for (const old of builds.slice(KEPT_BUILDS)) {
  try {
    rmSync(old, { recursive: true, force: true });
  } catch {
    // Another user has made it, or a client is writing into it. The next build tries again.
  }
}
