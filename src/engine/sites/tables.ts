import type { Writer } from "../data/database.ts";
import { lastingAddress } from "./addresses.ts";

/** Below the range from which the system assigns ports to other programs. */
const PORTS = { first: 20_000, count: 12_000 };

export const newPort = (): number => PORTS.first + Math.floor(Math.random() * PORTS.count);

export function addSites(organisation: Writer): void {
  organisation.run`INSERT INTO policies (key, value) VALUES ('sitesPort', ${String(newPort())})`;
  const help = JSON.stringify(lastingAddress("home", "/help"));
  organisation.run`UPDATE policies SET value = ${help} WHERE key = 'helpUrl' AND value = '""'`;
}

/** By the secret, clients tell each other from somebody else who has taken the port of the sites. */
export function addSitesSecret(organisation: Writer): void {
  organisation.run`INSERT INTO policies (key, value) VALUES ('sitesSecret', json_quote(lower(hex(randomblob(32)))))`;
  organisation.run`
    INSERT INTO policies (key, value) SELECT 'formerSitesPort', value FROM policies WHERE key = 'sitesPort'`;
}
