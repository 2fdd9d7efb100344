// The host's only JavaScript file. It runs before the compile cache is on, and as TypeScript it would load the compiler
// at each start.
import { realpathSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

// The folder of this very build: a later one changes only where the link leads.
const build = realpathSync(join(import.meta.dirname, "../../dist/current"));
// Compiling the code again would double the time to the first window. Threads and further processes use the same cache.
process.env.NODE_COMPILE_CACHE = join(build, "compiled");
enableCompileCache(process.env.NODE_COMPILE_CACHE);

const { start } = await import(pathToFileURL(join(build, "host/start.js")).href);
await start(process.argv.slice(2), join(build, "pages"));
