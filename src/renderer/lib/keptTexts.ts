import { error } from "./log.ts";

/**
 * Local storage for texts that must survive even when the browser is killed. The browser writes local storage to disk
 * seconds or a minute late, and starts with an empty one when it is damaged. So each change is also written to a
 * journal in a database, at once.
 */
export const keptTexts = {
  get: (key: string): string | undefined => tooLarge.get(key) ?? localStorage.getItem(key) ?? undefined,

  /** All of them, whoever has written them. */
  all: (): string[] => [...Object.values<string>(localStorage), ...tooLarge.values()],

  /** Without a text the key is removed. Resolves when the change is safe, or cannot be stored. */
  set(key: string, text: string | undefined): Promise<void> {
    stampAtStart ??= lastStamp();
    changed.add(key);
    unwritten.push(apply({ key, text, stamp: Math.max(Date.now(), lastStamp() + 1) }));
    return Promise.resolve().then(writeJournal);
  },

  /** Writes the journal now, before the page draws the change. Resolves when everything is safe. */
  writeAtOnce: (): Promise<void> => writeJournal(),

  /** After a start: adds what local storage has missed. Answers the changed keys. */
  async restore(): Promise<string[]> {
    stampAtStart ??= lastStamp();
    const known = stampAtStart;
    const isKept = ({ stamp, isOnlyHere }: Change) => stamp <= known && !isOnlyHere;
    try {
      const store = await journal();
      const entries = await answerOf<Change[]>(store.getAll());
      // The texts stay in the journal: if local storage is damaged, only the journal has them.
      for (const entry of entries) {
        if (entry.text === undefined && isKept(entry) && entry.stamp < known - LATEST_MS) store.delete(entry.key);
      }
      // In order: the stamp in local storage says up to which change it is complete.
      const missed = entries
        .filter((entry) => !isKept(entry) && !changed.has(entry.key))
        .sort((one, other) => one.stamp - other.stamp);
      for (const change of missed) {
        changed.add(change.key);
        apply(change);
      }
      return missed.map(({ key }) => key);
    } catch (cause) {
      error(`[keptTexts] ${cause}`);
      return [];
    }
  },
};

interface Change {
  key: string;
  text: string | undefined;
  /** Counts the changes, independent of the clock. */
  stamp: number;
  /** Too large for local storage. */
  isOnlyHere?: boolean;
}

/** The stamp of the last change in local storage. Both reach the disk together. */
const STAMP = "keptUntil";
const JOURNAL = "keptTexts";
/** After this time local storage is on the disk, even if only the page was loaded again. */
const LATEST_MS = 60 * 60 * 1000;

let stampAtStart: number | undefined;
/** Keys that were changed since this page was loaded. */
const changed = new Set<string>();
/** Texts that do not fit into local storage, which has only some megabytes. */
const tooLarge = new Map<string, string>();
let unwritten: Change[] = [];
let writing: Promise<void> = Promise.resolve();
let opening: Promise<IDBDatabase> | undefined;
let database: IDBDatabase | undefined;

const lastStamp = () => Number(localStorage.getItem(STAMP));

/** Answers the entry for the journal. */
function apply({ key, text, stamp }: Change): Change {
  tooLarge.delete(key);
  try {
    if (text === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
    localStorage.setItem(STAMP, String(Math.max(stamp, lastStamp())));
  } catch (cause) {
    error(`[keptTexts] ${cause}`);
    if (text !== undefined) tooLarge.set(key, text);
    return { key, text, stamp, isOnlyHere: true };
  }
  return { key, text, stamp };
}

/** Changes that were made together are written together, so that a text is never both in its draft and on its way. */
function writeJournal(): Promise<void> {
  if (unwritten.length > 0) writing = write(unwritten);
  unwritten = [];
  return writing;
}

async function write(changes: Change[]): Promise<void> {
  try {
    const store = database ? storeOf(database) : await journal();
    const written = new Promise<unknown>((resolve) => {
      store.transaction.oncomplete = resolve;
      store.transaction.onabort = () => resolve(error(`[keptTexts] ${store.transaction.error}`));
    });
    for (const change of changes) store.put(change);
    store.transaction.commit();
    await written;
  } catch (cause) {
    error(`[keptTexts] ${cause}`);
  }
}

async function journal(): Promise<IDBObjectStore> {
  opening ??= openDatabase();
  database = await opening;
  return storeOf(database);
}

function storeOf(database: IDBDatabase): IDBObjectStore {
  return database.transaction(JOURNAL, "readwrite", { durability: "relaxed" }).objectStore(JOURNAL);
}

function openDatabase(): Promise<IDBDatabase> {
  const opening = indexedDB.open(JOURNAL);
  opening.onupgradeneeded = () => opening.result.createObjectStore(JOURNAL, { keyPath: "key" });
  return answerOf(opening);
}

function answerOf<Answer>(asked: IDBRequest<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    asked.onsuccess = () => resolve(asked.result);
    asked.onerror = () => reject(asked.error);
  });
}
