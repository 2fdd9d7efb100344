/*
 * Tests the user store against a mocked bridge. Each test gets a new store and emptied pools, puts
 * answers into the shared engine object, and then checks what the store returns, what it keeps and
 * which requests it made. Commands without an answer of their own get code 1, which the tests use
 * as the failing case.
 */
import { createPinia, setActivePinia } from "pinia";
import { beforeEach, expect, test, vi } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";
import type { UserRecord } from "../../../bridge/people.ts";
import { type EngineAnswers, engineAnswers } from "../../../bridge/testing/engineAnswers.ts";
import { defaultAvatar, fileCache } from "../../lib/fileCache.ts";
import { userPool } from "../../lib/userPool.ts";
import { useUser } from "./User.ts";

vi.mock("../../../bridge/ipcBridge.ts");

const ME = "1" as UserId;
const chains = [
  { departmentIds: [3], departmentChain: "总部", departmentChainDesc: "总部", departmentIdInfoArray: [] },
];
const person = (userId: string, fields: Partial<UserRecord> = {}) =>
  ({ userId, name: `name of ${userId}`, avatarUrl: "", ...fields }) as UserRecord;

let engine: EngineAnswers;
/**
 * The first argument of a request is the command's name and the second its arguments, so a test
 * can count and inspect the calls of one command.
 */
const callsOf = (command: string) => vi.mocked(request).mock.calls.filter(([name]) => name === command);

// userPool and fileCache live outside the store, so a new Pinia alone would leave people and
// pictures from the test before. mockReset has to run before engineAnswers, as it drops the mock's
// implementation along with its recorded calls.
beforeEach(() => {
  setActivePinia(createPinia());
  userPool.clear();
  fileCache.clear();
  vi.spyOn(console, "error").mockReturnValue();
  engine = {};
  vi.mocked(request).mockReset();
  engineAnswers(engine, { code: 1 });
});

test("1,001 people are requested in batches and returned in order, whichever answer comes first", async () => {
  const userIds = Array.from({ length: 1001 }, (_, at) => String(at + 1) as UserId);
  // A batch of 500 waits 10 ms and the batch of one hardly at all, so the last batch is answered
  // first and the order of the result cannot come from the order of the answers.
  engine["profile/getUserList"] = async ({ userIds }) => {
    await new Promise((resolve) => setTimeout(resolve, userIds.length / 50));
    return { data: { users: userIds.map((id) => person(id)) } };
  };
  const users = await useUser().getUsers({ userIds, arraytype: true });

  expect(callsOf("profile/getUserList").map(([, args]) => (args as { userIds: UserId[] }).userIds.length)).toEqual([
    500, 500, 1,
  ]);
  expect(users.map(({ userId }) => userId)).toEqual(userIds);
});

test("a batch that fails does not affect the others", async () => {
  const userIds = Array.from({ length: 501 }, (_, at) => String(at + 1) as UserId);
  // The 500 people of the first batch get an error and the single one left gets a record. Without
  // arraytype the result is an object keyed by user id, hence the keys below.
  engine["profile/getUserList"] = ({ userIds }) =>
    userIds.length > 1 ? { code: 1 } : { data: { users: [person("501")] } };
  expect(Object.keys(await useUser().getUsers({ userIds }))).toEqual(["501"]);
});

test("the own record is returned without a request, unless a new one is wanted", async () => {
  const user = useUser();
  user.setCurrUserInfo(person(ME, { allDepartmentInfo: chains }));
  engine["profile/getUser"] = { data: person(ME, { name: "new", avatarUrl: "picture:1", localAvatar: "/p/1.png" }) };
  // The engine would answer "new", so the old name proves that the stored record was used.
  expect((await user.getUser({ userId: ME }))?.name).toBe("name of 1");

  await user.getUser({ userId: ME, isForceIpcGet: true, needAvatar: true });
  // The engine's answer has no departments, yet the known ones stay because the record belongs to
  // the same person. The local path of the picture comes back as a file URL.
  expect(user.currUserInfo).toMatchObject({
    name: "new",
    avatarLocalPath: "file:///p/1.png",
    allDepartmentInfo: chains,
  });
});

test("departments of one person are not used for the next", () => {
  const user = useUser();
  user.setCurrUserInfo(person(ME, { allDepartmentInfo: chains }));
  // The counterpart of the test above: the user id differs, so departments missing from the new
  // record must not be filled in from the old one.
  user.setCurrUserInfo(person("2"));
  expect(user.currUserInfo.allDepartmentInfo).toBeUndefined();
});

// The last column is the picture expected. If asked, the engine would give "/a.png" for the
// address "a", so "/own.png" and "/local.png" show that a path in the record comes first. The
// address "gone" gets no answer, so its request fails and the default is shown.
test.each([
  ["one of its own", { avatarUrl: "a", avatarLocalPath: "/own.png" }, "file:///own.png"],
  [
    "the default in place of a picture that is there",
    { avatarUrl: "a", avatarLocalPath: defaultAvatar },
    "file:///a.png",
  ],
  ["one on this machine", { avatarUrl: "a", localAvatar: "/local.png" }, "file:///local.png"],
  ["one that cannot be had", { avatarUrl: "gone" }, defaultAvatar],
  ["none", { avatarUrl: "" }, defaultAvatar],
])("the picture of a record that has %s", async (_, fields, shown) => {
  if (fields.avatarUrl !== "gone") {
    engine["profile/getUserAvatar"] = ({ avatarUrl }) => ({ data: { avatarLocalPath: `/${avatarUrl}.png` } });
  }
  expect((await useUser().getAavarLocal(person("2", fields))).avatarLocalPath).toBe(shown);
});

test("after signing out only the address of the help page is kept", () => {
  const user = useUser();
  // $state is live, so the start values are copied through JSON before anything changes them.
  const start = JSON.parse(JSON.stringify(user.$state));
  user.setCurrUserInfo(person(ME));
  user.SET_ADAUTH_STATUS(true);
  user.SET_USER({ [ME]: person(ME) });
  user.setUrlProtocolWhitelist(["music"]);
  user.setTempLoginAccount({ loginType: "accountLogin", userName: "ann" });
  user.setHelpUrl("https://help.example");
  expect(user.protocolWhitelist.at(-1)).toBe("music");

  user.RESET_USER_STATE();
  expect(JSON.parse(JSON.stringify(user.$state))).toEqual({ ...start, helpUrl: "https://help.example" });
});

// Only a positive size counts. Zero, a negative number and a failed request, which is the
// undefined row, all lead to 2147483648, and the store keeps the same value that it returns.
test.each([
  [{ maxTransferFileSize: 5 }, 5],
  [{ maxTransferFileSize: 0 }, 2147483648],
  [{ maxTransferFileSize: -1 }, 2147483648],
  [undefined, 2147483648],
])("the largest file if the organisation's setting is %o", async (info, size) => {
  if (info) engine["profile/getCorpInfo"] = { data: info };
  expect(await useUser().getCorpMaxTransferFileSize()).toBe(size);
  expect(useUser().maxTransferFileSize).toBe(size);
});
