import { createHmac, randomBytes } from "node:crypto";
import { get, type IncomingMessage, type ServerResponse } from "node:http";
import { setTimeout as pass } from "node:timers/promises";
import type { Reader } from "../data/database.ts";
import { policy } from "../profile/policies.ts";

const QUESTION_HEADER = "x-question";
/** Proves that whoever answers can read the organisation's file. */
const PROOF_HEADER = "x-proof";
/** Older clients only say whose sites they serve, which anybody could. */
const NAME_HEADER = "x-organisation";

const STEPS = 4;
const STEP_MS = 500;

export interface Place {
  host: string;
  port: number;
}

/**
 * - nobody: the address is free.
 * - colleague: a client of this organisation, which has proved it.
 * - unproven: may be an older client of this organisation, or somebody who says so.
 * - silent: takes connections and does not answer, as a client that is suspended.
 * - stranger: another server.
 */
export type Neighbour = "nobody" | "colleague" | "unproven" | "silent" | "stranger";

/** Answers the question of another client. Returns false if the request is none. */
export function proveIdentity(organisation: Reader, { headers, socket }: IncomingMessage, response: ServerResponse) {
  const question = headers[QUESTION_HEADER];
  if (typeof question !== "string") return false;
  const place = { host: socket.localAddress ?? "", port: socket.localPort ?? 0 };
  response.writeHead(204, proofFor(organisation, place, question)).end();
  return true;
}

/** Holds for one address and port, so nobody can pass on the proof of another server as their own. */
function proofFor(organisation: Reader, { host, port }: Place, question: string) {
  const { id } = organisation.row<{ id: string }>`SELECT id FROM organisation`!;
  const secret = policy(organisation, "sitesSecret");
  const proof = createHmac("sha256", secret)
    .update(JSON.stringify([question, host, port]))
    .digest("base64url");
  return { [NAME_HEADER]: id, [PROOF_HEADER]: proof };
}

export function neighbourAt(organisation: Reader, place: Place): Promise<Neighbour> {
  const question = randomBytes(18).toString("base64url");
  const { promise, resolve } = Promise.withResolvers<Neighbour>();
  const asked = get({ ...place, agent: false, headers: { [QUESTION_HEADER]: question } }, ({ headers }) => {
    const right = proofFor(organisation, place, question);
    if (headers[PROOF_HEADER] === right[PROOF_HEADER]) resolve("colleague");
    else resolve(headers[NAME_HEADER] === right[NAME_HEADER] ? "unproven" : "stranger");
  });
  asked.on("error", (error) => resolve("code" in error && error.code === "ECONNREFUSED" ? "nobody" : "silent"));
  patience().then(() => resolve("silent"));
  return promise.finally(() => asked.destroy());
}

/** In steps, so that time in which this thread was busy itself hardly counts. */
async function patience(): Promise<void> {
  for (let step = 0; step < STEPS; step++) await pass(STEP_MS, undefined, { ref: false });
}
