/*
 * Exercises changes, reloads and failures of the settings against a store held in memory, so that
 * tests can compare the stored text with the document that `load` and `publish` hand out. `start`
 * builds the store, the spies and the settings together, and `holdWrite` stretches one write so
 * that other calls overlap with it. Failures are queued on the mocks before the calls that meet
 * them, and are used up in that order. The last two tests put `engineStore` over a fake `invoke`
 * and check its requests and its time limit.
 */
import { expect, test, vi } from "vitest";
import type { UserId } from "../bridge/ids.ts";
import type { PersonalSettings, SettingsDocument } from "../bridge/settings.ts";
import type { SettingsChange } from "../bridge/settingsRequests.ts";
import { createSettings, engineStore } from "./settingsDocument.ts";

const ANN = "7" as UserId;

/**
 * Without `settings` the person is signed in but has no record at all, while `{}` gives an empty
 * record. Removals treat the two differently.
 */
function signedIn(settings?: Partial<PersonalSettings>): SettingsDocument {
  const document: SettingsDocument = { lastLoginUserId: ANN };
  if (settings) document[ANN] = settings;
  return document;
}

/**
 * A string goes into the store as it is, so that a test can begin with text that is no valid
 * document. `read` looks at `store.text` at each call, so a test may also replace the text later.
 */
function start(document: SettingsDocument | string = {}) {
  const store = {
    text: typeof document === "string" ? document : JSON.stringify(document),
    read: vi.fn(async () => store.text),
    write: vi.fn(async (text: string) => {
      store.text = text;
      return true;
    }),
    setAside: vi.fn(async (_text: string) => true),
  };
  const publish = vi.fn();
  const log = vi.fn();
  return { store, publish, log, settings: createSettings({ store, publish, log }) };
}

/** Makes the next write to the store wait until the returned function is called. */
function holdWrite({ store }: ReturnType<typeof start>): (isStored: boolean) => void {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  // Holds one write only; later ones use the normal mock again. The text changes after the
  // release, and not at all when the release says `false`.
  store.write.mockImplementationOnce(async (text) => {
    const isStored = await promise;
    if (isStored) store.text = text;
    return isStored;
  });
  return resolve;
}

const chat = (value: number): SettingsChange => ({ of: "installation", key: "homeChat", value });
const editor = (value: number): SettingsChange => ({ of: "installation", key: "homeEditor", value });

// Cases that change nothing, such as removing an absent item, leave `live` equal to `stored`. No
// write follows then, but the document is still published.
test.each<[string, SettingsDocument, SettingsChange, SettingsDocument]>([
  ["value of the installation", { homeChat: 1 }, chat(2), { homeChat: 2 }],
  ["value taken out", { homeChat: 1 }, { of: "installation", key: "homeChat", remove: true }, {}],
  ["first item", signedIn(), { of: "user", key: "isShowTips", value: true }, signedIn({ isShowTips: true })],
  ["item taken out", signedIn({ isShowTips: true }), { of: "user", key: "isShowTips", remove: true }, signedIn({})],
  ["item that was not there", signedIn(), { of: "user", key: "isShowTips", remove: true }, signedIn()],
  [
    "whole person",
    signedIn({ isShowTips: true }),
    { of: "user", value: { langSetting: "zh_HK" } },
    signedIn({ langSetting: "zh_HK" }),
  ],
  ["person taken out", signedIn({ isShowTips: true }), { of: "user", remove: true }, signedIn()],
  ["item while nobody has signed in", { homeChat: 1 }, { of: "user", key: "isShowTips", value: true }, { homeChat: 1 }],
])("a changed setting: %s", async (_, before, change, after) => {
  const { settings, store, publish } = start(before);
  await settings.apply(change);
  expect(JSON.parse(store.text)).toEqual(after);
  // A removed key is still present here with the value `undefined`, which this comparison ignores.
  // In the stored text it is gone, because JSON leaves it out.
  expect(publish).toHaveBeenLastCalledWith(after);
});

test("overlapping changes are all stored, and confirmed afterwards", async () => {
  const host = start();
  const endWrite = holdWrite(host);
  const acknowledged: string[] = [];
  const changes = [
    host.settings.apply(chat(1)).then(() => acknowledged.push("first")),
    host.settings.apply(editor(2)).then(() => acknowledged.push("second")),
    host.settings.apply(chat(3)).then(() => acknowledged.push("third")),
  ];
  // From here on the first write is running and cannot end, so whatever is seen before `endWrite`
  // does not depend on the store.
  await vi.waitFor(() => expect(host.store.write).toHaveBeenCalled());
  // `load` takes its turn behind the three changes and answers from memory, so it shows 3 and 2
  // although nothing is stored yet.
  expect(await host.settings.load()).toEqual({ homeChat: 3, homeEditor: 2 });
  expect(acknowledged).toEqual([]);

  endWrite(true);
  await Promise.all(changes);
  expect(acknowledged).toEqual(["first", "second", "third"]);
  expect(JSON.parse(host.store.text)).toEqual({ homeChat: 3, homeEditor: 2 });
  // One write may already be running with an early state; the changes made meanwhile share a
  // single further write. Three writes would mean that each change is stored separately.
  expect(host.store.write.mock.calls.length).toBeLessThanOrEqual(2);
});

test("a reload waits for the running write, and changes wait for the reload", async () => {
  const host = start({ homeChat: 1 });
  const endWrite = holdWrite(host);
  const change = host.settings.apply(chat(2));
  // The reload keeps its turn in the queue while it saves and reads. Reading without saving first
  // would bring back `homeChat` 1 and lose the change to 2.
  const reload = host.settings.load(true);
  const later = host.settings.apply(editor(3));
  await vi.waitFor(() => expect(host.store.write).toHaveBeenCalled());
  endWrite(true);

  // `homeEditor` is missing because the later change is applied only after the reload has given up
  // its turn.
  expect(await reload).toEqual({ homeChat: 2 });
  await Promise.all([change, later]);
  expect(JSON.parse(host.store.text)).toEqual({ homeChat: 2, homeEditor: 3 });
});

test("a reload reads what is stored now", async () => {
  const { settings, store } = start({ homeChat: 1 });
  await settings.load();
  store.text = '{"homeChat":2}';
  // The text in the store is already new, but without `reload` the document in memory is returned.
  expect(await settings.load()).toEqual({ homeChat: 1 });
  expect(await settings.load(true)).toEqual({ homeChat: 2 });
});

test("a change that could not be stored fails, still applies, and is stored with the next one", async () => {
  const { settings, store, log } = start({ homeChat: 1 });
  // The first failure meets the write of `apply`, the second the write that the reload tries
  // before it reads.
  store.write.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error("store is gone"));
  await expect(settings.apply(chat(2))).rejects.toThrow();
  expect(log).toHaveBeenCalledOnce();
  // Since saving fails again, the reload does not read the old `homeChat` 1 from the store but
  // answers with the document in memory.
  expect(await settings.load(true)).toEqual({ homeChat: 2 });

  await settings.apply(editor(3));
  expect(JSON.parse(store.text)).toEqual({ homeChat: 2, homeEditor: 3 });
});

// The first text is broken JSON. The other two parse well, but an array and a number are no
// settings document.
test.each(['{"homeChat":', "[1]", "7"])(
  "the unreadable document %s is kept as a copy before it is replaced",
  async (text) => {
    const { settings, store } = start(text);
    // While no copy is kept, reading fails and no document is in memory. The stored text stays
    // untouched, and the next change reads it again.
    store.setAside.mockResolvedValueOnce(false);
    await expect(settings.apply(chat(2))).rejects.toThrow();
    expect(store.text).toBe(text);

    await settings.apply(chat(2));
    expect(store.setAside).toHaveBeenLastCalledWith(text);
    expect(store.text).toBe('{"homeChat":2}');
  },
);

test.each(["", '""'])("an installation whose document is %j starts with empty settings", async (text) => {
  const { settings, store } = start(text);
  expect(await settings.load()).toEqual({});
  expect(store.setAside).not.toHaveBeenCalled();
});

test("if the settings cannot be read, they start empty and the stored ones are kept", async () => {
  const { settings, store } = start({ homeChat: 1 });
  store.read.mockRejectedValueOnce(new Error("busy")).mockRejectedValueOnce(new Error("busy"));
  // The empty answer must not be kept as the current document. Otherwise the next change would
  // write `homeEditor` alone and wipe out the stored `homeChat`.
  expect(await settings.load()).toEqual({});
  // This uses up the second failure; the same change succeeds below because the third read works.
  await expect(settings.apply(editor(2))).rejects.toThrow("busy");
  await settings.apply(editor(2));
  expect(JSON.parse(store.text)).toEqual({ homeChat: 1, homeEditor: 2 });
});

test.each<SettingsChange>([
  { of: "installation", key: "__proto__", value: { isAdmin: true } },
  { of: "user", key: "constructor", value: 1 },
  { of: "user", key: "prototype", remove: true },
])("%j is refused", async (change) => {
  // The person needs a record here, even an empty one: a removal for somebody without one returns
  // early, before the key is checked.
  const { settings, store } = start(signedIn({}));
  await expect(settings.apply(change)).rejects.toThrow("no settings key");
  expect(store.write).not.toHaveBeenCalled();
});

test("a setting that the host changes is stored, and a failure is logged", async () => {
  const { settings, store, log } = start(signedIn());
  store.write.mockResolvedValueOnce(false);
  await settings.setItem("isShowTips", true);
  expect(log).toHaveBeenCalledOnce();
  await settings.setItem("langSetting", "zh_HK");
  // `isShowTips` is here although its own write failed, because it stayed in memory and went out
  // with `langSetting`.
  expect(JSON.parse(store.text)[ANN]).toEqual({ isShowTips: true, langSetting: "zh_HK" });
});

test("settings are stored in the engine", async () => {
  const invoke = vi.fn();
  const store = engineStore(invoke);

  invoke.mockResolvedValueOnce({ code: 0, data: { value: "{}" } }).mockResolvedValueOnce({ code: 5, data: {} });
  expect(await store.read()).toBe("{}");
  await expect(store.read()).rejects.toThrow("5");
  expect(invoke).toHaveBeenLastCalledWith("features/getValue", { key: "ELECTRON_userSetting" });

  invoke.mockResolvedValueOnce({ code: 0, data: {} }).mockResolvedValueOnce({ code: 5, data: {} });
  expect(await store.write("{}")).toBe(true);
  expect(invoke).toHaveBeenLastCalledWith("features/setValue", { key: "ELECTRON_userSetting", value: "{}" });
  expect(await store.setAside("{")).toBe(false);
  expect(invoke).toHaveBeenLastCalledWith("features/setValue", {
    key: "ELECTRON_userSetting_unreadable",
    value: '"{"',
  });
});

test("a write that the engine never answers does not block later ones", async () => {
  vi.useFakeTimers();
  const invoke = vi.fn().mockResolvedValue({ code: 0, data: { value: "{}" } });
  const settings = createSettings({ store: engineStore(invoke), publish: vi.fn(), log: vi.fn() });
  await settings.load();
  invoke.mockReturnValueOnce(new Promise(() => {}));
  // The expectation is attached before the clock moves, so that the rejection has a handler when
  // it comes.
  const lost = expect(settings.apply(chat(1))).rejects.toThrow();
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  await lost;
  await settings.apply(editor(2));
  // The last call is the write of the second change. It carries `homeChat` too, which the
  // unanswered write left unconfirmed.
  expect(JSON.parse(invoke.mock.lastCall![1].value)).toEqual({ homeChat: 1, homeEditor: 2 });
});
