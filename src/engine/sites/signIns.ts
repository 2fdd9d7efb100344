import { createHash, randomBytes } from "node:crypto";
import type { UserId } from "../../bridge/ids.ts";
import type { Reader } from "../data/database.ts";
import type { Organisation } from "../data/organisation.ts";
import type { TimedWork } from "../timekeeping.ts";
import { SITES } from "./addresses.ts";
import type { MachineUser } from "./machineUsers.ts";

/** Only fingerprints are stored, so that nobody can sign in with what the file contains. */
export const webSignInTable = `
  CREATE TABLE web_sign_ins (
    fingerprint TEXT PRIMARY KEY,
    kind TEXT NOT NULL CHECK (kind IN ('ticket', 'code', 'visit')),
    /** Nobody else can use it. */
    host TEXT NOT NULL,
    person TEXT NOT NULL REFERENCES people,
    /** The client's session, with which it ends. Empty when a browser outside has asked. */
    session TEXT NOT NULL,
    /** In seconds. */
    runs_out INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;`;

/**
 * A client sends a "ticket" to a site to sign its person in. The sign-in page sends visitors back with a "code", which
 * works once. Whoever was signed in by one of these has a "visit", kept in a cookie.
 */
type Kind = "ticket" | "code" | "visit";

export interface Visitor {
  person: UserId;
  session: string;
}

/**
 * Where a secret can be used: at one site, by programs of one user of this machine. Once no client has the sites' port,
 * any other user can take it and read what open pages send there.
 */
export interface Scope {
  host: string;
  user: MachineUser;
}

const HOUR = 60 * 60;
const SECONDS_VALID: Record<Kind, number> = { ticket: 10 * 60, code: 60, visit: 12 * HOUR };
const SECONDS_IN_CLIENT = 30 * 24 * HOUR;

/**
 * Browsers give a site's cookies to every program that listens at its address, at whichever port. So a visit lasts a
 * working day there. The client's own browser keeps them to the sites, and a document may stay open in it for days.
 */
export const secondsValid = (kind: Kind, host: string, visitor: Visitor): number =>
  kind === "visit" && isInClient(host, visitor) ? SECONDS_IN_CLIENT : SECONDS_VALID[kind];

/** Whether somebody visits a site in their client. It opens the console in browsers outside. */
export const isInClient = (host: string, { session }: Visitor): boolean =>
  session !== "" && host !== SITES.home.address;

/** Stores a secret and returns it. `beside` is a second part that has to be presented with it. */
export function storeSecret(
  organisation: Organisation,
  kind: Kind,
  { host, user }: Scope,
  visitor: Visitor,
  ...beside: string[]
): string {
  const { person, session } = visitor;
  const secret = randomBytes(24).toString("base64url");
  organisation.commit((change) => {
    change.run`DELETE FROM web_sign_ins WHERE runs_out < unixepoch()`;
    change.run`
      INSERT INTO web_sign_ins (fingerprint, kind, host, person, session, runs_out) VALUES (
        ${fingerprintOf(user, [secret, ...beside])}, ${kind}, ${host}, ${person}, ${session},
        unixepoch() + ${secondsValid(kind, host, visitor)})`;
  });
  return secret;
}

/**
 * The person to whom a secret belongs, as long as their client is signed in. A browser outside stays signed in until
 * administrators disable the account or give it another password.
 */
export function visitorWith(
  organisation: Reader,
  kind: Kind,
  { host, user }: Scope,
  ...secrets: string[]
): Visitor | undefined {
  return organisation.row<Visitor>`
    SELECT person, session FROM web_sign_ins
    WHERE fingerprint = ${fingerprintOf(user, secrets)} AND kind = ${kind} AND host = ${host} AND runs_out > unixepoch()
      AND CASE session
        WHEN '' THEN person IN (
          SELECT person FROM accounts WHERE NOT is_disabled AND password_state NOT IN ('initial', 'reset'))
        ELSE session IN (SELECT token FROM sessions WHERE sessions.person = web_sign_ins.person) END`;
}

/** People who are signed in by a browser outside find the sites there, also if no client has shown one of them yet. */
export const expectVisitors: TimedWork = ({ organisation, sites }) => {
  const isExpected = organisation.row`
    SELECT 1 FROM web_sign_ins WHERE kind = 'visit' AND session = '' AND runs_out > unixepoch()`;
  if (isExpected) sites.expectVisitors();
};

export function takeCode(organisation: Organisation, scope: Scope, code: string): Visitor | undefined {
  return organisation.commit((change) => {
    const visitor = visitorWith(change, "code", scope, code);
    change.run`DELETE FROM web_sign_ins WHERE fingerprint = ${fingerprintOf(scope.user, [code])}`;
    return visitor;
  });
}

/** Ends all visits of a person to this site that were begun outside of clients. */
export function endVisits(organisation: Organisation, host: string, { person, session }: Visitor): void {
  organisation.commit(
    (change) => change.run`
      DELETE FROM web_sign_ins WHERE kind = 'visit' AND host = ${host} AND person = ${person} AND session = ${session}`,
  );
}

const fingerprintOf = (user: MachineUser, secrets: readonly string[]) =>
  createHash("sha256")
    .update(JSON.stringify([user, ...secrets]))
    .digest("base64url");
