import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import * as drafts from "./drafts.ts";

// Reading broken text reports an error, which is not meant to reach the real log.
vi.mock("../log.ts");

const [group, ann, ben] = ["R:1" as ConversationId, "7" as UserId, "8" as UserId];
let stored: Map<string, string>;

beforeEach(() => {
  stored = new Map();
  vi.stubGlobal("localStorage", {
    // The real storage answers null for a missing key, whereas a map answers undefined.
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  });
});
afterEach(() => void vi.unstubAllGlobals());

test("each person has separate drafts, and other stored fields are kept", () => {
  // scrolled is not a field of the draft type; it has to survive because the new draft is spread
  // over the stored one.
  stored.set("7:R:1", '{"draftText":"old","scrolled":3}');
  drafts.setConversationExtInfoToDb(group, { draftText: "new" }, ann);
  expect(drafts.getConversationExtInfoFromDb(group, ann)).toEqual({ draftText: "new", scrolled: 3 });
  expect(drafts.getConversationExtInfoFromDb(group, ben)).toBeUndefined();
  drafts.deleteConversationExtInfoFromDb(group, ann);
  expect(stored.has("7:R:1")).toBe(false);
});

test("an empty draft replaces a stored one, but is not stored by itself", () => {
  drafts.setConversationExtInfoToDb(group, { draftText: "" }, ben);
  expect(stored.size).toBe(0);
  drafts.setConversationExtInfoToDb(group, { draftText: "old" }, ben);
  drafts.setConversationExtInfoToDb(group, { draftText: "" }, ben);
  // The second call finds an entry, so the empty text is written over "old". Fields left undefined
  // vanish in the JSON.
  expect(drafts.getConversationExtInfoFromDb(group, ben)).toEqual({ draftText: "" });
});

test("an unreadable draft counts as empty and is replaced", () => {
  // Text that cannot be parsed is read as {} and not as undefined, so it still counts as an
  // existing entry.
  stored.set("7:R:1", "{half");
  expect(drafts.getConversationExtInfoFromDb(group, ann)).toEqual({});
  drafts.setConversationExtInfoToDb(group, { draftText: "new" }, ann);
  expect(drafts.getConversationExtInfoFromDb(group, ann)).toEqual({ draftText: "new" });
});
