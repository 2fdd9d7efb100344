import { randomUUID } from "node:crypto";
import { SERVER_PLACEHOLDER, SIGN_IN_ADDRESS } from "../../common/serverHost.ts";

/**
 * The organisation's web sites. Each has a host name of its own, so that browsers keep them apart. They all use one
 * port, and never 127.0.0.1, because the client blocks that address for web pages of others.
 */
export const SITES = {
  home: { address: "127.0.0.2", placeholder: SERVER_PLACEHOLDER },
  signIn: { address: SIGN_IN_ADDRESS, placeholder: `id.${SERVER_PLACEHOLDER}` },
  news: { address: "127.0.0.4", placeholder: `news.${SERVER_PLACEHOLDER}` },
  leave: { address: "127.0.0.5", placeholder: `leave.${SERVER_PLACEHOLDER}` },
  rooms: { address: "127.0.0.6", placeholder: `rooms.${SERVER_PLACEHOLDER}` },
  drive: { address: "127.0.0.8", placeholder: `drive.${SERVER_PLACEHOLDER}` },
  provider: { address: "127.0.0.21", placeholder: `provider.${SERVER_PLACEHOLDER}` },
  phone: { address: "127.0.0.20", placeholder: `phone.${SERVER_PLACEHOLDER}` },
} as const;

export type SiteName = keyof typeof SITES;

export const siteNames = Object.keys(SITES) as SiteName[];

/** Addresses are stored with a placeholder, because the port may differ from start to start. */
export const lastingAddress = (site: SiteName, path: string): string => `http://${SITES[site].placeholder}${path}`;

const placeholderIn = (address: URL | null): SiteName | undefined =>
  siteNames.find((name) => SITES[name].placeholder === address?.hostname);

export const hasPlaceholder = (url: string): boolean => placeholderIn(URL.parse(url)) !== undefined;

/** Whether an address may belong to one of our sites. `siteAt` tells for sure, but needs the port. */
export const mayBeSite = (url: string): boolean =>
  hasPlaceholder(url) || siteNames.some((name) => SITES[name].address === URL.parse(url)?.hostname);

/** The site of another company, which does not know who is signed in here. */
const FOREIGN: SiteName = "provider";

/** The organisation's site at this address, if it is one. */
export function siteAt(url: string, port: number): SiteName | undefined {
  const address = URL.parse(realAddress(url, port));
  return siteNames.find((name) => name !== FOREIGN && address?.origin === `http://${SITES[name].address}:${port}`);
}

/** Replaces a placeholder by host and port. Other addresses are returned unchanged. */
export function realAddress(url: string, port: number): string {
  const address = URL.parse(url);
  const site = placeholderIn(address);
  if (!address || !site) return url;
  address.protocol = "http:";
  address.hostname = SITES[site].address;
  address.port = String(port);
  return address.href;
}

/**
 * While no client runs, somebody else can answer at these addresses, and have a browser keep what he says there for a
 * year, whatever the query. So what leads to a site from elsewhere begins with a folder that nobody could know. The
 * sites ignore it.
 */
export const freshPath = (path: string): string => `/${randomUUID()}${path}`;
const FRESH_FOLDER = /^\/[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}(?=\/)/;
export const withoutFolder = (path: string): string => path.replace(FRESH_FOLDER, "");

/** An address of the sites with a path of this kind. All others are returned unchanged. */
export function freshAddress(url: string, port: number): string {
  const address = URL.parse(url);
  if (!siteNames.some((name) => address?.origin === `http://${SITES[name].address}:${port}`)) return url;
  address!.pathname = freshPath(withoutFolder(address!.pathname));
  return address!.href;
}

/** As `realAddress`. People also keep addresses with the port that the sites had before. */
export function presentAddress(url: string, port: number, formerPort: number): string {
  if (port === formerPort || !siteAt(url, formerPort)) return realAddress(url, port);
  const address = new URL(realAddress(url, port));
  address.port = String(port);
  return address.href;
}
