import type { RedPointType } from "../../bridge/commands/features.ts";
import type { TestEnvironment } from "../../bridge/commands/utils.ts";
import type { UserId } from "../../bridge/ids.ts";
import type { GeneralSetting } from "../../bridge/settings.ts";
import type { ServerAddress, SignInMethod } from "../../bridge/signIn.ts";
import type { Locale } from "../../common/texts.ts";
import type { Installation } from "../data/installation.ts";
import type { Remains } from "../message/remains.ts";
import type { StoredProxy } from "../setting/proxy.ts";

/** Values that the engine stores in the client's own store. Pages cannot read them. */
export interface Facts {
  /** A random id by which the organisation knows this machine. */
  device: string;
  language: Locale;
  /** Path of the organisation's file at the last start. If it is missing at the next one, that is an error. */
  organisationFile: string;
  server: { agencyName: string; isConfigured: boolean; inner?: ServerAddress; outer?: ServerAddress };
  /** 0: the server was chosen by its domain, 1: by its address. */
  selectedSetting: number;
  /** `userId` is missing if an older client has written this. */
  lastSignIn: { account: string; method: SignInMethod; userId?: UserId };
  /** The session with which the next start signs in without a password. */
  session: { userId: UserId; token: string };
  proxy: StoredProxy;
  testEnvironment: TestEnvironment;
  /** Kinds of red dots that are visible. */
  redPoints: RedPointType[];
  /** Files of unfinished transfers, to be removed at the next start. */
  remains: Remains[];
  /** Whether messages may have failed before the files of outgoing ones were noted. */
  hasUnnotedFiles: boolean;
  /** Settings of one person on this machine. */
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
    return undefined; // the value is damaged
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
