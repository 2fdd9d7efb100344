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
    transaction: { commit() {} },
  };
  vi.stubGlobal("indexedDB", { open: () => answer({ transaction: () => ({ objectStore: () => store }) }) });
});
afterEach(() => void vi.unstubAllGlobals());

async function startPage() {
  vi.resetModules();
  return (await import("./keptTexts.ts")).keptTexts;
}

const journalWritten = () => new Promise((resolve) => setImmediate(resolve));

/** The browser is killed: the last changes have reached the journal, and not local storage. */
async function afterKill() {
  const before = await startPage();
  for (const key of ["kept", "longer", "sent"]) before.set(key, "early");
  const onDisk = new Map(local);
  before.set("longer", "late");
  before.set("sent", undefined);
  await journalWritten();
  local = onDisk;
  return startPage();
}

test("what local storage missed comes back, and what was sent stays away", async () => {
  const texts = await afterKill();
  expect(await texts.restore()).toEqual(["longer", "sent"]);
  expect(["kept", "longer", "sent"].map(texts.get)).toEqual(["early", "late", undefined]);
});

test("what is written while the journal is read is not replaced by older words", async () => {
  const texts = await afterKill();
  const restoring = texts.restore();
  texts.set("longer", "newest");
  expect(await restoring).toEqual(["sent"]);
  expect(texts.get("longer")).toBe("newest");
});

test("a text that local storage has no room for is still there, also after a start", async () => {
  vi.spyOn(localStorage, "setItem").mockImplementation(() => {
    throw new Error("No room");
  });
  const before = await startPage();
  before.set("long", "words");
  expect(before.get("long")).toBe("words");
  await journalWritten();

  const after = await startPage();
  await after.restore();
  expect(after.get("long")).toBe("words");
});
