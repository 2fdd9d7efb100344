import { randomUUID } from "node:crypto";
import { createServer as createWebServer } from "node:http";
import { createServer, type Server } from "node:net";
import { answer, type Served } from "./answering.ts";
import { type Place, proveIdentity } from "./neighbours.ts";

/** Limits what somebody can occupy who opens connections and says little. */
const LIMITS = { headersTimeout: 10_000, requestTimeout: 60_000, connectionsCheckingInterval: 5000 };
const MOST_CONNECTIONS = 1000;

/**
 * Serves a site at one address. Clients of one account can do so at once. The system distributes the connections evenly
 * among all sockets there, so that many of them leave little to others. Fails if another account has the address.
 * Returns a function that stops it.
 */
export async function serveAt(
  place: Place,
  { noteUse, ...served }: Omit<Served, "origin" | "tenure"> & { noteUse(): void },
  sockets: number,
): Promise<() => void> {
  const { host, port } = place;
  const origin = `http://${host}:${port}`;
  const tenure = randomUUID();
  const web = createWebServer(LIMITS, (request, response) => {
    // The next request may then reach another client, should this one be suspended.
    response.shouldKeepAlive = false;
    if (proveIdentity(served.organisation, request, response)) return;
    noteUse();
    answer({ ...served, origin, tenure }, request, response);
  });
  const servers: Server[] = [];
  const stop = () => {
    for (const server of servers) server.close();
    web.closeIdleConnections();
  };
  try {
    while (servers.length < sockets) {
      const server: Server = servers.length === 0 ? web : createServer((socket) => web.emit("connection", socket));
      server.maxConnections = MOST_CONNECTIONS;
      const { promise, resolve, reject } = Promise.withResolvers<void>();
      server.once("error", reject).listen({ host, port, reusePort: true }, resolve);
      await promise;
      servers.push(server);
    }
    return stop;
  } catch (error) {
    stop();
    throw error;
  }
}
