/*
 * Runs whole searches against a fake engine and compares the ids of the resulting rows.
 * `answerWith` sets what the engine finds, `find` searches, and `shown` writes the rows as one
 * line of text. The later tests cover applications that only the workbench map knows, and an
 * engine that does not answer.
 */
import { expect, test, vi } from "vitest";
import type { ConversationInRow } from "../../../bridge/conversation.ts";
import type { ConversationId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import { engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import type { Sketch } from "../../../bridge/testing/sketch.ts";
import { type AppMap, searchWorkbench } from "./apps.ts";
import { chatSearch } from "./everywhere.ts";
import { type Group, initBuildResItems, type ResultRow, type RowOptions } from "./rows.ts";

// Vitest moves these calls above the imports, so the search modules already load with the fakes.
vi.mock("../../../bridge/ipcBridge.ts");
vi.mock("../log.ts");

const people = (names: string) => names.split("").map((userId) => ({ userId }));
/**
 * `rooms("O", 2)` gives O:1 and O:2 with the creators "1" and "2". For applications, that creator
 * is compared with the application's number.
 */
const rooms = (kind: string, count: number) =>
  Array.from({ length: count }, (_, at) => ({ conversationId: `${kind}:${at + 1}`, creatorId: String(at + 1) }));
/**
 * These two are the only applications here that remain when a recipient is chosen.
 */
const FILES = { conversationId: "FILEASSIST", creatorId: "" };
const FOLDER = { conversationId: "Y:11002", creatorId: "" };

interface Engine {
  near: string;
  /** The best results come last. If it is left out, the engine does not answer. */
  far?: string;
  groups?: number;
  apps?: Sketch<ConversationInRow>[];
}

function answerWith({ near, far, groups = 0, apps = [] }: Engine): void {
  engineAnswers({
    "conversation/searchUserAndConver"({ searchType, userCount }) {
      // Only the server's search fails here, so the local results must still be shown.
      if (searchType === "server") return far === undefined ? { code: 4 } : { data: { users: people(far) } };
      // The cut makes the first request return 7 of 8 people; the eighth can only come from a
      // later request or the server.
      const users = people(near).slice(0, userCount);
      return { data: { users, conversations: rooms("R", groups), applicationConversationList: apps } };
    },
  });
}

const find = (keyword = "k", appMap: AppMap = {}) => chatSearch(keyword, { appMap, own: [] });
/**
 * A title appears as its action in brackets, so `[]` is a group with nothing more to unfold.
 */
const shown = (rows: ResultRow[]) =>
  rows.map((row) => (row.type === "title" ? `[${row.titleAction}]` : row.idx)).join(" ");

// The last two columns are the rows at first and all people after `moreUsers`. For "ab" and
// "ezyab", the server's list is read from its end: b and a are known, then y, z and e follow.
// Three of these five are shown.
test.each<[string, Engine, string, string]>([
  ["three people are enough, whoever else there is", { near: "abc", far: "edcba" }, "[] a b c", "a b c d e"],
  ["more than three", { near: "abcdefgh", far: "ihgfedcba" }, "[查看更多] a b c", "a b c d e f g h i"],
  ["the server adds to less than three, from its end", { near: "ab", far: "ezyab" }, "[查看更多] a b y", "a b y z e"],
  ["the server alone, in its order", { near: "", far: "xyzx" }, "[] x y z", "x y z"],
  ["without the server", { near: "abcdefgh" }, "[查看更多] a b c", "a b c d e f g h"],
  ["nobody", { near: "", far: "" }, "", ""],
])("found people: %s", async (_, engine, few, all) => {
  answerWith(engine);
  const found = await find();
  // For nobody, `few` is empty and would leave a space in front.
  expect(shown(initBuildResItems(found))).toBe(`${few} openHistory`.trim());
  expect((await found.moreUsers()).map(({ userId }) => userId).join(" ")).toBe(all);
});

test.each<[string, RowOptions, string]>([
  ["at first", {}, "[查看更多] R:1 R:2 R:3 R:4 R:5 [查看更多] FILEASSIST O:1 O:2 O:3 O:4 openHistory"],
  [
    "whole groups",
    { expanded: new Set<Group>(["conv"]) },
    "[收起] R:1 R:2 R:3 R:4 R:5 R:6 [查看更多] FILEASSIST O:1 O:2 O:3 O:4 openHistory",
  ],
  [
    "whom to write to",
    { isPicker: true, maySearchPhone: true },
    "[查看更多] R:1 R:2 R:3 R:4 R:5 [] FILEASSIST Y:11002",
  ],
  [
    "a number of somebody outside",
    { maySearchPhone: true },
    "[查看更多] R:1 R:2 R:3 R:4 R:5 [查看更多] FILEASSIST O:1 O:2 O:3 O:4 openHistory searchPhone",
  ],
])("rows of the results: %s", async (_, options, rows) => {
  // Six groups are one more than are shown at first. The keyword has six digits once its space is
  // removed, so the options alone decide about the phone row.
  answerWith({ near: "", groups: 6, apps: [FILES, ...rooms("O", 5), FOLDER] });
  expect(shown(initBuildResItems(await find("123 456"), options))).toBe(rows);
});

// One keyword has a digit too few, the other has a letter among its six characters.
test.each(["12345", "12345a"])("%s is not looked up as a phone number", async (keyword) => {
  answerWith({ near: "" });
  expect(shown(initBuildResItems(await find(keyword), { maySearchPhone: true }))).toBe("openHistory");
});

const app = (appId: number, appName: string) => [appId, { appId, appName }];
/**
 * The second name lets the same application be found by either word.
 */
const mail = [9, { appId: 9, appName: "Mail", storedName: "邮件" }];
const workbench = Object.fromEntries([app(3, "Travel"), app(2, "TRAVEL costs"), app(1, "Travels"), mail]);

// In the second case the empty creator does not reveal application 2, so its conversation id has
// to prevent the repeat. In the third, the creator "0" stops any addition.
test.each<[string, Sketch<ConversationInRow>[], string]>([
  ["follow those found, by their numbers", rooms("O", 1), "O:1 O:2 O:3"],
  [
    "stand there once, also those with a chat of the client's own",
    [{ conversationId: "O:2", creatorId: "" }],
    "O:2 O:1 O:3",
  ],
  ["stay away when the engine has seen them all", [{ conversationId: "O:7", creatorId: "0" }], "O:7"],
])("applications without messages %s", async (_, apps, ids) => {
  answerWith({ near: "", apps });
  const found = await find("travel", workbench);
  expect(found.apps.map(({ conversationId }) => conversationId).join(" ")).toBe(ids);
});

test("an engine that does not answer is asked only once", async () => {
  // Earlier tests have used the same mock, and their calls would be counted below.
  vi.mocked(request).mockReset();
  engineAnswers({}, { code: 4 });
  expect((await find()).hasFailed).toBe(true);
  expect(request).toHaveBeenCalledOnce();
});

test.each(["mail", "邮件"])("the workbench finds known applications by %s although the engine fails", async (name) => {
  // No ids come back, so the match can only stem from the map, and O:9 is built from the
  // application's number.
  engineAnswers({}, { code: 4 });
  const { hasFailed, apps } = await searchWorkbench(name, workbench);
  expect([hasFailed, apps.map(({ name }) => name)]).toEqual([true, ["Mail"]]);
  expect(apps[0]).toMatchObject<Partial<ConversationInRow>>({ conversationId: "O:9" as ConversationId });
});
