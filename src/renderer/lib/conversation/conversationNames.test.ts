/*
 * Checks how conversations get their names, from fixed system names to names built from people.
 * The synchronous name is tested with a table of ids and fields, the asynchronous one with users
 * placed in the shared user pool. The pool is module state, so it is emptied around each test. The
 * last test listens on the global event bus for the company name.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ConversationRecord } from "../../../bridge/conversation.ts";
import type { UserId } from "../../../bridge/ids.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { Event } from "../event.ts";
import { userPool } from "../userPool.ts";
import { getConvDisplayName, getConvName, setConvCorpName } from "./conversationNames.ts";

const viewer = { user: { userId: "7" as UserId, name: "Ann" }, isEnglishNameFirst: false };
const conversation = (conversationId: string, fields: object = {}) =>
  ({ conversationId, name: "named", creatorId: "5", externalType: "none", ...fields }) as ConversationRecord;
/**
 * Only the ids are filled in; names have to come from the viewer or the user pool.
 */
const withMembers = (...ids: string[]) => ({ memberList: ids.map((userId) => ({ userId })) });

beforeEach(() => userPool.clear());
afterEach(() => userPool.clear());

// The conversations are called "named" by default and have creatorId "5", the only application the
// finder knows. "O:5" therefore becomes "Leave", while "O:6" with creatorId "6" finds no
// application and stays "named". MAIL keeps its fixed name even with an appId, because fixed names
// are decided first.
test.each([
  ["ADMIN", {}, "小秘书"],
  ["HIDDEN_APP_CONVERGE", {}, "应用提醒"],
  ["Y:10077", { name: "" }, "紧急通知"],
  ["Y:10077", {}, "named"],
  ["R:1", {}, "named"],
  ["O:5", {}, "Leave"],
  ["O:5", { appInfo: { appName: "Travel" } }, "Travel"],
  ["O:6", { creatorId: "6" }, "named"],
  ["Y:10055", { appId: "5" }, "Leave"],
  ["MAIL", { appId: "5" }, "邮箱"],
  ["S:7_1620000000000021", {}, "Kelvo提醒"],
])("the conversation %s with %j is called %s", (id, fields, expected) => {
  // The finder compares with the number 5, as getConvName converts the creatorId "5" before
  // asking.
  expect(getConvName(conversation(id, fields), (appId) => (appId === 5 ? { appName: "Leave" } : undefined))).toBe(
    expected,
  );
});

test("a single chat has the other person's name, gender and company", async () => {
  const corpany = { corpShortName: "North" };
  userPool.set({ userId: "8" as UserId, name: "Bob", gender: 1, corpany } as UserRecord);
  const chat = conversation("S:7_8", withMembers("8", "7"));
  expect(await getConvDisplayName(chat, viewer)).toBe("Bob");
  // The lookup writes these fields into the record it was given. The externalType "none" is a
  // non-empty string, so the company is stored here too.
  expect(chat).toMatchObject({ gender: 1, convcorpname: "North" });
  // The viewer is the only member, so the name comes from the viewer and not from the pool, which
  // has no user "7".
  expect(await getConvDisplayName(conversation("S:7_7", withMembers("7")), viewer)).toBe("Ann");
});

test("a group without a name is called by its members", async () => {
  for (const [userId, name] of Object.entries({ 7: "Ann", 8: "Bob" })) userPool.set({ userId, name } as UserRecord);
  // The names are read through titleIdList, and only because isDefaultName is set.
  const group = conversation("R:1", {
    name: "",
    isDefaultName: true,
    titleIdList: ["7", "8"],
    ...withMembers("7", "8"),
  });
  expect(await getConvDisplayName(group, viewer)).toBe("Ann、Bob");
});

test("the company of somebody outside is reported to the row of the chat", async () => {
  const corpany = { corpShortName: "North" };
  userPool.set({ userId: "8" as UserId, isExternal: true, corpany } as UserRecord);
  const heard = vi.fn();
  Event.$on("updateConvCorpShortName", heard);
  await setConvCorpName(conversation("S:7_8", withMembers("7", "8")), viewer);
  expect(heard).not.toHaveBeenCalled();
  // Only externalType differs from the first call, which had to stay silent.
  await setConvCorpName(conversation("S:7_8", { ...withMembers("7", "8"), externalType: "outerConv" }), viewer);
  expect(heard).toHaveBeenCalledExactlyOnceWith({ conversationId: "S:7_8", corpName: "North" });
});
