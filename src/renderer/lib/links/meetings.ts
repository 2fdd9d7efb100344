import { customizationConfig } from "../../../common/customizationConfig.ts";
import { checkUrlHost } from "./rules.ts";

/** Of a link that leads to a meeting of our own service. */
export function meetingCodeIn(link: string): string | undefined {
  const address = URL.parse(checkUrlHost(link));
  if (address?.host !== customizationConfig.serviceWebHost) return undefined;
  return /^\/meeting\/(\w.*)$/.exec(address.pathname)?.[1];
}
