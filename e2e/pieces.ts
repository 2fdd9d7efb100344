/** For tests of single parts of the pages, which need a real browser but no client. */
import { execFileSync } from "node:child_process";
import vue from "@vitejs/plugin-vue";
import { type Browser, chromium, type Page } from "playwright-core";
import { build } from "vite";

export function launchBrowser(): Promise<Browser> {
  const program = execFileSync("which", [process.env.KELVO_BROWSER ?? "chromium"], { encoding: "utf8" });
  return chromium.launch({ executablePath: program.trim() });
}

/** A module and everything that it imports, as one script. */
export const scriptOf = async (entry: string): Promise<string> => (await pieceOf(entry)).script;

/** The same with its styles, for tests that depend on sizes. */
export async function pieceOf(entry: string): Promise<{ script: string; styles: string }> {
  const built = await build({
    configFile: false,
    logLevel: "error",
    plugins: [vue()],
    define: { "process.env.NODE_ENV": '"production"' },
    build: { write: false, lib: { entry, formats: ["iife"], name: "bundle" } },
  });
  const [bundle] = [built].flat();
  if (!bundle || !("output" in bundle)) throw new Error("Nothing was built");
  const styles = bundle.output.flatMap((file) =>
    file.type === "asset" && file.fileName.endsWith(".css") ? file.source : [],
  );
  return { script: bundle.output[0].code, styles: styles.join("") };
}

const ADDRESS = "https://app.invalid/";

/** Opens a page that contains nothing else. */
export async function pageWith(
  browser: Browser,
  { script, styles }: Awaited<ReturnType<typeof pieceOf>>,
): Promise<Page> {
  const page = await browser.newPage();
  await page.route("**/*", (route) =>
    route.fulfill(route.request().url() === ADDRESS ? { contentType: "text/html", body: "<!doctype html>" } : {}),
  );
  await page.goto(ADDRESS);
  await page.addStyleTag({ content: styles });
  await page.addScriptTag({ content: script });
  return page;
}
