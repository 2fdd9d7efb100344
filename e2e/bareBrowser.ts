/** Shows the client's page in the installed browser without the client, for comparison in benchmarks. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { startBrowser } from "../src/shell/browserProcess.ts";
import { readPageFile } from "../src/shell/pageFiles.ts";
import { MARK } from "./app.ts";

const TELL_PAINT = `<script>
  new PerformanceObserver(() => navigator.sendBeacon("/painted")).observe({ type: "paint", buffered: true });
</script>`;

export interface BareBrowser {
  quit(): Promise<void>;
}

/** Resolves when the page has been painted. */
export async function startBareBrowser(profileDir: string): Promise<BareBrowser> {
  const { promise: painted, resolve: tellPainted } = Promise.withResolvers<void>();
  const server = createServer(async ({ url = "/" }, response) => {
    const { pathname } = new URL(url, "http://localhost");
    if (pathname === "/painted") tellPainted();
    const { code, headers, body } = await readPageFile("dist/current/pages", pathname);
    response.writeHead(code, { "Content-Type": headers["Content-Type"] ?? "text/plain" });
    response.end(pathname === "/index.html" ? String(body).replace("<head>", `<head>${TELL_PAINT}`) : body);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;

  process.env[MARK] = profileDir;
  const browser = startBrowser({
    profileDir,
    firstPage: `http://127.0.0.1:${port}/index.html?lang=zh_CN&system=zh_CN`,
    switches: [],
    debuggingPort: false,
  });
  delete process.env[MARK];
  await painted;
  return {
    async quit() {
      browser.process.kill();
      await browser.exited;
      server.close();
      server.closeAllConnections();
    },
  };
}
