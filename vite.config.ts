import { cpSync, existsSync } from "node:fs";
import vue from "@vitejs/plugin-vue";
import { defineConfig, type Plugin } from "vite";

/** Not for a file that others load: the entry waits for its first page, which would then wait for the entry. */
const ENTRIES = /\.html|renderer\/main\.ts|pages\/(menu|capture)\//;

export default defineConfig({
  root: "src/renderer",
  publicDir: false,
  // Pictures are addressed, not bundled: which one is shown may depend on language and organisation.
  plugins: [vue({ template: { transformAssetUrls: false } }), staticFolder()],
  build: {
    rolldownOptions: {
      input: ["src/renderer/index.html", "src/renderer/menu.html", "src/renderer/capture.html"],
      // Many small files take longer than one: what all pages need from the start is one, what several need another.
      output: {
        sourcemapExcludeSources: true,
        codeSplitting: {
          groups: [
            { name: "base", tags: ["$initial"], minShareCount: 2 },
            // The first picture does not wait for what only later pages need.
            { name: "first", tags: ["$initial"], test: (id) => !ENTRIES.test(id) },
            // Most windows have no text box.
            { name: "shared", minShareCount: 2, test: /^(?!.*\/openChat\/)/ },
            { name: "openChat", minShareCount: 2 },
          ],
        },
      },
    },
    target: "chrome150",
    // The browser knows module preloading; the stand-in for it would be the only script that is not a file.
    modulePreload: { polyfill: false },
    // The content policy takes fonts and sounds from files only.
    assetsInlineLimit: 0,
    // For `scripts/placeInCode.ts`. No page asks for them, and the client does not serve them.
    sourcemap: "hidden",
    reportCompressedSize: false,
    chunkSizeWarningLimit: 1500,
  },
});

/** Pages name pictures and sounds as "static/…", so the folder keeps its name beside them. */
function staticFolder(): Plugin {
  return {
    name: "static-folder",
    writeBundle({ dir }) {
      if (existsSync("static")) cpSync("static", `${dir}/static`, { recursive: true });
    },
  };
}
