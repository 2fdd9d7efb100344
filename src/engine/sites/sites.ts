import type { Organisation } from "../data/organisation.ts";
import type { Log } from "../log.ts";
import { policy } from "../profile/policies.ts";
import { newPort } from "./tables.ts";

/**
 * The organisation's web sites, which can only be reached on this machine. All clients serve them on the same port, so
 * that they stay available when one client ends.
 */
export interface Sites {
  /** The port of the sites. The first call makes this client serve them too. */
  port(): Promise<number>;
  close(): void;
}

export function openSites(organisation: Organisation, log: Log): Sites {
  let served: { port: number; stop: () => void } | undefined;
  let starting: Promise<number> | undefined;
  let isClosed = false;

  const stop = () => {
    served?.stop();
    served = undefined;
  };

  async function start(): Promise<number> {
    // Loaded when needed: many clients never show a page of these sites.
    const { nameAt, serveAt } = await import("./serving.ts");
    const { id } = organisation.row<{ id: string }>`SELECT id FROM organisation`!;
    while (!isClosed) {
      stop();
      const port = policy(organisation, "sitesPort");
      const present = await nameAt(port);
      if (present === undefined || present === id) {
        const end = await serveAt(port, id, { organisation, log }).catch(() => undefined);
        if (end) served = { port, stop: end };
        // This fails if a client of another user serves the port. Then that one serves it alone.
        if (end || present === id) return port;
      }
      const other = String(newPort());
      // Another client may have found a free port meanwhile: then that one counts.
      organisation.commit(
        (change) =>
          change.run`UPDATE policies SET value = ${other} WHERE key = 'sitesPort' AND value = ${String(port)}`,
      );
    }
    throw new Error("The client ends");
  }

  return {
    async port() {
      if (served?.port === policy(organisation, "sitesPort")) return served.port;
      starting ??= start().finally(() => {
        starting = undefined;
        if (isClosed) stop();
      });
      return starting;
    },
    close() {
      isClosed = true;
      stop();
    },
  };
}
