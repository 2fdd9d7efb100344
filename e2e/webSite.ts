/** Foreign web sites that clients can show. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { onTestFinished } from "vitest";

export interface Site {
  origin: string;
  /** All requests so far, such as "POST /order?id=1 what was sent". */
  asked: string[];
}

/**
 * Starts a site with these pages by path. Other paths do not exist. Each address and port counts as a separate site.
 */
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
