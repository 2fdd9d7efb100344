import type { RedPointType } from "../../bridge/commands/features.ts";
import type { TestEnvironment } from "../../bridge/commands/utils.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { GeneralSetting } from "../../bridge/settings.ts";
import type { ServerAddress, SignInMethod } from "../../bridge/signIn.ts";
import type { Locale } from "../../common/texts.ts";
import type { Installation } from "../data/installation.ts";
import type { Remains } from "../message/remains.ts";
import type { StoredProxy } from "../setting/proxy.ts";

/** What this installation remembers, unseen by pages. */
export interface Facts {
  /** Tells the organisation which machine signs in. */
  device: string;
  language: Locale;
  /** Has held an organisation: the next start expects one there. */
  organisationFile: string;
  server: { agencyName: string; isConfigured: boolean; inner?: ServerAddress; outer?: ServerAddress };
  /** 0 the server is known by its domain, 1 by its address */
  selectedSetting: number;
  /** Older clients did not note the person. */
  lastSignIn: { account: string; method: SignInMethod; userId?: UserId };
  /** Signs in again without a password. */
  session: { userId: UserId; token: string };
  proxy: StoredProxy;
  testEnvironment: TestEnvironment;
  /** Those that are shown. */
  redPoints: RedPointType[];
  /** Of the transfers that are running. */
  remains: Remains[];
  /** One for each person who uses this machine. */
  generalSetting: Partial<GeneralSetting>;
}

export function recall<Name extends keyof Facts>(
  installation: Installation,
  name: Name,
  owner: UserId | "" = "",
): Facts[Name] | undefined {
  const fact = installation.row<{ value: string }>`
    SELECT value FROM facts WHERE owner = ${owner} AND name = ${name}`;
  try {
    return fact && JSON.parse(fact.value);
  } catch {
    return undefined; // the disk has damaged it
  }
}

export function remember<Name extends keyof Facts>(
  installation: Installation,
  name: Name,
  value: Facts[Name],
  owner: UserId | "" = "",
): void {
  installation.run`INSERT OR REPLACE INTO facts VALUES (${owner}, ${name}, ${JSON.stringify(value)})`;
}

export function forget(installation: Installation, name: keyof Facts): void {
  installation.run`DELETE FROM facts WHERE owner = '' AND name = ${name}`;
}
