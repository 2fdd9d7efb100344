import { customizationConfig } from "./customizationConfig.ts";

/** Whether the person has to be signed in before this address is opened: it leads to a sign-in page or asks for one. */
export function needAuth(url: string): boolean {
  if (/#(?:mivora|kelvo)_redirect$/i.test(url)) return true;
  return customizationConfig.signInHosts.includes(URL.parse(url)?.hostname ?? "");
}
