import { afterAll, beforeAll, expect, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import { type Organisation, openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { signatureOf } from "./signatures.ts";

const [ASSISTANT, SHUTTLE] = [3001, 3002] as const;
const CHEN = "20000002" as UserId;

const qinghe = createOrganisation();
let organisation: Organisation;
let lin: Client;
let chen: Client;

beforeAll(async () => {
  lin = await qinghe.signedIn("linxiaoyu");
  chen = await qinghe.signedIn("chenzhiyuan");
  organisation = openOrganisation(qinghe.file);
});
afterAll(async () => {
  organisation.close();
  await qinghe.close();
});

const listed = async ({ ask }: Client) => {
  const { data } = await ask("workbench/getWorkbenchApps");
  return Object.values(data.groupAppMap)
    .flat()
    .map(({ appId }) => appId);
};

test("an application that is for some is listed, described and served to them alone", async () => {
  expect(await listed(lin)).toContain(SHUTTLE);
  expect(await listed(chen)).toContain(SHUTTLE);
  await Promise.all([lin.news(), chen.news()]);
  organisation.commit((change) => {
    change.run`UPDATE apps SET is_for_all = 0 WHERE id = ${SHUTTLE}`;
    change.run`INSERT INTO app_people VALUES (${SHUTTLE}, ${CHEN})`;
    change.announce("appsChanged", {});
  });
  expect(await lin.news()).toEqual(["workbench/appChange"]);
  expect(await chen.news()).toEqual([]);
  expect(await listed(lin)).not.toContain(SHUTTLE);
  expect(await listed(chen)).toContain(SHUTTLE);
  expect((await lin.ask("workbench/getCorpAppInfo", { appid: SHUTTLE })).code).toBe(1);
  await lin.ask("workbench/syncCorpApp");
  expect(await lin.news()).toEqual([]);
});

test("a page is its application's when it is signed with the secret", async () => {
  const { secret } = organisation.row<{ secret: string }>`SELECT secret FROM apps WHERE id = ${ASSISTANT}`!;
  const page = { noncestr: "n", timestamp: 1, url: "https://a.example/?b=1" };
  const asked = { ...page, appid: ASSISTANT, jsapilist: ["chooseImage", "format"] };
  const check = (signature: string) =>
    lin.ask("workbench/checkJsAPI", { ...asked, url: `${page.url}#part`, signature });
  expect((await check(signatureOf(secret, page))).data).toEqual({ jsAPIList: ["chooseImage"] });
  expect((await check(signatureOf("", page))).code).toBe(1);
});
