/*
 * Drives the commands that choose a server through one client, whose installation the tests share,
 * and checks what it remembers. The first test needs that installation without a server, so it has
 * to run before the others. The last one changes the organisation's file past the client and looks
 * at the news this causes.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openOrganisation } from "../data/organisation.ts";
import { type Client, createOrganisation } from "../testing/client.ts";

const organisation = createOrganisation();
let client: Client;

beforeAll(async () => {
  client = await organisation.client("new");
});

afterAll(() => organisation.close());

const nowhere = { ip: "im.elsewhere.example", port: 443 };
const outer = { ip: "im.qinghe.example", port: 443 };

test("a new client has no server until the right one is found", async () => {
  const status = () => client.ask("profile/getDefaultLoginServerStatus");
  expect(await status()).toMatchObject({ code: 0, hasNotSettedLoginServer: true });
  expect((await client.ask("profile/getAdminServerConfig")).code).toBe(1);
  expect((await client.ask("profile/getAgency", { domain: "elsewhere" })).data).toEqual({
    message: "未找到此组织机构域，请检查后重试",
  });
  // Address and port must both match. The outer pair does not and the inner one is missing, so
  // this is UNREACHABLE, not the FAILED of an unknown domain.
  expect((await client.ask("profile/getAgency", { useIPPort: true, ipport: { outer: nowhere } })).code).toBe(4);
  const isOnlyCheck = true;
  expect((await client.ask("profile/getAgency", { useIPPort: true, ipport: { outer }, isOnlyCheck })).code).toBe(0);
  // With isOnlyCheck, keepServer is skipped, so even a matching address stores nothing.
  expect(await status()).toMatchObject({ hasNotSettedLoginServer: true });

  expect(await client.ask("profile/getAgency", { domain: " Qinghe " })).toMatchObject({
    code: 0,
    data: { agencyname: "qinghe", corp_name: "青禾研究院" },
  });
  expect(await status()).toMatchObject({
    hasNotSettedLoginServer: false,
    hasNotSettedLoginServerBeforeReplaceInfo: false,
  });
});

test("an address entered by hand is shown again as it was typed", async () => {
  const inner = { ip: "", port: "" as const };
  // One matching address is enough. Storing the pair marks it as entered by hand, so the empty
  // inner one is shown as "" and 0 instead of the organisation's own.
  await client.ask("profile/getAgency", { useIPPort: true, ipport: { inner, outer } });
  await client.ask("profile/setLoginServerSelectedSetting", { type: 1 });

  expect((await client.ask("profile/getAdminServerConfig")).data).toMatchObject({
    adminAddress: "",
    adminPort: 0,
    externalAdminAddress: outer.ip,
    externalAdminPort: outer.port,
    selectedSetting: 1,
  });
});

test("the method and account used last are offered again", async () => {
  await client.signIn("linxiaoyu");
  // Signing out forgets the stored session but not lastSignIn, which fills the fields below.
  await client.ask("profile/logout");

  expect((await client.ask("profile/getAdminServerConfig")).data).toMatchObject({
    account: "linxiaoyu",
    loginType: { account: true, dynamicVerifyCode: true },
    lastLoginType: { account: true, dynamicVerifyCode: false },
    lastPerson: { account: "linxiaoyu", phone: "15400001001", callingCode: "86" },
  });
});

test("only the exact name of the server is replaced in addresses", async () => {
  const replace = async (url: string) => (await client.ask("profile/replaceAdminIpOrDomain", { url })).data.url;

  const real = await replace("https://server.invalid/a?b=server.invalid");
  expect(real).toMatch(/^http:\/\/127\.0\.0\.2:\d+\/a\?b=server\.invalid$/);
  // A longer host that begins with the name, a bare path and an empty text come back unchanged.
  for (const url of ["https://server.invalid.example/a", "/home/lin/server.invalid", ""])
    expect(await replace(url)).toBe(url);
});

test("a client that reads the configuration again is told once what has changed", async () => {
  await client.signIn("linxiaoyu");
  const file = openOrganisation(organisation.file);
  file.commit((change) => change.run`UPDATE policies SET value = 'true' WHERE key = 'isOpenContactWatermark'`);
  // Policy values are JSON, hence the double quotes inside the SQL string.
  file.commit((change) => change.run`UPDATE policies SET value = '"https://help.example"' WHERE key = 'helpUrl'`);
  file.close();
  // Takes the news so far, so that the next call returns only what the sync causes.
  await client.news();

  await client.ask("profile/syncCorpConfig");
  expect(await client.news()).toEqual(["config/watermarkUpdate", "profile/adminServerConfigRefresh"]);
  expect((await client.ask("features/getValue", { key: "qz253_help_url" })).data.value).toBe("https://help.example");
  await client.ask("profile/syncCorpConfig");
  expect(await client.news()).toEqual([]);
});
