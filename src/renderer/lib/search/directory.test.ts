/*
 * Feeds the directory search with invented answers for each kind of search, then compares the ids
 * it gives at first with those after the server's results are added. The local and the server's
 * answers overlap on purpose, so that repeats would show.
 */
import { expect, test, vi } from "vitest";
import type { DataOf } from "../../../bridge/native.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import type { Sketch } from "../../../bridge/testing/sketch.ts";
import { type ContactNode, nodeId, searchContact } from "./directory.ts";

vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../log.ts");

/**
 * Each letter becomes one person, and "x" is the one from outside.
 */
const people = (ids: string) => ids.split("").map((userId) => ({ userId, isExternal: userId === "x" }));
const departments = (...ids: number[]) => ids.map((departmentId) => ({ departmentId }));

type Found = undefined | Sketch<DataOf<"conversation/searchUserAndConver">>;

function answerWith(answers: Record<string, Found>): void {
  engineAnswers({
    "conversation/searchUserAndConver"({ searchType, serverSearchType = "" }) {
      // The key joins both search types: "server1" holds the server's people, "server2" its
      // departments, and local searches have no number. A kind that a test leaves out is answered
      // with code 4.
      const data = answers[`${searchType}${serverSearchType}`];
      return data ? { data } : { code: 4 };
    },
  });
}

const here = {
  user: { users: people("axb") },
  department: { departmentList: departments(1, 2) },
  collectionConversation: { conversations: [{ conversationId: "R:1" }] },
};
const there = {
  server1: {
    users: people("bcxd"),
    departmentInfos: [{ userId: "c", allDepartmentInfo: [{ departmentChain: "院办" }] }],
  },
  server2: { serverDepartmentList: departments(2, 3) },
};

// The last two columns are the ids before and after the server's results. New people go in front
// of the first department, new departments to the end.
test.each<[string, Record<string, Found>, boolean, string, string]>([
  ["everybody", { ...here, ...there }, false, "R:1 a x b 1 2", "R:1 a x b c d 1 2 3"],
  ["colleagues", { ...here, ...there }, true, "R:1 a b 1 2", "R:1 a b c d 1 2 3"],
  ["without the server", here, false, "R:1 a x b 1 2", "R:1 a x b 1 2"],
  ["the server alone", there, false, "", "b c x d 2 3"],
  ["no departments here", { user: here.user, server1: there.server1 }, false, "a x b", "a x b c d"],
])("the directory finds %s", async (_, answers, shouldFilterExternalUsers, first, whole) => {
  answerWith(answers);
  const asked = { keyword: "k", userCount: 200, departmentCount: 200, shouldFilterExternalUsers };
  const found = await searchContact(asked);
  const shown: ContactNode[] = [...found.conversations, ...found.searchUsers, ...found.searchDepartments];
  expect(shown.map(nodeId).join(" ")).toBe(first);
  const more = (await found.addFromServer)(shown);
  expect(more.map(nodeId).join(" ")).toBe(whole);
  // Only the server finds "c", so its department proves that the server's people are described
  // too. Without the server it is absent.
  const described = more.find((node) => nodeId(node) === "c");
  if (described) expect(described).toMatchObject({ searchUserDesc: "院办" });
});

test("a full list gets no further results", async () => {
  answerWith(there);
  const found = await searchContact({ keyword: "k", userCount: 200, departmentCount: 200 });
  // These 200 departments reach the limit exactly. Their ids start at 100, so 2 and 3 from the
  // server are no repeats and only the limit can keep them out.
  const full = departments(...Array.from({ length: 200 }, (_, at) => at + 100)) as ContactNode[];
  expect((await found.addFromServer)(full)).toEqual(full);
});
