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
  /** Begins to serve the sites, or to wait for the end of whoever does, unless this client does so already. */
  expectVisitors(): void;
  /** Leaves the sites to other clients. Serves them again when nobody else does. */
  letGo(): void;
  close(): void;
}

const LOOK_EVERY_MS = 1000;
/** After so long without a visitor, a client that serves the sites need not look who else does. */
const QUIET_AFTER_MS = 60_000;
/** How many ports are tried. */
const MOST_PORTS = 10;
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
  let lastUse = 0;
  let watch: NodeJS.Timeout | undefined;

  const noteUse = () => {
    lastUse = performance.now();
  };
  const isQuiet = () => performance.now() - lastUse > QUIET_AFTER_MS;
  const placeOf = (site: SiteName, port: number) => ({ host: SITES[site].address, port });
  const servedAt = (site: SiteName, port: number) => served.get(`${site}:${port}`);
  const servesAll = (port: number) => siteNames.every((site) => servedAt(site, port));

  /** Resolves with false if another account has the address. */
  async function serve(site: SiteName, port: number, sockets: number): Promise<boolean> {
    if ((servedAt(site, port)?.sockets ?? 0) >= sockets) return true;
    // Loaded when needed: many clients never show a page of these sites.
    const { serveAt } = await import("./serving.ts");
    const what = { site, organisation, log, noteUse };
    const stop = await serveAt(placeOf(site, port), what, sockets).catch(() => undefined);
    if (!stop) return false;
    const { stops = [] } = servedAt(site, port) ?? {};
    served.set(`${site}:${port}`, { sockets, stops: [...stops, stop] });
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
    for (let tried = 0; tried < MOST_PORTS && !isClosed; tried++) {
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
    throw new Error("No port can be had");
  }

  /**
   * Takes over from clients that have ended or do not answer. Where several share an address, chance decides which of
   * them is asked.
   */
  async function standBy(port: number, asked: readonly SiteName[]): Promise<void> {
    const { neighbourAt } = await import("./neighbours.ts");
    const neighbours = await Promise.all(asked.map((site) => neighbourAt(organisation, placeOf(site, port))));
    const sockets = Math.max(...neighbours.map((neighbour) => SOCKETS[neighbour] ?? 0));
    if (sockets && !isClosed) await Promise.all(siteNames.map((site) => serve(site, port, sockets)));
  }

  async function look(): Promise<void> {
    try {
      // Pages that are open, and addresses that people have kept, may still name the former port.
      const ports = new Set([policy(organisation, "sitesPort"), policy(organisation, "formerSitesPort")]);
      const watched = [...ports].filter((port) => !isQuiet() || !servesAll(port));
      await Promise.all(
        watched.map((port) => standBy(port, [siteNames.find((site) => !servedAt(site, port)) ?? "home"])),
      );
    } catch {
      // The organisation's file is out of reach.
    }
    if (!isClosed) watch = setTimeout(look, LOOK_EVERY_MS).unref();
  }

  function letGo(): void {
    for (const stop of [...served.values()].flatMap(({ stops }) => stops)) stop();
    served.clear();
  }

  async function port(): Promise<number> {
    const wasQuiet = isQuiet();
    noteUse();
    const port = policy(organisation, "sitesPort");
    if (servesAll(port)) {
      // Another client may have been suspended meanwhile.
      if (wasQuiet) await standBy(port, siteNames);
      return port;
    }
    finding ??= find().finally(() => {
      finding = undefined;
    });
    const found = await finding;
    watch ??= setTimeout(look, LOOK_EVERY_MS).unref();
    return found;
  }

  return {
    port,
    expectVisitors() {
      if (!watch && !finding) port().catch((error) => log.note(3, `[sites] visitors have to wait: ${error}`));
    },
    letGo,
    close() {
      isClosed = true;
      clearTimeout(watch);
      letGo();
    },
  };
}
