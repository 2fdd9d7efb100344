import { getUrlSchema } from "./urlHelper.ts";

/** Schemes of the service's own programs. */
export const appLinkSchemes = ["dezaziduze", "cabora", "notaro", "tovana", "marlo", "mivora", "qzlocal"];

const OPENABLE = ["http", "https", "mailto", ...appLinkSchemes];

/**
 * Whether an address may be opened outside of the client. Addresses come from other people, and with most schemes they
 * could start a program.
 */
export function isOpenable(url: string): boolean {
  return OPENABLE.includes(getUrlSchema(url));
}
