import { customizationConfig } from "../../../common/customizationConfig.ts";
import { checkUrlHost } from "./rules.ts";

/** The code in a link to a meeting of the organisation. */
export function meetingCodeIn(link: string): string | undefined {
  const address = URL.parse(checkUrlHost(link));
  if (address?.host !== customizationConfig.serviceWebHost) return undefined;
  return /^\/meeting\/(\w.*)$/.exec(address.pathname)?.[1];
}
