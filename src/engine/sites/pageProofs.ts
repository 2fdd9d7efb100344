import { createHmac, randomUUID } from "node:crypto";
import type { IncomingHttpHeaders } from "node:http";
import { policy } from "../profile/policies.ts";
import { html, type Markup } from "./html.ts";
import type { Visitor } from "./signIns.ts";
import { type Reply, type Visit, visitorOf } from "./visit.ts";

/** Answers nothing but its proof, to anybody. */
export const PROOF_PATH = "/proof";

/**
 * Once no client has the port of the sites, any program can take it and answer pages that are still open. They know
 * their site by a key that nobody else has. It only counts for programs of their user: others could pass proofs on.
 */
const keyOf = ({ organisation, user }: Visit, page: string) =>
  codeOf(policy(organisation, "sitesSecret"), ["page", page, user]);

const codeOf = (key: string, said: readonly unknown[]) =>
  createHmac("sha256", key).update(JSON.stringify(said)).digest("hex");

/** Attributes from which the script of a page learns its key, and for whom it was made. */
export function proofData(visit: Visit, { person }: Visitor): Markup {
  const page = randomUUID();
  return html`data-page="${page}" data-key="${keyOf(visit, page)}" data-person="${person}"`;
}

/**
 * Whether a script asks for a person who is no longer signed in here. Visits run out, and somebody else may have signed
 * in beside an open page.
 */
export const hasLostPerson = (visit: Visit, { "x-person": person }: IncomingHttpHeaders): boolean =>
  typeof person === "string" && person !== visitorOf(visit)?.person;

/** Proves an answer to the page that asks. It holds for this question and person. */
export function proven(visit: Visit, headers: IncomingHttpHeaders, reply: Reply): Reply {
  const { "x-page": page, "x-nonce": nonce, "x-person": person = "" } = headers;
  const { status = 200, body } = reply;
  if (typeof page !== "string" || typeof body !== "string") return reply;
  const said = [nonce, visit.address.origin, person, status, body];
  return { ...reply, headers: { ...reply.headers, "X-Proof": codeOf(keyOf(visit, page), said) } };
}
