import { dirname, join, relative } from "node:path";
import { defineConfig, type Plugin } from "vite";

/**
 * The host's code in a few files. Node could run the sources, but needs twice the time and work to load hundreds of
 * them in three threads, while the browser is starting beside it.
 */
export default defineConfig({
  plugins: [besideSources()],
  build: {
    ssr: true,
    rolldownOptions: {
      input: ["src/main/start.ts"],
      output: { entryFileNames: "[name].js", chunkFileNames: "[name].js", sourcemapExcludeSources: true },
    },
    target: "node24",
    minify: false,
    sourcemap: "hidden", // for `scripts/placeInCode.ts`
    reportCompressedSize: false,
  },
});

/** Threads get a file of their own. Everything else that a module names by its own place stays with the sources. */
function besideSources(): Plugin {
  return {
    name: "beside-sources",
    transform(code, id) {
      if (!code.includes("import.meta.")) return;
      const folder = relative(this.environment.config.build.outDir, dirname(id));
      const threads = /new URL\("(\.\/.+?)", import\.meta\.url\)/g;
      const moved = code
        .replace(threads, (_, file: string) => {
          const thread = join(dirname(id), file);
          const fileName = relative("src", thread).replaceAll("/", "-").replace(/ts$/, "js");
          this.emitFile({ type: "chunk", id: thread, fileName });
          return `new URL("./${fileName}", import.meta.url)`;
        })
        .replaceAll("import.meta.dirname", `(import.meta.dirname + "/${folder}")`);
      return { code: moved, map: null }; // the lines stay the same
    },
  };
}
