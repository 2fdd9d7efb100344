/*
 * Checks the cache of conversations and how its content passes from one page to another. A page
 * calls share, another gives the result to takeOver, and afterwards both must hold equal records
 * while only few lines are read. The second page is played by a second instance of the module.
 * Records travel as lines of JSON, which the tests count to see how much was written or read.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../bridge/conversation.ts";
import type { ConversationId } from "../../bridge/ids.ts";
import { conversation_cache as cache } from "./conversationCache.ts";

const conversation = (id: string, fields = {}) =>
  ({ conversationId: id, name: id, memberList: [{ userId: "1", nickName: "" }], ...fields }) as ConversationRecord;
const id = (text: string) => text as ConversationId;
const linesIn = (text: string) => text.match(/.+/g) ?? [];

beforeEach(() => cache.reset());

async function openOtherPage() {
  // Without the reset, the import would return the module already loaded, and both pages would be
  // the same cache.
  vi.resetModules();
  return (await import("./conversationCache.ts")).conversation_cache;
}

test("changing a record that was stored or read does not change the cache", () => {
  const given = conversation("R:1");
  cache.setConv(given);
  given.memberList[0]!.isMaster = true;
  // Both ways of reading are tried, since each must hand out copies down to the member list.
  for (const read of [cache.getConv(id("R:1")), cache.getAllConversations()[0]]) read!.memberList[0]!.isMaster = true;

  expect(cache.getConv(id("R:1"))).toEqual(conversation("R:1"));
});

test("fields are added to known records only", () => {
  cache.setConv(conversation("R:1", { unreadCount: 3 }));

  expect(cache.updateConvKvs(id("R:1"), { unreadCount: 0 })).toEqual(conversation("R:1", { unreadCount: 0 }));
  expect(cache.updateConvKvs(id("R:2"), { unreadCount: 0 })).toBeUndefined();
  expect(cache.getAllConversations()).toEqual([conversation("R:1", { unreadCount: 0 })]);
});

test("another page gets each change, and reads only what is new", async () => {
  const other = await openOtherPage();
  const fill = (all: ConversationRecord[]) => all.forEach(cache.setConv);
  // The steps build on each other, so their order matters: each starts from what the one before
  // left in both caches. The number is how many lines takeOver may read for that step.
  const changes: [what: string, change: () => void, linesRead: number][] = [
    ["filled", () => fill([..."123456789"].map((name) => conversation(`R:${name}`))), 1],
    ["nothing", () => {}, 0],
    ["changed", () => cache.updateConvKvs(id("R:1"), { name: "new" }), 1],
    ["removed", () => cache.deleteConv(id("R:2")), 1],
    ["changed over there", () => other.setConv(conversation("R:3", { name: "other" })), 3],
    ["all changed", () => fill(cache.getAllConversations()), 1],
    ["written from the start, as most lines are outdated", () => cache.deleteConv(id("R:4")), 1],
    ["emptied", () => cache.reset(), 0],
  ];
  const read = vi.spyOn(Blob.prototype, "text");

  for (const [what, change, linesRead] of changes) {
    change();
    // Forgets earlier calls, so that results[0] below is the read made by this takeOver. The check
    // at the end of the loop calls text as well.
    read.mockClear();
    await other.takeOver(cache.share());
    // Sets make the comparison independent of the order of the records.
    expect([what, new Set(other.getAllConversations())]).toEqual([what, new Set(cache.getAllConversations())]);
    expect([what, linesIn(await read.mock.results[0]!.value).length]).toEqual([what, linesRead]);
    expect(linesIn(await cache.share().lines.text()).length).toBeLessThan(5);
  }
});

test("two pages that continue from the same state do not confuse each other's changes", async () => {
  const other = await openOtherPage();
  // The line break in the name must not split the record into two lines.
  cache.setConv(conversation("R:1", { name: "两行\n名字" }));
  const earlier = cache.share();
  await other.takeOver(earlier);
  other.setConv(conversation("R:2"));
  // The result is not needed. The call makes the other page write its own change after the same
  // earlier state from which this page goes on.
  other.share();
  cache.setConv(conversation("R:3"));

  await other.takeOver(cache.share());
  expect(other.getAllConversations()).toEqual(cache.getAllConversations());
  await other.takeOver(earlier);
  expect(other.getAllConversations()).toEqual([cache.getConv(id("R:1"))]);
});

test("a page that is cleared while it takes over a state keeps no part of it", async () => {
  const other = await openOtherPage();
  cache.setConv(conversation("R:1"));
  await other.takeOver(cache.share());
  cache.setConv(conversation("R:2"));
  // Not awaited yet, so that the reset falls into the middle of the takeover.
  const taken = other.takeOver(cache.share());
  other.reset();
  await taken;

  // R:1 had arrived before the reset, yet it is expected too: the page must end with the whole
  // shared state and not with the newest line alone.
  expect(other.getAllConversations()).toHaveLength(2);
});

test("records written in advance are not written again unless they have changed", async () => {
  for (const name of "12345") cache.setConv(conversation(`R:${name}`));
  expect([cache.shareAhead(2), cache.shareAhead(2)]).toEqual([true, true]);
  cache.updateConvKvs(id("R:1"), { name: "new" });
  // Four of the five records are written ahead in two lines of two. The third line holds the fifth
  // record and R:1 once more, because it changed.
  expect(linesIn(await cache.share().lines.text()).map((line) => JSON.parse(line).length)).toEqual([2, 2, 2]);

  const other = await openOtherPage();
  await other.takeOver(cache.share());
  expect(other.getAllConversations()).toEqual(cache.getAllConversations());
});
