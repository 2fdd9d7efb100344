import { getUrlSchema } from "./urlHelper.ts";

/** The service's own programs. Each opens links of its scheme. */
export const appLinkSchemes = ["dezaziduze", "cabora", "notaro", "tovana", "marlo", "mivora", "qzlocal"];

const OPENABLE = ["http", "https", "mailto", ...appLinkSchemes];

/** Whether an address may leave the client. Other people choose addresses: most schemes would let them start something. */
export function isOpenable(url: string): boolean {
  return OPENABLE.includes(getUrlSchema(url));
}
