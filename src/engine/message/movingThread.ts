/*
 * Carries out one transfer in a worker thread. It opens its own connection to the organisation's
 * file, hands the given job to `move`, and posts progress followed by either the findings or a
 * failure.
 */
import { existsSync } from "node:fs";
import { parentPort, workerData } from "node:worker_threads";
import { i18n } from "../../common/translator.ts";
import { noConnection } from "../answers.ts";
import { watchConnection } from "../data/connection.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type MovingMessage, type MovingThreadData, move } from "./moving.ts";

if (!parentPort) throw new Error("Only moveFile starts this thread");
const engine = parentPort;
const { organisationFile, given, locale }: MovingThreadData = workerData;
i18n.locale = locale;

const post = (message: MovingMessage) => engine.postMessage(message);
const stopping = new AbortController();
// Whatever the message says, the first one stops the transfer. `move` notices this after the
// current part.
engine.once("message", () => stopping.abort());

// If the file has gone since the request, opening it would create a new one.
if (!existsSync(organisationFile)) throw noConnection();
const organisation = watchConnection(openOrganisation(organisationFile));
try {
  const findings = await move(organisation, given, {
    report: (progress) => post({ progress }),
    signal: stopping.signal,
  });
  post({ findings });
} catch (error) {
  const cause = error instanceof Error ? error : new Error(String(error));
  // The spread copies the error's own enumerable fields, which `failureOf` puts back on a new
  // error.
  post({ failure: { kind: cause.constructor.name, message: cause.message, fields: { ...cause } } });
} finally {
  organisation.close();
  // The open port could otherwise keep the thread alive.
  engine.close();
}
