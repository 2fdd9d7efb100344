import { error } from "./log.ts";

/**
 * Local storage for what must outlast even a browser that is killed. The browser writes its local storage to disk
 * seconds late, at times a minute, and begins a new one when that is damaged; so each change also goes into a journal,
 * which it writes at once.
 */
export const keptTexts = {
  get: (key: string): string | undefined => tooLarge.get(key) ?? localStorage.getItem(key) ?? undefined,

  /** Without a text the key goes. Done when it outlasts a kill, or cannot. */
  set(key: string, text: string | undefined): Promise<void> {
    stampAtStart ??= lastStamp();
    changed.add(key);
    unwritten.push(apply({ key, text, stamp: Math.max(Date.now(), lastStamp() + 1) }));
    return Promise.resolve().then(writeJournal);
  },

  /** For whoever waits: the write begins before the page draws what has changed. Done when all outlasts a kill. */
  writeAtOnce: (): Promise<void> => writeJournal(),

  /** After a start: makes up for what local storage has missed, and answers the keys of that. */
  async restore(): Promise<string[]> {
    stampAtStart ??= lastStamp();
    const known = stampAtStart;
    const isKept = ({ stamp, isOnlyHere }: Change) => stamp <= known && !isOnlyHere;
    try {
      const store = await journal();
      const entries = await answerOf<Change[]>(store.getAll());
      // The texts stay: only the journal has them when local storage is damaged.
      for (const entry of entries) {
        if (entry.text === undefined && isKept(entry) && entry.stamp < known - LATEST_MS) store.delete(entry.key);
      }
      // In their order: the stamp in local storage says that it has all before it.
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
  /** Grows with each change, whatever the clock does. */
  stamp: number;
  /** Local storage has no room for it. */
  isOnlyHere?: boolean;
}

/** Of the last change that local storage holds. It reaches the disk together with that change. */
const STAMP = "keptUntil";
const JOURNAL = "keptTexts";
/** By then the disk has what local storage has, also when the page alone was loaded anew. */
const LATEST_MS = 60 * 60 * 1000;

let stampAtStart: number | undefined;
/** By this run of the page. */
const changed = new Set<string>();
/** Local storage holds some megabytes only. */
const tooLarge = new Map<string, string>();
let unwritten: Change[] = [];
let writing: Promise<void> = Promise.resolve();
let opening: Promise<IDBDatabase> | undefined;
let database: IDBDatabase | undefined;

const lastStamp = () => Number(localStorage.getItem(STAMP));

/** Answers what the journal has to know. */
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

/** What was changed in one go is written whole or not at all: a text is in its draft or on its way, never in both. */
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
