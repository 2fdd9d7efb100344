import type { Organisation } from "../data/organisation.ts";
import type { Log } from "../log.ts";
import { policy } from "../profile/policies.ts";
import { SITES, type SiteName, siteNames } from "./addresses.ts";
import type { Neighbour } from "./neighbours.ts";
import { newPort } from "./tables.ts";

/**
 * The organisation's web sites, which can only be reached on this machine. All clients stand by to serve them on the
 * same port, so that they stay available when one client ends or is suspended.
 */
export interface Sites {
  /** The port of the sites, where only clients of this organisation answer. The first call makes this client one. */
  port(): Promise<number>;
  /** Leaves the sites to other clients. Serves them again when nobody else does. */
  letGo(): void;
  close(): void;
}

const LOOK_EVERY_MS = 1000;
/** How often an address is tried that was free a moment ago, or does not answer. */
const ATTEMPTS = 3;
/**
 * Sockets with which a client takes a place. The system goes on giving a suspended client its share of the connections,
 * so there have to be many beside it.
 */
const SOCKETS: Partial<Record<Neighbour, number>> = { nobody: 1, silent: 50 };

export function openSites(organisation: Organisation, log: Log): Sites {
  /** What this client serves, by address and port. */
  const served = new Map<string, { sockets: number; stops: (() => void)[] }>();
  let isClosed = false;
  let finding: Promise<number> | undefined;
  let watch: NodeJS.Timeout | undefined;

  const placeOf = (site: SiteName, port: number) => ({ host: SITES[site].address, port });
  const servedAt = (site: SiteName, port: number) => served.get(`${site}:${port}`);
  const servesAll = (port: number) => siteNames.every((site) => servedAt(site, port));

  /** Resolves with false if another account has the address. */
  async function serve(site: SiteName, port: number, sockets: number): Promise<boolean> {
    const known = servedAt(site, port) ?? { sockets: 0, stops: [] };
    if (known.sockets >= sockets) return true;
    // Loaded when needed: many clients never show a page of these sites.
    const { serveAt } = await import("./serving.ts");
    const stop = await serveAt(placeOf(site, port), { site, organisation, log }, sockets).catch(() => undefined);
    if (!stop) return false;
    known.sockets = sockets;
    known.stops.push(stop);
    served.set(`${site}:${port}`, known);
    if (isClosed) letGo();
    return true;
  }

  /** Makes sure that nobody but clients of this organisation answers here. */
  async function secure(site: SiteName, port: number): Promise<boolean> {
    const { neighbourAt } = await import("./neighbours.ts");
    for (let attempt = 0; attempt < ATTEMPTS && !isClosed; attempt++) {
      if (servedAt(site, port)) return true;
      const neighbour = await neighbourAt(organisation, placeOf(site, port));
      if (neighbour === "stranger") return false;
      // Only programs of one account can share an address. So whoever is there needs no proof if this succeeds.
      if (await serve(site, port, SOCKETS[neighbour] ?? 1)) return true;
      if (neighbour === "colleague") return true;
      if (neighbour === "unproven") return false;
    }
    return false;
  }

  async function find(): Promise<number> {
    while (!isClosed) {
      const port = policy(organisation, "sitesPort");
      const areSecure = await Promise.all(siteNames.map((site) => secure(site, port)));
      if (areSecure.every(Boolean)) return port;
      // Another client may have found a free port meanwhile: then that one counts.
      organisation.commit((change) => {
        if (policy(change, "sitesPort") !== port) return;
        change.run`UPDATE policies SET value = ${String(port)} WHERE key = 'formerSitesPort'`;
        change.run`UPDATE policies SET value = ${String(newPort())} WHERE key = 'sitesPort'`;
      });
    }
    throw new Error("The client ends");
  }

  /** Takes over from clients that have ended or do not answer. */
  async function standBy(port: number): Promise<void> {
    const { neighbourAt } = await import("./neighbours.ts");
    const asked = siteNames.find((site) => !servedAt(site, port)) ?? "home";
    const neighbour = await neighbourAt(organisation, placeOf(asked, port));
    const sockets = SOCKETS[neighbour];
    if (sockets && !isClosed) await Promise.all(siteNames.map((site) => serve(site, port, sockets)));
  }

  async function look(): Promise<void> {
    try {
      // Pages that are open, and addresses that people have kept, may still name the former port.
      const ports = new Set([policy(organisation, "sitesPort"), policy(organisation, "formerSitesPort")]);
      await Promise.all([...ports].map(standBy));
    } catch {
      // The organisation's file is out of reach.
    }
    if (!isClosed) watch = setTimeout(look, LOOK_EVERY_MS).unref();
  }

  function letGo(): void {
    for (const stop of [...served.values()].flatMap(({ stops }) => stops)) stop();
    served.clear();
  }

  return {
    async port() {
      const port = policy(organisation, "sitesPort");
      if (servesAll(port)) return port;
      finding ??= find().finally(() => {
        finding = undefined;
      });
      const found = await finding;
      watch ??= setTimeout(look, LOOK_EVERY_MS).unref();
      return found;
    },
    letGo,
    close() {
      isClosed = true;
      clearTimeout(watch);
      letGo();
    },
  };
}
