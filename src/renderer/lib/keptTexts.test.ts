import { afterEach, beforeEach, expect, test, vi } from "vitest";

vi.mock("./log.ts");

let local: Map<string, string>;
let journal: Map<string, unknown>;

function answer(result: unknown) {
  const asked = { result, onsuccess() {} };
  queueMicrotask(() => asked.onsuccess());
  return asked;
}

beforeEach(() => {
  [local, journal] = [new Map(), new Map()];
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => local.get(key) ?? null,
    setItem: (key: string, text: string) => local.set(key, text),
    removeItem: (key: string) => local.delete(key),
  });
  const store = {
    getAll: () => answer([...journal.values()]),
    put: (change: { key: string }) => journal.set(change.key, change),
    delete: (key: string) => journal.delete(key),
  };
  const transaction = { oncomplete() {}, commit: () => setImmediate(() => transaction.oncomplete()) };
  const objectStore = () => ({ ...store, transaction });
  vi.stubGlobal("indexedDB", { open: () => answer({ transaction: () => ({ objectStore }) }) });
});
afterEach(() => void vi.unstubAllGlobals());

async function startPage() {
  vi.resetModules();
  return (await import("./keptTexts.ts")).keptTexts;
}

/** Starts the page as after a crash: the last changes are in the journal, but not in local storage. */
async function afterKill() {
  const before = await startPage();
  for (const key of ["kept", "longer", "sent"]) before.set(key, "early");
  const onDisk = new Map(local);
  before.set("longer", "late");
  await before.set("sent", undefined);
  local = onDisk;
  return startPage();
}

test("texts that local storage has lost are restored, but not those that were sent", async () => {
  const texts = await afterKill();
  expect(await texts.restore()).toEqual(["longer", "sent"]);
  expect(["kept", "longer", "sent"].map(texts.get)).toEqual(["early", "late", undefined]);
});

test("a reloaded page keeps the journal in case the client is killed soon after", async () => {
  const before = await startPage();
  const onDisk = new Map(local);
  await before.set("kept", "words");
  await (await startPage()).restore();
  local = onDisk;
  const after = await startPage();
  await after.restore();
  expect(after.get("kept")).toBe("words");
});

test("texts of any age are restored when the browser has lost its local storage", async () => {
  const clock = vi.spyOn(Date, "now").mockReturnValue(1e12);
  const before = await startPage();
  await before.set("old", "words");
  clock.mockRestore();
  await before.set("new", "word");
  await (await startPage()).restore();
  local = new Map();

  const after = await startPage();
  await after.restore();
  expect(["old", "new"].map(after.get)).toEqual(["words", "word"]);
});

test("texts written while the journal is read are not replaced by older ones", async () => {
  const texts = await afterKill();
  const restoring = texts.restore();
  texts.set("longer", "newest");
  expect(await restoring).toEqual(["sent"]);
  expect(texts.get("longer")).toBe("newest");
});

test("a text that is too large for local storage is still kept, also after a restart", async () => {
  const full = vi.spyOn(localStorage, "setItem").mockImplementation(() => {
    throw new Error("No room");
  });
  const before = await startPage();
  const kept = before.set("long", "words");
  expect(before.get("long")).toBe("words");
  await kept;
  full.mockRestore();
  await before.set("short", "word");

  const after = await startPage();
  await after.restore();
  expect(after.get("long")).toBe("words");
});
