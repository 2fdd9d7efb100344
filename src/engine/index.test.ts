/*
 * Runs the engine with its worker thread on real files in a temporary folder, and checks what a
 * client sees through `invoke` and `createPusher`: answers, refusals, pushes, and starts that fail
 * on an unusable organisation's file. The tests share a folder and a promise for the engine's
 * worker, both renewed before each test. `start` opens and initialises an engine, `ask` turns one
 * call into a promise, and `end` shuts an engine down so that the next one can open the same
 * folder.
 */
import { existsSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as sleep } from "node:timers/promises";
import type { Worker } from "node:worker_threads";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { EngineLibrary } from "../bridge/native.ts";
import { UNREACHABLE } from "../common/codes/serverError.ts";
import type { Trouble } from "../common/trouble.ts";
import { openOrganisation } from "./data/organisation.ts";
import { type Engine, openEngine } from "./index.ts";

let dataDir: string;
/**
 * The clean-up waits for this, so a test has to bring an engine as far as creating its worker.
 */
let thread: Promise<Worker>;

beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "kelvo-engine-"));
  // Listens before any engine is opened, because Node emits `worker` when a thread is created and
  // a later listener would miss it. It catches a single worker; `end` sets up the next promise.
  thread = new Promise((resolve) => process.once("worker", resolve));
});

afterEach(async () => {
  // The thread has to be gone before its folder is deleted, or it could still be using files
  // there.
  await (await thread).terminate();
  rmSync(dataDir, { recursive: true });
});

function open({ trial = true } = {}): Engine {
  return openEngine({ dataDir, organisationFile: join(dataDir, "organisation.db"), trial });
}

function start(options?: { trial: boolean }): EngineLibrary {
  const engine = open(options);
  expect(engine.initKelvoSDK("{}")).toBe(0);
  return engine;
}

/**
 * A refusal does not reject: it shows in `code`, so tests have to check that. `data` is JSON text
 * inside the JSON answer and needs parsing again. Arguments given as a string go out unchanged,
 * which allows malformed JSON and the empty text of the quitting commands.
 */
function ask(engine: EngineLibrary, command: string, args?: object | string): Promise<{ code: number; data?: string }> {
  const argsText = typeof args === "object" ? JSON.stringify(args) : args;
  return new Promise((resolve) => engine.invoke(command, argsText, (answer) => resolve(JSON.parse(answer))));
}

/** Ends an engine as the client does, so that another one can use the same data. */
async function end(engine: EngineLibrary): Promise<void> {
  for (const command of ["application/releaseLibrary", "application/terminate"]) await ask(engine, command, "");
  await (await thread).terminate();
  thread = new Promise((resolve) => process.once("worker", resolve));
}

function editStore(file: string, sql: string): void {
  const store = new DatabaseSync(file);
  store.exec(sql);
  store.close();
}

test("each call gets its own answer once, in whatever order they are ready", async () => {
  const engine = start();
  // Holds back only the first `features/getValue`, so the answer for "key 0" is overtaken by the
  // 199 others.
  await ask(engine, "debug/disturb", { command: "features/getValue", delayMs: 50, times: 1 });
  const keys = Array.from({ length: 200 }, (_, index) => `key ${index}`);
  await Promise.all(keys.map((key) => ask(engine, "features/setValue", { key, value: `"${key}"` })));

  const answers: [key: string, answer: string][] = [];
  for (const key of keys) {
    // Calls `invoke` directly, because a promise as in `ask` would hide a callback that is called
    // twice.
    engine.invoke("features/getValue", JSON.stringify({ key }), (answer) => answers.push([key, answer]));
  }

  // "key 0" at the end proves that the delay worked; the length then shows that no answer is lost
  // or doubled.
  await vi.waitFor(() => expect(answers.at(-1)?.[0]).toBe("key 0"));
  expect(answers).toHaveLength(keys.length);
  for (const [key, answer] of answers) expect(JSON.parse(JSON.parse(answer).data)).toEqual({ value: `"${key}"` });
});

test.each([
  ["an unknown command", "features/nothing", undefined],
  ["a name that every object has", "constructor", undefined],
  ["arguments that are not JSON", "features/getValue", '{"key":'],
  ["a command that throws", "features/getValue", undefined],
  ["a refusal", "features/switch", { key: "no such switch" }],
  ["a test's order without a trial", "debug/pushEvent", { eventName: "test/said", eventData: {}, toAll: true }],
  ["a list of calls without a trial", "debug/listCalls", undefined],
])("%s is answered with a failure", async (_, command, args) => {
  // Two of the cases need an engine that is no trial, where these test commands are refused.
  const engine = start({ trial: false });

  expect((await ask(engine, command, args)).code).toBeGreaterThan(0);
  // The engine must still work after the failure. A key without a row is no error: it gives an
  // empty value with code 0.
  expect((await ask(engine, "features/getValue", { key: "" })).code).toBe(0);
});

test.each([
  ["voip/closeVoipRoom", { roomId: "1", reason: 1 }],
  ["cabora/kelvo_notifyLogout", undefined],
])("%s works when nobody is signed in, because it is used after signing out", async (command, args) => {
  expect((await ask(start(), command, args)).code).toBe(0);
});

test("ids of 20 digits are not rounded", async () => {
  const engine = start();
  // This is 2^64 - 1, far above the 2^53 - 1 up to which JavaScript numbers are exact. Parsed as a
  // number, it would come back as 18446744073709552000.
  const eventData = { messageId: "18446744073709551615" };
  const heard = new Promise((resolve) => engine.createPusher().on("kelvoSdkEvent", resolve));
  await ask(engine, "features/setValue", { key: "last", value: "18446744073709551615" });
  await ask(engine, "debug/pushEvent", { eventName: "message/sendEnd", eventData, toAll: true });

  expect((await ask(engine, "features/getValue", { key: "last" })).data).toBe('{"value":"18446744073709551615"}');
  // The data of a push is JSON text within the JSON of the push, hence the nested `stringify`.
  expect(await heard).toBe(JSON.stringify({ eventName: "message/sendEnd", eventData: JSON.stringify(eventData) }));
});

test("setting an empty text removes the value", async () => {
  const engine = start();
  // Values are JSON texts, so an empty one is two quotation marks. The first value creates a row,
  // which the second deletes.
  for (const value of ["{}", '""']) await ask(engine, "features/setValue", { key: "has_show", value });

  expect((await ask(engine, "features/getValue", { key: "has_show" })).data).toBe('{"value":""}');
});

test("quitting is answered, also twice; afterwards nothing is pushed, but the log still works", async () => {
  const engine = start();
  const pushed = vi.fn();
  engine.createPusher().on("kelvoSdkEvent", pushed);
  const push = (toAll: boolean) => ask(engine, "debug/pushEvent", { eventName: "test/said", eventData: {}, toAll });

  await ask(engine, "application/releaseLibrary", "");
  for (const toAll of [true, false]) await push(toAll);
  await ask(engine, "application/releaseLibrary", "");
  // Deliberately not awaited: the sign-in is still open when the engine terminates, and must be
  // answered then instead of waiting forever.
  const signingIn = ask(engine, "profile/login", { account: "linxiaoyu", password: "qinghe123" });
  for (const _ of ["once", "twice"]) expect(await ask(engine, "application/terminate", "")).toEqual({ code: 0 });

  expect(await ask(engine, "debug/writeLog", { logs: [{ level: 0, msg: "the end" }] })).toEqual({ code: 0 });
  expect((await signingIn).code).toBe(UNREACHABLE);
  expect(readFileSync(join(dataDir, "log", "kelvo.log"), "utf8")).not.toContain("failed");
  expect(pushed).not.toHaveBeenCalled();
  // SQLite deletes the write-ahead log when the last connection closes properly, so a leftover
  // file would mean that the database was not closed.
  expect(existsSync(join(dataDir, "organisation.db-wal"))).toBe(false);
});

test("test commands let calls fail as often as ordered, send frames and list the calls", async () => {
  const engine = start();
  const frame = new Promise((resolve) => engine.createPusher().on("kelvoVoipVideoEvent", (...args) => resolve(args)));
  const key = { key: "a" };
  await ask(engine, "debug/disturb", { command: "features/getValue", code: 7, data: { message: "no" }, times: 1 });
  await ask(engine, "debug/pushFrame", { event: "kelvoVoipVideoEvent", args: [1, 1, 2, "100", [1, 2, 3, 255]] });

  expect(await ask(engine, "features/getValue", key)).toEqual({ code: 7, data: '{"message":"no"}' });
  expect((await ask(engine, "features/getValue", key)).code).toBe(0);
  // The inner list of numbers arrives as bytes, while the other arguments keep their types.
  expect(await frame).toEqual([1, 1, 2, "100", Uint8Array.of(1, 2, 3, 255)]);
  const { data = "" } = await ask(engine, "debug/listCalls", { command: "features/getValue" });
  // Both calls are listed, including the one whose failure was ordered.
  expect(JSON.parse(data)).toEqual({ calls: Array(2).fill({ command: "features/getValue", args: key }) });
});

test("with random delays for tests, answers keep their order", async () => {
  const engine = start();
  await ask(engine, "debug/answerLate", { upToMs: 20 });
  const keys = Array.from({ length: 30 }, (_, index) => `key ${index}`);
  const begin = performance.now();

  const answered: string[] = [];
  await Promise.all(keys.map((key) => ask(engine, "features/getValue", { key }).then(() => answered.push(key))));

  expect(answered).toEqual(keys);
  // The delays are random, so the bound is far below 20 ms. Without it, the test would also pass
  // if nothing were delayed.
  expect(performance.now() - begin).toBeGreaterThan(5);
});

test("an unknown event of a newer client does not block the others", async () => {
  const engine = start();
  const heard = new Promise((resolve) => engine.createPusher().on("kelvoSdkEvent", resolve));
  const organisation = openOrganisation(join(dataDir, "organisation.db"));
  // Writes the row as another client would. Every object inherits `toString`, so a plain lookup
  // among the handlers would find a function that handles no event.
  organisation.commit((change) => change.run`INSERT INTO events (kind, event) VALUES ('toString', 'null')`);
  organisation.close();
  await ask(engine, "debug/pushEvent", { eventName: "test/said", eventData: {}, toAll: true });

  expect(await heard).toContain("test/said");
});

test("log lines can be written before the start", async () => {
  // Opened but not initialised, unlike in `start`.
  const engine = open();
  const logs = [{ level: 0, msg: "[first blood]" }];

  expect(await ask(engine, "debug/writeLog", { logs })).toEqual({ code: 0 });
  expect(readFileSync(join(dataDir, "log", "kelvo.log"), "utf8")).toContain("[first blood]");
});

test("if a database cannot be opened, the start fails and names the file", async () => {
  writeFileSync(join(dataDir, "organisation.db"), "no database, whatever its name says".repeat(100));

  const engine = open();
  // The failure is returned at once as 1; the details follow through the promise `lost`.
  expect(engine.initKelvoSDK("{}")).toBe(1);
  expect((await engine.lost).reason).toContain("organisation.db");
});

test.each<[string, (file: string) => void, Trouble]>([
  ["is missing", (file) => renameSync(file, `${file}.away`), "missing"],
  ["was written by a newer client", (file) => editStore(file, "PRAGMA user_version = 9999"), "newer"],
])("an organisation's file that %s fails the start and is not replaced by a new one", async (_, act, trouble) => {
  const file = join(dataDir, "organisation.db");
  await end(start());
  act(file);
  // False for the renamed file and true for the newer one. The comparison at the end thus shows
  // that the failed start neither created a file nor removed one.
  const before = existsSync(file);

  const engine = open();
  expect(engine.initKelvoSDK("{}")).toBe(1);
  expect(await engine.lost).toMatchObject({ trouble, path: file });
  expect(existsSync(file)).toBe(before);
});

test("a damaged organisation's file can be removed after the message, and a new one is created", async () => {
  const file = join(dataDir, "organisation.db");
  await end(start());
  // SQLite accepts a file of zero bytes as a new, empty database, so opening it is not enough to
  // notice the damage.
  writeFileSync(file, "");
  const engine = open();
  expect(engine.initKelvoSDK("{}")).toBe(1);
  expect(await engine.lost).toMatchObject({ trouble: "damaged", path: file });
  // Unlike the missing file in the test above, this one may be absent at the next start, because
  // its damage has been reported.
  rmSync(file);

  start();
  expect(existsSync(file)).toBe(true);
});

test("when the engine's thread has crashed, waiting calls are answered with a failure", async () => {
  const engine = start();
  // A silent command gets no answer, so the call below is certainly still waiting when the thread
  // ends.
  await ask(engine, "debug/disturb", { command: "features/getValue", silent: true });
  const waiting = ask(engine, "features/getValue", { key: "" });
  await (await thread).terminate();

  expect((await waiting).code).toBe(4);
  // Calls made after the crash must be answered as well, not only those that were waiting.
  expect((await ask(engine, "features/getValue", { key: "" })).code).toBe(4);
});

test("a paused engine serves no pages and answers later", async () => {
  const engine = open();
  expect(engine.initKelvoSDK("{}")).toBe(0);
  // Names under `.invalid` never resolve, so a page can only come from the address that the engine
  // returns.
  const asked = await ask(engine, "profile/replaceAdminIpOrDomain", { url: "http://server.invalid/eula" });
  const { url } = JSON.parse(asked.data ?? "");
  // A refused connection counts as not served instead of failing the test.
  const isServed = () =>
    fetch(url).then(
      ({ ok }) => ok,
      () => false,
    );
  expect(await isServed()).toBe(true);

  const resume = await engine.pause();
  const answer = ask(engine, "profile/IsCurrentUserLogin");
  expect(await isServed()).toBe(false);
  // The call is held back, not refused: 200 ms pass without an answer, and it succeeds after
  // `resume`.
  expect(await Promise.race([answer, sleep(200, "nothing")])).toBe("nothing");
  resume();

  expect(await answer).toMatchObject({ code: 0 });
  // Pages may return a little later than the answer, so this asks repeatedly for up to ten
  // seconds.
  await vi.waitFor(async () => expect(await isServed()).toBe(true), { timeout: 10_000 });
});
