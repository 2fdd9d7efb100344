import { customizationConfig } from "./customizationConfig.ts";

/** Whether the organisation has to say first who somebody is: an address that leads to a sign-in, or asks for one. */
export function needAuth(url: string): boolean {
  if (/#(?:mivora|kelvo)_redirect$/i.test(url)) return true;
  return customizationConfig.signInHosts.includes(URL.parse(url)?.hostname ?? "");
}
