// The host's only JavaScript file. It runs before the compile cache is on, and as TypeScript it would load the compiler
// at each start.
import { enableCompileCache } from "node:module";
import { join } from "node:path";

// Compiling the sources again would double the time to the first window. Worker threads use the same folder.
process.env.NODE_COMPILE_CACHE ??= join(import.meta.dirname, "../../node_modules/.cache/host");
enableCompileCache(process.env.NODE_COMPILE_CACHE);

const { start } = await import("../../dist/host/start.js");
await start(process.argv.slice(2));
