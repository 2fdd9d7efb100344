/** Web sites whose pages run scripts for a test and return the results. */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { onTestFinished } from "vitest";
import { eventually, PATIENCE_MS } from "./eventually.ts";

/** `call` resolves with the client's answer. */
const page = (content: string) => `<!doctype html><title>${content ? "Page" : "Frame"}</title>${content}<script>
  const call = (name, params) => new Promise((answered) => MivoraJSBridge.invoke(name, params, answered));
  const hear = (name) => new Promise((heard) => MivoraJSBridge.on(name, heard));
  (async () => {
    for (;;) {
      const order = await (await fetch("/orders?" + location.pathname)).text();
      const answer = await eval(order);
      await fetch("/answers?" + location.pathname, { method: "POST", body: JSON.stringify(answer ?? null) });
    }
  })();
</script>`;

export interface TalkingSite {
  origin: string;
  /** Runs the script in the page that was opened last at this path. Without an answer the error names the script. */
  run(path: string, script: string): Promise<unknown>;
}

interface Place {
  address?: string;
  port?: number;
  /** Handles a request in place of the pages, and returns whether it did. */
  handle?: (request: IncomingMessage, response: ServerResponse) => boolean;
}

/** The content of the pages by path. All other paths have an empty page. */
export async function talkingSite(
  contents: Record<string, string> = {},
  { address = "127.0.0.9", port = 0, handle }: Place = {},
): Promise<TalkingSite> {
  const waiting = new Map<string, ServerResponse>();
  const answers = new Map<string, PromiseWithResolvers<unknown>>();
  const server = createServer(async (request, response) => {
    if (handle?.(request, response)) return;
    const { pathname, search } = new URL(request.url ?? "", "http://site");
    const path = search.slice(1);
    if (pathname === "/orders") {
      response.setHeader("Cache-Control", "no-store"); // a page to which somebody goes back would get its last order again
      waiting.set(path, response);
      response.on("close", () => waiting.get(path) === response && waiting.delete(path));
    } else if (pathname === "/answers") {
      answers.get(path)?.resolve(JSON.parse(await text(request)));
      response.end();
    } else {
      response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" });
      response.end(page(contents[pathname] ?? ""));
    }
  });
  await new Promise<void>((resolve, reject) => server.once("error", reject).listen(port, address, resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return {
    origin: `http://${address}:${(server.address() as AddressInfo).port}`,
    async run(path, script) {
      const page = await eventually(() => waiting.get(path) ?? Promise.reject(new Error(`No page is at ${path}`)));
      waiting.delete(path);
      const answer = Promise.withResolvers<unknown>();
      answers.set(path, answer);
      page.end(script);
      const noAnswer = setTimeout(() => answer.reject(new Error(`The page has not answered ${script}`)), PATIENCE_MS);
      return answer.promise.finally(() => clearTimeout(noAnswer));
    },
  };
}
