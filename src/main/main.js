// The host's only JavaScript. It is read before the cache is on: as TypeScript it would load the compiler at each start.
import { enableCompileCache } from "node:module";
import { join } from "node:path";

// Compiling the sources anew would double the time to the first window. Worker threads take the folder from here.
process.env.NODE_COMPILE_CACHE ??= join(import.meta.dirname, "../../node_modules/.cache/host");
enableCompileCache(process.env.NODE_COMPILE_CACHE);

const { start } = await import("./start.ts");
await start(process.argv.slice(2));
