/*
 * Drives the settings commands through one client while different accounts sign in on it, which is
 * how people sharing a computer are played. Client and organisation are shared by both tests, so
 * what one stores is still there for the next.
 */
import { existsSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
let client: Client;

beforeAll(async () => {
  client = await organisation.client("shared");
});

afterAll(() => organisation.close());

/**
 * Answers for whoever is signed in at the moment of the call.
 */
const general = async () => (await client.ask("profile/OperationGeneralSetting", { operation: "get" })).data;

test("people who share a computer have separate settings and folders", async () => {
  await client.signIn("linxiaoyu");
  await client.ask("profile/OperationGeneralSetting", { operation: "modifyAutoDownloadSize", autoDownloadSize: 100 });
  // The extra isCloseExit belongs to another operation, so it is dropped and the expected value
  // stays false.
  await client.ask("profile/OperationGeneralSetting", { operation: "modifyFontSize", fontSize: 2, isCloseExit: true });
  const lin = await general();
  expect(lin).toMatchObject({ autoDownloadSize: 100, fontSize: 2, isCloseExit: false });
  expect((await client.ask("features/switch", { key: "autoDownloadSize" })).data.data).toBe(100);

  await client.signIn("chenzhiyuan");
  const chen = await general();
  // Neither value was changed by this person, so 3072 comes from the organisation's switch and 0
  // from the built-in default.
  expect(chen).toMatchObject({ autoDownloadSize: 3072, fontSize: 0 });
  expect((await client.ask("features/switch", { key: "autoDownloadSize" })).data.data).toBe(3072);
  expect(chen.dataPath).not.toBe(lin.dataPath);
  // Reading the settings creates these folders.
  for (const folder of [lin.basePath, lin.dataPath, chen.dataPath, chen.logPath]) expect(existsSync(folder)).toBe(true);
});

test("each change of the important contacts is answered with the whole list", async () => {
  await client.signIn("linxiaoyu");
  const [chen, ji] = ["20000002", "20000055"] as [UserId, UserId];
  const list = async (operation: "get" | "add" | "delete" | "update" | "query", ...userIds: UserId[]) =>
    (await client.ask("profile/OperationImportantContacts", { operation, userIds })).data;

  expect((await list("add", chen, ji)).userIdList).toEqual([chen, ji]);
  expect((await list("add", chen)).userIdList).toEqual([chen, ji]);
  expect(await list("query", ji)).toEqual({ userIdList: [chen, ji], isImportantContact: true });
  const messages = await client.ask("profile/OperationMessageSetting", { operation: "get" });
  // True as soon as one listed contact belongs to another company than the person asking.
  expect(messages.data.containExternalImportantContact).toBe(true);
  expect((await list("delete", ji)).userIdList).toEqual([chen]);
  // An update replaces the list, so sending no ids empties it.
  expect((await list("update")).userIdList).toEqual([]);
});
