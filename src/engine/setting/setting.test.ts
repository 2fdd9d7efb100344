import { readdirSync, readFileSync, renameSync, rmSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { UNREACHABLE } from "../answers.ts";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { systemProxy } from "./proxy.ts";

const organisation = createOrganisation();
let client: Client;

beforeAll(async () => {
  client = await organisation.client("new");
});

afterAll(() => organisation.close());

const typed = {
  proxyType: "http",
  proxyUseBrowser: false,
  proxyServerAddress: "10.1.2.3",
  proxyServerPort: 3128,
  proxyAccount: "lin",
  proxyPassword: "s3cret-墙",
  proxyIm: true,
  proxyInnerBrowser: false,
  proxyVoip: true,
} as const;

test("a proxy can be stored before sign-in, and no file contains its password in plain text", async () => {
  expect((await client.ask("setting/getProxyInfo")).data).toMatchObject({ proxyType: "", proxyServerPort: 0 });
  expect((await client.ask("setting/setProxy", typed)).code).toBe(0);
  expect((await client.ask("setting/getProxyInfo")).data).toMatchObject(typed);

  const files = readdirSync(client.dataDir, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  for (const { parentPath, name } of files) {
    expect(readFileSync(join(parentPath, name)).includes(typed.proxyPassword), name).toBe(false);
  }
  expect(statSync(join(client.dataDir, "engine.key")).mode & 0o777).toBe(0o600);
});

test.each<[string, (key: string) => void]>([
  ["gone", (key) => rmSync(key)],
  ["cut short", (key) => truncateSync(key, 7)],
])("when its key is %s, only the proxy's password is lost, and a new one can be stored", async (_, damage) => {
  await client.ask("setting/setProxy", typed);
  damage(join(client.dataDir, "engine.key"));
  expect((await client.ask("setting/getProxyInfo")).data).toMatchObject({ ...typed, proxyPassword: "" });
  await client.ask("setting/setProxy", typed);
  expect((await client.ask("setting/getProxyInfo")).data).toMatchObject(typed);
});

test.each([
  [{}, { ip: "", port: 0 }],
  [{ http_proxy: "http://proxy.example:3128/" }, { ip: "proxy.example", port: 3128 }],
  [
    { http_proxy: "http://a:1", HTTPS_PROXY: "http://lin:secret@b.example" },
    { ip: "b.example", port: 80 },
  ],
  [{ https_proxy: "10.0.0.1:8080" }, { ip: "10.0.0.1", port: 8080 }],
])("the system's proxy in %o", (env, found) => {
  expect(systemProxy(env)).toEqual(found);
});

test("a newer version is offered once to older clients, and is unknown while there is no connection", async () => {
  await client.signIn("linxiaoyu");
  await client.news();
  const offer = async (version: string, pushType?: number) => {
    const file = openOrganisation(organisation.file);
    const update = JSON.stringify({ version, pushType, url: "https://download.qinghe.example/kelvo.deb" });
    file.commit((change) => change.run`UPDATE policies SET value = ${update} WHERE key = 'update'`);
    file.close();
    await client.ask("profile/syncCorpConfig");
    return (await client.ask("setting/getUpdateInfo")).data.hasNewVersion;
  };

  expect(await offer("0.0.0")).toBe(false);
  expect(await offer("9.1")).toBe(true);
  expect(await offer("9.1")).toBe(true);
  expect(client.heard("setting/hasNewVersion")).toMatchObject([{ version: "9.1", hasNewVersion: true }]);

  await offer("9.2", 1);
  expect(client.heard("setting/clientUpgrade")).toMatchObject([{ version: "9.2", pushType: 1 }]);
  expect(client.heard("setting/hasNewVersion")).toHaveLength(1);

  const away = `${organisation.file}.away`;
  renameSync(organisation.file, away);
  expect(await client.ask("setting/getUpdateInfo")).toMatchObject({ code: UNREACHABLE });
  renameSync(away, organisation.file);
});

test("for people elsewhere, only the organisation's inner address is replaced", async () => {
  const replace = async (url: string) => (await client.ask("utils/replaceAdminIpOrDomainForExternal", { url })).url;
  expect(await replace("https://10.20.0.8:8443/a?b=1")).toBe("https://im.qinghe.example/a?b=1");
  for (const url of ["https://10.20.0.80/a", "a.png", ""]) expect(await replace(url)).toBe(url);
});

test("each sign-in reports in the right order when its data is complete", async () => {
  await client.news();
  await client.signIn("linxiaoyu");
  expect((await client.news()).filter((name) => name.startsWith("initialData/"))).toEqual([
    "initialData/conversationDidBeginLoading",
    "initialData/conversationDidEndLoading",
    "initialData/messageDidBeginLoading",
    "initialData/messageDidEndLoading",
  ]);
});
