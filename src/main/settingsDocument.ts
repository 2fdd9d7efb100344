import type { SettingsDocument } from "../bridge/settings.ts";
import type { SettingsChange } from "../bridge/settingsRequests.ts";
import { inTime } from "../common/inTime.ts";
import { createQueue } from "../common/queue.ts";
import type { NativeBridge } from "./nativeBridge.ts";

const STORED_KEY = "ELECTRON_userSetting";
const UNREADABLE_KEY = "ELECTRON_userSetting_unreadable";
/** How long a write may take. All later changes wait for it, and so does the sign-in. */
const WRITTEN_WITHIN_MS = 5000;

/** Where the document's text is kept. `write` and `setAside` tell whether the text is stored. */
export interface SettingsStore {
  read(): Promise<string>;
  write(text: string): Promise<boolean>;
  /** Keeps a copy of a text that cannot be read as settings, because the next `write` replaces it. */
  setAside(text: string): Promise<boolean>;
}

export interface HostSettings {
  /** The newest document; with `reload` read again from the store. An empty one when the store cannot be read. */
  load(reload?: boolean): Promise<SettingsDocument>;
  /** Ends when the change is stored. When it fails, the change stays in force and is stored with the next one. */
  apply(change: SettingsChange): Promise<void>;
  /** Ends when no change waits to be stored any more. */
  settled(): Promise<void>;
  /** Sets an item of the person who signed in last. Never fails: a failure is only logged. */
  setItem(key: string, value: unknown): Promise<void>;
}

interface Surroundings {
  store: SettingsStore;
  /** Called with the document after each change. */
  publish(document: SettingsDocument): void;
  log(text: string): void;
}

export function createSettings({ store, publish, log }: Surroundings): HostSettings {
  let live: SettingsDocument | undefined;
  let stored: SettingsDocument | undefined;

  const inTurn = createQueue(1);

  const save = newestOnly(async () => {
    if (live === stored) return;
    const document = live;
    if (!(await store.write(JSON.stringify(document)))) throw new Error("the store refused the document");
    stored = document;
  });

  function use(document: SettingsDocument): void {
    live = document;
    publish(document);
  }

  async function read(): Promise<SettingsDocument> {
    const text = await store.read();
    const document = parse(text);
    if (!document) {
      if (!(await store.setAside(text))) throw new Error("an unreadable document could not be set aside");
      log("[userSetting] the stored document was unreadable and is set aside");
    }
    stored = document ?? {};
    use(stored);
    return stored;
  }

  async function apply(change: SettingsChange): Promise<void> {
    try {
      await inTurn(async () => use(changed(live ?? (await read()), change)));
      await save();
    } catch (error) {
      log(`[userSetting] change not stored: ${error}`);
      throw error;
    }
  }

  return {
    load: (reload) =>
      inTurn(async () => {
        try {
          if (live && !reload) return live;
          await save();
          return await read();
        } catch (error) {
          log(`[userSetting] document not read: ${error}`);
          return live ?? {};
        }
      }),
    apply,
    settled: () => inTurn(save).catch((error) => log(`[userSetting] changes lost: ${error}`)),
    setItem: (key, value) => apply({ of: "user", key, value }).catch(() => {}),
  };
}

export function engineStore(invoke: NativeBridge["addonInvoke"]): SettingsStore {
  const write = async (key: string, value: string) =>
    (await inTime(invoke("features/setValue", { key, value }), WRITTEN_WITHIN_MS))?.code === 0;
  return {
    async read() {
      const answer = await inTime(invoke("features/getValue", { key: STORED_KEY }));
      if (answer?.code !== 0) throw new Error(`features/getValue answered ${answer?.code}`);
      return answer.data.value;
    },
    write: (text) => write(STORED_KEY, text),
    setAside: (text) => write(UNREADABLE_KEY, JSON.stringify(text)),
  };
}

function parse(text: string): SettingsDocument | undefined {
  try {
    const value: unknown = JSON.parse(text || "{}");
    return value === "" ? {} : isDocument(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

function isDocument(value: unknown): value is SettingsDocument {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function changed(document: SettingsDocument, change: SettingsChange): SettingsDocument {
  const value = "remove" in change ? undefined : change.value;
  if (change.of === "installation") return withValue(document, change.key, value);

  const user = document.lastLoginUserId;
  if (!user || ("remove" in change && !document[user])) return document;
  if (!("key" in change)) return withValue(document, user, value);
  return withValue(document, user, withValue(document[user] ?? {}, change.key, value));
}

/** The record with a changed value. A key with the value `undefined` is removed, because JSON cannot store it. */
function withValue<T extends object>(record: T, key: string, value: unknown): T {
  if (["__proto__", "constructor", "prototype"].includes(key)) throw new Error(`no settings key: ${key}`);
  return { ...record, [key]: value };
}

/** Runs `run` once at a time. All calls during a run share the next one, which sees the newest state. */
function newestOnly(run: () => Promise<void>): () => Promise<void> {
  const inTurn = createQueue(1);
  let next: Promise<void> | undefined;
  return () => {
    next ??= inTurn(async () => {
      await null; // the first run would begin before `next` is set
      next = undefined;
      await run();
    });
    return next;
  };
}
