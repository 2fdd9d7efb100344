/*
 * Plays several windows in one process to test how their user pools share records. `openPage`
 * gives each window its own copy of the pool and a memory channel, and `pages` passes messages
 * between them. The engine is replaced by a lookup in `people`, which notes each request in
 * `asked`, while `pushes` collects the broadcasts. Tests open their pages first, then register the
 * main one as the window that others ask.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { COMMAND_CHANNEL, PUSH_CHANNEL } from "../../bridge/broadcast.ts";
import type { UserId } from "../../bridge/ids.ts";
import { openMemoryChannel } from "../../bridge/memoryChannel.ts";
import type { UserRecord } from "../../bridge/people.ts";

const MAIN = 1;
const [ANN, BOB] = ["7", "8"] as UserId[] as [UserId, UserId];

type Page = ReturnType<typeof openMemoryChannel>;
const pages = new Map<number, Page>();
let people: Record<UserId, Partial<UserRecord>>;
/** The ids in each request to the engine. */
let asked: UserId[][];
/**
 * Event names of the broadcasts from all windows, in the order they were sent.
 */
let pushes: string[];

beforeEach(() => {
  pages.clear();
  people = { [ANN]: { name: "Ann", joinTime: 1 }, [BOB]: { name: "Bob", saasUserId: "s8" } };
  asked = [];
  pushes = [];
});

async function openPage(id: number) {
  const page: Page = openMemoryChannel({
    message: (name, [reply]) => {
      // The reply waits for a microtask, so it comes only after the sending code has finished its
      // current step.
      if (name === COMMAND_CHANNEL) queueMicrotask(() => page.deliver(String(reply), { code: 1 }));
    },
    request: (name, [receiver, message, ...args]) => {
      if (name === "get_mainWinId") return MAIN;
      if (name === "get_curWinId") return id;
      if (name === "send_msg_by_winId") pages.get(Number(receiver))?.deliver(String(message), ...args);
      if (name !== PUSH_CHANNEL) return;
      pushes.push((receiver as { eventName: string }).eventName);
      // A broadcast reaches the window that sent it too, which is how the sender's own pool gets
      // the new record.
      for (const each of pages.values()) each.deliver(PUSH_CHANNEL, receiver);
    },
  });
  pages.set(id, page);
  // Without this, the next import would answer the same module again, and all windows would share
  // one pool, one owner flag and one session. The helpers are installed before the pool is loaded,
  // and both use the same fresh copy of them.
  vi.resetModules();
  const { installPageHelpers } = await import("../../bridge/pageHelpers.ts");
  installPageHelpers(page);
  const { userPool } = await import("./userPool.ts");
  const read = async (userIds: UserId[]) => {
    asked.push(userIds);
    const byAnyId = (id: UserId) =>
      Object.entries(people).find(([key, { saasUserId }]) => key === id || saasUserId === id);
    // People who are not known are left out instead of answered as undefined, so the answer can be
    // shorter than the list of ids.
    return userIds.flatMap((id) => {
      const found = byAnyId(id);
      return found ? [{ userId: found[0], ...found[1] } as UserRecord] : [];
    });
  };
  userPool.connect({
    currentUserId: () => ANN,
    getUser: async ({ userId }) => (await read([userId]))[0],
    getUsers: ({ userIds }) => read(userIds),
  });
  return userPool;
}

test("the main window requests each person once for all windows", async () => {
  // The pages open one after the other, because each one resets the modules that the next would
  // otherwise be loading.
  const [main, other] = [await openPage(MAIN), await openPage(2)];
  main.register();
  const userIds = [BOB, ANN, BOB, "0" as UserId, "404" as UserId];
  const names = (await other.getsByUserIdArr(userIds, { arraytype: true })).map(({ name }) => name);
  expect(names).toEqual(["Bob", "Ann"]);
  expect((await main.getByUserId(ANN))?.name).toBe("Ann");
  expect((await other.getByUserId(BOB))?.name).toBe("Bob");
  expect(await main.getByUserId("0" as UserId)).toBeUndefined();
  // The second BOB and the "0" are dropped before asking, while "404" is asked for and stays
  // without an answer. The later lookups of ANN and BOB are served from each window's own pool.
  expect(asked).toEqual([[BOB, ANN, "404"]]);
});

test("a person is found by the id of the cloud service too", async () => {
  const main = await openPage(MAIN);
  main.register();
  // The key is the id that was asked for, not the `userId` of the record found.
  expect(await main.getsByUserIdArr(["s8" as UserId])).toEqual({ s8: { userId: BOB, ...people[BOB] } });
});

// ANN has no `avatarUrl`, so there is no picture to wait for and the known record will do. She has
// no departments either, but those are requested. She is also the person signed in, which is what
// makes `needRefreshSelf` count.
test.each([
  ["nothing more", {}, false],
  ["it anew", { isForceIpcGet: true }, true],
  ["departments", { needDeparts: true }, true],
  ["a picture that the record has not", { needAvatar: true }, false],
  ["the person signed in anew", { needRefreshSelf: true }, true],
])("whether a known person is requested again for %s", async (_, query, isAsked) => {
  const main = await openPage(MAIN);
  main.register();
  await main.getByUserId(ANN);
  await main.getByUserId(ANN, query);
  expect(asked).toHaveLength(isAsked ? 2 : 1);
});

test("what a newer record of a person leaves out is kept from the former one", async () => {
  const main = await openPage(MAIN);
  const known = { corpName: "Qinghe", unitName: "North", mobile: "1", joinTime: 1, name: "Ann" };
  main.set({ userId: ANN, ...known } as UserRecord);
  // Empty names of company and unit do not replace known ones, and the number is kept because the
  // record says that it exists but is hidden. The first `joinTime` stays 1 although the new record
  // says 9; only the name changes.
  const held = { corpName: "", unitName: "", mobile: "", isMobileFilterModeOn: true, hasMobile: true };
  main.set({ userId: ANN, ...held, joinTime: 9, name: "Anna" } as UserRecord);
  expect(main.getCachedByUserId(ANN)).toMatchObject({ ...known, name: "Anna" });
});

test("answers to requests from before signing out are not kept", async () => {
  const main = await openPage(MAIN);
  main.register();
  const late = main.getByUserId(ANN);
  // The request above noted its session before it began to wait. Clearing raises the count, so the
  // late record still goes to the caller but not into the pool.
  main.clear();
  await late;
  expect(main.getCachedByUserId(ANN)).toBeUndefined();
});

test("a new record reaches all windows, and views are told once", async () => {
  const [main, other, third] = [await openPage(MAIN), await openPage(2), await openPage(3)];
  main.register();
  other.updateToUserPool({ userId: ANN, name: "Anna" } as UserRecord);
  // The window that sends the record does not tell the views itself. Each window stores it, and
  // only the registered one sends the second event, so three windows still give one.
  await vi.waitFor(() => expect(pushes).toEqual(["customevent/updateUserPool", "customevent/userUpdated"]));
  expect([main, other, third].map((pool) => pool.getCachedByUserId(ANN)?.name)).toEqual(["Anna", "Anna", "Anna"]);
});

test("with too many people, those that were not used for longest are dropped", async () => {
  const main = await openPage(MAIN);
  for (let id = 1; id <= 500; id++) main.set({ userId: String(id) } as UserRecord);
  // Reading counts as use: person 1 becomes the most recent, which leaves 2 as the oldest of the
  // 500 when 501 comes in.
  main.getCachedByUserId("1" as UserId);
  main.set({ userId: "501" } as UserRecord);
  expect(["1", "2", "3"].map((id) => Boolean(main.getCachedByUserId(id as UserId)))).toEqual([true, false, true]);
});
