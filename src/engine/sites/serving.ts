import { createServer, get, type Server } from "node:http";
import { SITES, siteNames } from "./addresses.ts";
import { answer, type Served } from "./answering.ts";

/** A header by which the sites of an organisation can be told from another server on their port. */
const NAME_HEADER = "x-organisation";
const PATIENCE_MS = 1000;

/**
 * Serves the sites on this port. Several clients of one user can do so at once, and the system distributes the
 * requests. Returns a function that stops it.
 */
export async function serveAt(port: number, id: string, served: Omit<Served, "site" | "origin">): Promise<() => void> {
  const servers: Server[] = [];
  const stop = () => {
    for (const server of servers) {
      server.close();
      server.closeIdleConnections();
    }
  };
  try {
    for (const site of siteNames) {
      const host = SITES[site].address;
      const origin = `http://${host}:${port}`;
      const server = createServer((request, response) => {
        response.setHeader(NAME_HEADER, id);
        answer({ ...served, site, origin }, request, response);
      });
      servers.push(server);
      const { promise, resolve, reject } = Promise.withResolvers<void>();
      server.once("error", reject).listen({ host, port, reusePort: true }, resolve);
      await promise;
    }
    return stop;
  } catch (error) {
    stop();
    throw error;
  }
}

/** The organisation whose sites answer on this port. Undefined if nobody answers, empty if it is another server. */
export function nameAt(port: number): Promise<string | undefined> {
  return new Promise((resolve) => {
    const asked = get({ host: SITES.home.address, port, timeout: PATIENCE_MS, agent: false }, (answer) => {
      resolve(String(answer.headers[NAME_HEADER] ?? ""));
      asked.destroy();
    });
    asked.on("timeout", () => asked.destroy(new Error("somebody is there, and silent")));
    asked.on("error", (error) => resolve("code" in error && error.code === "ECONNREFUSED" ? undefined : ""));
  });
}
