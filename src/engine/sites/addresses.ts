import { SERVER_PLACEHOLDER, SIGN_IN_ADDRESS } from "../../common/serverHost.ts";

/**
 * The organisation's web sites. Each has an address of its own, so that browsers take them for strangers to each other.
 * They are all on one port, and never on 127.0.0.1: what pages of strangers may not reach lies there.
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

/** As it stands in the organisation's file, where nobody knows yet on which port the sites will be. */
export const lastingAddress = (site: SiteName, path: string): string => `http://${SITES[site].placeholder}${path}`;

const placeholderIn = (address: URL | null): SiteName | undefined =>
  siteNames.find((name) => SITES[name].placeholder === address?.hostname);

export const hasPlaceholder = (url: string): boolean => placeholderIn(URL.parse(url)) !== undefined;

/** Whether it can be that of a site of ours: only the port tells for sure. */
export const mayBeSite = (url: string): boolean =>
  hasPlaceholder(url) || siteNames.some((name) => SITES[name].address === URL.parse(url)?.hostname);

/** Another company's: the organisation's people are strangers there. */
const FOREIGN: SiteName = "provider";

/** Which of the organisation's own it is. */
export function siteAt(url: string, port: number): SiteName | undefined {
  const address = URL.parse(realAddress(url, port));
  return siteNames.find((name) => name !== FOREIGN && address?.origin === `http://${SITES[name].address}:${port}`);
}

/** Only placeholders are replaced: any other text comes back as it was. */
export function realAddress(url: string, port: number): string {
  const address = URL.parse(url);
  const site = placeholderIn(address);
  if (!address || !site) return url;
  address.protocol = "http:";
  address.hostname = SITES[site].address;
  address.port = String(port);
  return address.href;
}
