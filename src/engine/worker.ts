/*
 * Runs the engine in a worker thread and talks to its host by messages. Until "open" succeeds,
 * calls are answered from `debug`; `open` then builds the context over the stores and swaps the
 * variables `answer`, `follower`, `letGo` and `heedFailure`, which the message handler and the
 * error handler read. "listen" starts the follower, whose events pass through `hear` and leave as
 * pushes to the host. In a trial the stores can be opened again, which replaces the same
 * variables.
 */
import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { parentPort, workerData } from "node:worker_threads";
import { i18n } from "../common/translator.ts";
import { failureOf, namingFile, troubleOf, UnusableFile } from "../common/trouble.ts";
import { placeIn } from "../fileSystem/places.ts";
import { type Answer, answerWith, hasEntry, Refusal } from "./answers.ts";
import { commands } from "./commands.ts";
import { condensed, type ReadEvent } from "./condensing.ts";
import type { Context } from "./context.ts";
import { watchConnection } from "./data/connection.ts";
import { type Follower, followEvents, hasFollowed } from "./data/follow.ts";
import { type Installation, openMendedInstallation } from "./data/installation.ts";
import { isEmptied } from "./data/mending.ts";
import { type Organisation, openOrganisation } from "./data/organisation.ts";
import { debug } from "./debug.ts";
import { eventHandlers } from "./events.ts";
import { openLog } from "./log.ts";
import { writeKeptReadings } from "./message/keptReadings.ts";
import { noteEarlierFiles } from "./message/outgoingFiles.ts";
import { removeAllRemains } from "./message/remains.ts";
import { completeIndex } from "./message/searchIndex.ts";
import { forget, recall, remember } from "./profile/facts.ts";
import { renewLoginCode } from "./profile/phone.ts";
import { restoreServer } from "./profile/server.ts";
import { newSession } from "./profile/session.ts";
import { openSites } from "./sites/sites.ts";
import {
  type EngineMessage,
  type EngineThreadData,
  type HostMessage,
  type OpenOutcome,
  PAUSE,
  wakeHost,
} from "./thread.ts";
import { timedWorks } from "./timedWorks.ts";
import { keepTime } from "./timekeeping.ts";
import { withTestCommands } from "./trial.ts";
import { warnOfTrouble } from "./warnings.ts";

if (!parentPort) throw new Error("Only openEngine starts this thread");
const host = parentPort;
const { dataDir, organisationFile, trial, opened }: EngineThreadData = workerData;

/** Used by no command for anything else. */
const NOT_SIGNED_IN = 401;
const FILLED_WITHIN_MS = 1000;

const log = openLog(join(dataDir, "log"));
let answer: Answer = answerWith(debug, { log });
let follower: Follower | undefined;
let letGo = () => {};
let heedFailure: (error: unknown) => void = () => {};

host.on("message", async (message: HostMessage) => {
  switch (message.kind) {
    // Answers may overtake one another, since other messages are handled during the await. The
    // host matches them by `call`.
    case "call":
      return post({ kind: "answer", call: message.call, answerText: await answer(message.command, message.argsText) });
    case "open":
      // The outcome is posted before the host is woken, so it is already on its way when the host
      // looks for it.
      message.outcome.postMessage(open(message.startRecordText));
      return wakeHost(opened, "answered");
    case "listen":
      return follower?.start();
    case "pause":
      return pause(message.state);
  }
});

// An error in background work must not end the engine.
process.on("uncaughtException", (error) => {
  // Returns before the log and the warning.
  if (troubleOf(error) === "closed") return; // the client ends
  log.note(4, `[engine] ${error.stack}`);
  heedFailure(error);
});

function post(message: EngineMessage): void {
  host.postMessage(message);
}

function open(startRecordText: string): OpenOutcome {
  try {
    const { installation, damaged } = openMendedInstallation(dataDir);
    if (damaged) log.note(4, `[engine] the store was damaged and is replaced. It lies in ${damaged}`);
    // Creates the folders now. If a file is in the way, the start names it.
    for (const folder of ["people", "pictures"]) mkdirSync(placeIn(dataDir, folder), { recursive: true });
    const context = openStores(versionIn(startRecordText), installation);
    // The replacement store has lost what it knew of the server.
    if (damaged) restoreServer(context);
    i18n.locale = recall(context.installation, "language") ?? i18n.locale;
    // Created here but started by "listen" or `openAgain`.
    follower = followEvents(context.organisation, dataDir, (events) => {
      for (const event of condensed(events, context.session.fingerprint)) hear(event, context);
    });
    writeKeptReadings(context); // before pages ask what is unread
    removeAllRemains(context);
    noteEarlierFiles(context);
    // Not awaited, so a long index does not hold up the start.
    completeIndex(context.organisation, { isWaitedFor: false }).catch((error) =>
      log.note(3, `[engine] searches have to wait for their index: ${error}`),
    );
    // Has to precede the next line, which hands over the function as it is now and not the
    // variable.
    heedFailure = (error) => warnOfTrouble(context, error);
    answer = answerWith(commands, context, heedFailure);
    if (trial) answer = withTestCommands(answer, context, () => openAgain(startRecordText));
    log.note(0, `[engine] started with ${startRecordText}`);
    return { damaged };
  } catch (error) {
    // A failure is returned, not thrown, so that the host gets an outcome in either case.
    return { failure: failureOf(error) };
  }
}

/**
 * Opens the organisation's file. A missing one is only created if there was none before, or if a notice has advised to
 * move a damaged one away.
 */
function openExpected(installation: Installation): Organisation {
  try {
    // A path other than the remembered one counts as new, and its file may be created.
    const isKnown = recall(installation, "organisationFile") === organisationFile;
    if (isKnown && !existsSync(organisationFile)) {
      throw namingFile(organisationFile, new UnusableFile("missing", "the organisation's file is not there"));
    }
    // Must come before `openOrganisation`, which would fill the empty file.
    if (hasLostOrganisation(installation)) {
      throw namingFile(organisationFile, new UnusableFile("damaged", "holds no organisation"));
    }
    const organisation = openOrganisation(organisationFile);
    // Remembered after the opening has succeeded, so a failed first start does not make the file
    // an expected one.
    if (!isKnown) remember(installation, "organisationFile", organisationFile);
    return organisation;
  } catch (error) {
    // Once the damaged file has been moved away, the next start may then create a new one.
    if (troubleOf(error) === "damaged") forget(installation, "organisationFile");
    throw error;
  }
}

/** An empty file would be filled as a new organisation, and nobody would notice that the old one is lost. */
function hasLostOrganisation(installation: Installation): boolean {
  if (!isEmptied(organisationFile) || !hasFollowed(installation)) return false;
  // Another client may be filling a new file at this moment.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, FILLED_WITHIN_MS);
  // Looked at again after a second: a file that has been filled meanwhile is not lost. The wait
  // blocks this thread, as nobody notifies its private array.
  return isEmptied(organisationFile);
}

/** No transaction is open while a message is handled, so none stays open meanwhile. */
function pause(state: Int32Array): void {
  // Sites let go first, as nothing runs here during the wait. The state changes to begun only if
  // it is still wanted; if the host has changed it meanwhile, the wait returns at once.
  letGo();
  Atomics.compareExchange(state, 0, PAUSE.wanted, PAUSE.begun);
  Atomics.notify(state, 0);
  Atomics.wait(state, 0, PAUSE.begun);
}

function openAgain(startRecordText: string): void {
  const { failure } = open(startRecordText);
  if (failure) throw new Error(failure.reason);
  // No second "listen" can be relied on after reopening, so the follower is started here.
  follower?.start();
}

function versionIn(startRecordText: string): string {
  // Missing parts count as 0: major 7 and minor 2 give "7.2.0", and no version at all gives
  // "0.0.0".
  const { major = 0, minor = 0, revision = 0 } = JSON.parse(startRecordText).applicationVersion ?? {};
  return [major, minor, revision].join(".");
}

function openStores(version: string, installation: Installation): Context {
  const session = newSession({ hasLiveColleagues: !trial });
  let released = false;
  const emit: Context["emit"] = (event, ...args) => {
    // After its release a context stays silent, even if work begun earlier still emits.
    if (!released) post({ kind: "event", event, args });
  };
  // `eventData` is encoded twice, so a receiver parses the event and then the string inside it.
  // Missing data arrives as "{}".
  const push: Context["push"] = ({ eventName, eventData }) =>
    emit("kelvoSdkEvent", JSON.stringify({ eventName, eventData: JSON.stringify(eventData ?? {}) }));
  // `tell` uses `context`, which is assigned further down, so it must not be called before then.
  const organisation = watchConnection(openExpected(installation), {
    tell(isNetworkReachable) {
      push({ eventName: "network/change", eventData: { isNetworkReachable } });
      if (isNetworkReachable) renewLoginCode(context).catch(() => {});
    },
    tellReplaced: () => push({ eventName: "storage/organisationReplaced", eventData: {} }),
  });
  const sites = openSites(organisation, log);
  letGo = sites.letGo;
  const context: Context = {
    log,
    dataDir,
    isTrial: trial,
    version,
    session,
    // Read anew on each access, so it follows signing in. Merely destructuring `me` throws while
    // nobody is signed in.
    get me() {
      if (session.userId) return session.userId;
      throw new Refusal(NOT_SIGNED_IN, i18n.t("请先登录"));
    },
    installation,
    organisation,
    sites,
    emit,
    push,
    // Call this before opening again: `follower` is shared by the module, and afterwards it would
    // be the new one that stops.
    release() {
      released = true;
      endTimekeeping();
      sites.close();
      follower?.stop();
    },
  };
  const endTimekeeping = keepTime(context, timedWorks);
  return context;
}

function hear({ kind, event }: ReadEvent, context: Context): void {
  try {
    // Newer clients may announce events that this one does not know.
    if (!hasEntry(eventHandlers, kind)) return;
    // The pushes a handler returns are sent here. An error is logged and ends this event alone, so
    // the following ones are still heard.
    for (const push of eventHandlers[kind](event as never, context)) context.push(push);
  } catch (error) {
    log.note(4, `[engine] event ${kind}: ${error}`);
  }
}
