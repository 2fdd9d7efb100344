/** For tests of single pieces of the pages: they need a real browser, but no client. */
import { execFileSync } from "node:child_process";
import vue from "@vitejs/plugin-vue";
import { type Browser, chromium } from "playwright-core";
import { build } from "vite";

export function launchBrowser(): Promise<Browser> {
  const program = execFileSync("which", [process.env.KELVO_BROWSER ?? "chromium"], { encoding: "utf8" });
  return chromium.launch({ executablePath: program.trim() });
}

/** A module with all that it imports, as one script. */
export async function scriptOf(entry: string): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: "error",
    plugins: [vue()],
    define: { "process.env.NODE_ENV": '"production"' },
    build: { write: false, lib: { entry, formats: ["iife"], name: "bundle" } },
  });
  const [bundle] = [built].flat();
  if (!bundle || !("output" in bundle)) throw new Error("Nothing was built");
  return bundle.output[0].code;
}
