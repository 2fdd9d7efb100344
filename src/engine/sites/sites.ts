import type { Organisation } from "../data/organisation.ts";
import type { Log } from "../log.ts";
import { policy } from "../profile/policies.ts";
import { newPort } from "./tables.ts";

/**
 * The organisation's web sites, on this machine alone. Each of its clients serves all of them on the same port, so that
 * they go on when one client ends.
 */
export interface Sites {
  /** Where they are. From now on this client serves them too. */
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
    // Many clients end without ever having shown a page: they do without a server.
    const { nameAt, serveAt } = await import("./serving.ts");
    const { id } = organisation.row<{ id: string }>`SELECT id FROM organisation`!;
    while (!isClosed) {
      stop();
      const port = policy(organisation, "sitesPort");
      const present = await nameAt(port);
      if (present === undefined || present === id) {
        const end = await serveAt(port, id, { organisation, log }).catch(() => undefined);
        if (end) served = { port, stop: end };
        // The system keeps apart what several users serve: then another one's client does it alone.
        if (end || present === id) return port;
      }
      const other = String(newPort());
      // Unless another client has found a free one meanwhile.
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
