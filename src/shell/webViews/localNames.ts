import { lookup } from "node:dns/promises";
import { BlockList, isIP } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";

const ANSWERED_WITHIN_MS = 2000;

const thisMachine = new BlockList();
thisMachine.addSubnet("127.0.0.0", 8, "ipv4"); // also in the form "::ffff:127.0.0.1"
thisMachine.addAddress("0.0.0.0", "ipv4");
thisMachine.addAddress("::1", "ipv6");
thisMachine.addAddress("::", "ipv6");

const isHere = (address: string) => thisMachine.check(address, isIP(address) === 6 ? "ipv6" : "ipv4");

/** Whether an address leads to a server of this machine. `findsNames` is false when a proxy looks up the names. */
export async function leadsToThisMachine(url: string, findsNames: boolean): Promise<boolean> {
  const host = new URL(url).hostname.replace(/^\[|\]$/g, "");
  if (isIP(host)) return isHere(host);
  if (/(^|\.)localhost\.?$/.test(host)) return true; // browsers ask nobody for this name, and never a proxy
  if (!findsNames || !host) return false;
  const asked = lookup(host, { all: true }).catch(() => []); // the browser will not find the name either
  const found = await Promise.race([asked, sleep(ANSWERED_WITHIN_MS, [])]);
  return found.some(({ address }) => isHere(address));
}
