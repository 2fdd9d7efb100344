/** Web sites of strangers, for clients to show. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { onTestFinished } from "vitest";

export interface Site {
  origin: string;
  /** What was asked for so far: "POST /order?id=1 what was sent". */
  asked: string[];
}

/** Pages by their paths. Any other path has none. Each site is a stranger to those on other addresses and ports. */
export async function site(pages: Record<string, string>, port = 0, address = "127.0.0.9"): Promise<Site> {
  const asked: string[] = [];
  const server = createServer(async (request, response) => {
    const { method, url = "/" } = request;
    const sent = await text(request);
    asked.push([method === "GET" ? "" : method, url, sent].filter(Boolean).join(" "));
    const page = pages[new URL(url, "http://site").pathname];
    response.writeHead(page === undefined ? 404 : 200, { "Content-Type": "text/html; charset=utf-8" });
    response.end(page);
  });
  await new Promise<void>((resolve) => server.listen(port, address, resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { origin: `http://${address}:${(server.address() as AddressInfo).port}`, asked };
}
