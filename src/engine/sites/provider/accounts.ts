import { createHash, randomBytes } from "node:crypto";
import { halfWidth } from "../../../common/caseless.ts";
import type { Version } from "../../data/database.ts";
import type { Organisation } from "../../data/organisation.ts";
import { NOBODYS, refuseGuesser, wrongPassword } from "../../profile/accounts.ts";
import { isPassword } from "../../profile/passwords.ts";
import { lastingAddress } from "../addresses.ts";

/**
 * An identity provider, as another company would run it. It has accounts of its own, and shares a secret with the
 * organisation.
 */
export const providerTables: Version = {
  tables: `
    CREATE TABLE provider_accounts (
      name TEXT PRIMARY KEY,
      password TEXT NOT NULL,
      /** What the organisation calls the person. */
      account TEXT NOT NULL
    ) STRICT, WITHOUT ROWID;
    CREATE TABLE provider_codes (fingerprint TEXT PRIMARY KEY, account TEXT NOT NULL, runs_out INTEGER NOT NULL)
    STRICT, WITHOUT ROWID;`,
  fill(organisation) {
    organisation.run`
      INSERT INTO provider_accounts (name, password, account)
      SELECT account || '@id', password, account FROM accounts JOIN people ON people.id = person WHERE account <> ''`;
    const provider = {
      thirdPartyLoginAppName: "统一认证",
      thirdPartyLoginUrlName: "",
      thirdPartyLoginScheme: "",
      thirdPartyLoginH5Url: lastingAddress("provider", "/"),
      thirdPartyLoginAppDownloadUrl: "",
    };
    organisation.run`INSERT INTO policies (key, value) VALUES
      ('thirdParty', ${JSON.stringify(provider)}), ('providerSecret', json_quote(lower(hex(randomblob(16)))))`;
    organisation.run`UPDATE policies SET value = json_set(value, '$.thirdApp', json('true')) WHERE key = 'loginType'`;
  },
};

const SECONDS_VALID = 60;

export const providerGuessColumns = `
  ALTER TABLE provider_accounts ADD COLUMN wrong_passwords INTEGER NOT NULL DEFAULT 0;
  /** In milliseconds. */
  ALTER TABLE provider_accounts ADD COLUMN last_wrong_password INTEGER NOT NULL DEFAULT 0;`;

interface ProviderAccount {
  name: string;
  account: string;
  password: string;
  wrongPasswords: number;
  lastWrongPassword: number;
}

/** Checks name and password. Returns a code that the organisation can exchange for the account once. */
export async function codeFor(organisation: Organisation, typedName: string, password: string): Promise<string> {
  const typed = typedName.trim();
  // Counted as wrong until it is checked, as in the organisation.
  const known = organisation.commit((change) => {
    const account = change.row<ProviderAccount>`
      SELECT name, account, password, wrong_passwords AS wrongPasswords, last_wrong_password AS lastWrongPassword
      FROM provider_accounts WHERE name IN (${typed}, ${halfWidth(typed)}) ORDER BY name = ${typed} DESC`;
    if (!account) return undefined;
    refuseGuesser(account);
    change.run`
      UPDATE provider_accounts SET wrong_passwords = wrong_passwords + 1, last_wrong_password = ${Date.now()}
      WHERE name = ${account.name}`;
    return account;
  });
  const isRight = await isPassword(password, known?.password ?? NOBODYS);
  if (!known || !isRight) throw wrongPassword();
  const code = randomBytes(18).toString("base64url");
  organisation.commit((change) => {
    change.run`UPDATE provider_accounts SET wrong_passwords = 0 WHERE name = ${known.name}`;
    change.run`DELETE FROM provider_codes WHERE runs_out < unixepoch()`;
    change.run`
      INSERT INTO provider_codes (fingerprint, account, runs_out)
      VALUES (${fingerprintOf(code)}, ${known.account}, unixepoch() + ${SECONDS_VALID})`;
  });
  return code;
}

export const redeem = (organisation: Organisation, code: string): string | undefined =>
  organisation.commit((change) => {
    const found = change.row<{ account: string }>`
      DELETE FROM provider_codes WHERE fingerprint = ${fingerprintOf(code)} AND runs_out > unixepoch() RETURNING account`;
    return found?.account;
  });

const fingerprintOf = (code: string) => createHash("sha256").update(code).digest("base64url");
