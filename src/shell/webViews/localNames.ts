import { lookup } from "node:dns/promises";
import { BlockList } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";

const ANSWERED_WITHIN_MS = 2000;

const thisMachine = new BlockList();
thisMachine.addSubnet("127.0.0.0", 8, "ipv4");
thisMachine.addAddress("0.0.0.0", "ipv4");
thisMachine.addAddress("::1", "ipv6");
thisMachine.addAddress("::", "ipv6");

/**
 * Whether the site name in an address leads to this machine. Numeric addresses are left to the browser, which knows the
 * forbidden ones itself.
 */
export async function leadsHere(url: string): Promise<boolean> {
  const { hostname } = new URL(url);
  if (/^[\d.]*$|^\[/.test(hostname)) return false;
  const asked = lookup(hostname, { all: true }).catch(() => []); // the browser will not find the name either
  const found = await Promise.race([asked, sleep(ANSWERED_WITHIN_MS, [])]);
  return found.some(({ address, family }) => thisMachine.check(address, family === 6 ? "ipv6" : "ipv4"));
}
