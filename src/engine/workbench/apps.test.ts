import { mkdirSync, readdirSync, readFileSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { UserId } from "../../bridge/ids.ts";
import type { DepartmentId } from "../../bridge/people.ts";
import type { AppId } from "../../bridge/workbench.ts";
import { WorkbenchAppId } from "../../common/workbench.ts";
import { type Organisation, openOrganisation } from "../data/organisation.ts";
import { administrator } from "../testing/administrator.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { openSignedIn } from "../testing/webBrowser.ts";
import { SampleApp } from "./sampleApps.ts";
import { signatureOf } from "./signatures.ts";

const [LIN, CHEN] = ["20000001", "20000002"] as UserId[] as [UserId, UserId];
const [SHUTTLE, REPAIRS] = [3002, 4009] as const;
const COUNTS = { userCount: 5, conversationCount: 5, appConversationCount: 5 };
const NEWS = "http://news.server.invalid/";

const qinghe = createOrganisation();
let organisation: Organisation;
let lin: Client;
let chen: Client;

beforeAll(async () => {
  lin = await qinghe.signedIn("linxiaoyu");
  chen = await qinghe.signedIn("chenzhiyuan");
  organisation = openOrganisation(qinghe.file);
  await Promise.all([lin, chen].map((client) => client.ask("workbench/getWorkbenchApps")));
});
afterAll(async () => {
  organisation.close();
  await qinghe.close();
});

const appIn = async (client: Client, appId: AppId) =>
  Object.values((await client.ask("workbench/getWorkbenchApps")).data.groupAppMap)
    .flat()
    .find((app) => app.appId === appId);

/** The pushes that each of the two has received since the last call. */
const news = () => Promise.all([lin.news(), chen.news()]);

const keepFor = (app: AppId, ...people: UserId[]) =>
  organisation.commit((change) => {
    change.run`UPDATE apps SET is_for_all = 0 WHERE id = ${app}`;
    change.run`DELETE FROM app_people WHERE app = ${app}`;
    for (const person of people) change.run`INSERT INTO app_people VALUES (${app}, ${person})`;
    change.announce("appsChanged", {});
  });

const giveToAll = (app: AppId) =>
  organisation.commit((change) => {
    change.run`UPDATE apps SET is_for_all = 1 WHERE id = ${app}`;
    change.announce("appsChanged", {});
  });

test("somebody who loses an application is told, and cannot read its record, chat or pages", async () => {
  const open = await openSignedIn(lin, LIN, NEWS);
  expect(open.status).toBe(200);
  const { conversationId } = (await lin.ask("workbench/getCorpAppInfo", { appid: SHUTTLE })).data;
  await news();

  keepFor(SampleApp.news, CHEN);
  keepFor(SHUTTLE, CHEN);
  const [ofLin, ofChen] = await news();
  expect(new Set(ofLin)).toEqual(new Set(["workbench/appChange"]));
  expect(ofChen).toEqual([]);
  expect(await appIn(lin, SampleApp.news)).toBeUndefined();
  expect(await appIn(chen, SampleApp.news)).toMatchObject({ name: "通知公告", homeUrl: NEWS });
  expect((await lin.ask("workbench/getCorpAppInfo", { appid: SampleApp.news })).code).toBe(1);
  expect((await open.browser.open(open.at)).status).toBe(403);
  expect((await lin.ask("workbench/replaceUrl", { userId: LIN, url: NEWS })).code).toBe(1);
  const found = { searchType: "workbench", keyword: "班车", appConversationCount: 5 } as const;
  expect((await lin.ask("conversation/search", found)).data).toEqual({ applicationConversationIdList: [] });
  expect((await chen.ask("conversation/search", found)).data).toEqual({
    applicationConversationIdList: [conversationId],
  });
  const said = await lin.ask("message/sendMessage", { conversationId, texts: [{ type: "text", content: "在吗" }] });
  expect(said.code).not.toBe(0);

  for (const app of [SampleApp.news, SHUTTLE]) giveToAll(app);
  expect((await open.browser.open(open.at)).status).toBe(200);
});

test("a change is reported once, also when the list is read before the event arrives", async () => {
  await news();
  const rename = (name: string) =>
    organisation.commit((change) => change.run`UPDATE apps SET name = ${name} WHERE id = ${SHUTTLE}`);
  const { name } = (await appIn(lin, SHUTTLE))!;
  rename("班车");
  expect(await appIn(lin, SHUTTLE)).toMatchObject({ name: "班车" });
  organisation.commit((change) => change.announce("appsChanged", {}));
  expect(await lin.news()).toEqual(["workbench/appChange"]);
  rename(name);
});

test("a department's application is available to everybody below it, also to new members", async () => {
  const { department, above, inside } = organisation.row<{ department: number; above: number; inside: string }>`
    SELECT department, parent AS above, account AS inside
    FROM members JOIN departments ON departments.id = department JOIN people ON people.id = person
    WHERE parent IS NOT NULL AND status = 'member' AND account <> ''
      AND department NOT IN (SELECT department FROM members WHERE person = ${LIN})`!;
  keepFor(REPAIRS);
  organisation.commit((change) => {
    change.run`DELETE FROM app_departments`;
    change.run`INSERT INTO app_departments VALUES (${REPAIRS}, ${department})`;
    change.announce("appsChanged", {});
  });
  await news(); // heard later, the event would find a list that is only tried below
  const agentId = String(3_000_000 + REPAIRS);
  const userList = ["nobody", "linxiaoyu", inside];
  const seen = async () => (await lin.ask("workbench/checkAgentUsersVisible", { userList, agentId })).data;
  const unknown = await lin.ask("workbench/checkAgentUsersVisible", { userList, agentId: "7" });
  expect(unknown).toMatchObject({ code: 1, message: "找不到此应用" });
  expect(await seen()).toEqual({
    visible_list: [inside],
    invisible_list: ["linxiaoyu"],
    invalid_list: ["nobody"],
  });
  organisation.commit((change) => change.run`UPDATE app_departments SET department = ${above}`);
  expect((await seen()).visible_list).toContain(inside);
  organisation.commit((change) => change.run`UPDATE app_departments SET department = ${department}`);

  await news();
  const admin = administrator(qinghe.file);
  admin.addMember(department as DepartmentId, LIN);
  expect(await lin.news()).toContain("workbench/appChange");
  expect((await seen()).visible_list).toEqual(["linxiaoyu", inside]);
  admin.removeMember(department as DepartmentId, LIN);
  admin.close();
  giveToAll(REPAIRS);
});

test("an application can have its own tab or replace the workbench, only for people who may use it", async () => {
  const set = (key: string, value: object) =>
    organisation.commit((change) => {
      change.run`UPDATE policies SET value = ${JSON.stringify(value)} WHERE key = ${key}`;
      change.announce("appsChanged", {});
    });
  const tabsOf = async ({ ask }: Client) => {
    const [tab, place] = [await ask("setting/getPCTabAppInfo"), await ask("setting/getPCH5WorkbenchTabInfo")];
    return [tab.data.show, place.data.appId];
  };
  await news();
  set("tabApp", { show: true, appId: "4009", tab_title: "报修" });
  set("webWorkbench", { appId: "4009", content_url: "" });
  expect(await lin.news()).toContain("workbench/appChange");
  expect(await tabsOf(lin)).toEqual([true, "4009"]);
  keepFor(REPAIRS, CHEN);
  expect(await lin.news()).toContain("workbench/appChange");
  expect([await tabsOf(lin), await tabsOf(chen)]).toEqual([
    [false, ""],
    [true, "4009"],
  ]);
  set("tabApp", { show: false });
  set("webWorkbench", { appId: "", content_url: "" });
  giveToAll(REPAIRS);
});

test("a change without an event is reported once, when a client reads the list again", async () => {
  await news();
  const name = `<b>${crypto.randomUUID()}</b>`;
  organisation.commit((change) => change.run`UPDATE app_groups SET name = ${name} WHERE id = 3`);
  for (let look = 0; look < 3; look++) await lin.ask("workbench/syncCorpApp");
  expect(await news()).toEqual([["workbench/appChange"], []]);
  await lin.ask("workbench/getWorkbenchApps");
  await lin.ask("workbench/syncCorpApp");
  expect(await lin.news()).toEqual([]);
  expect((await lin.ask("workbench/getWorkbenchApps")).data.appGroupList).toContainEqual({ groupId: 3, name });
});

test("reading an announcement changes the unread figure of that person only", async () => {
  const unread = async (client: Client) =>
    Number((await appIn(client, SampleApp.news))?.customStyleInfo.keyWord[0]?.value);
  const [ofLin, ofChen] = [await unread(lin), await unread(chen)];
  await news();
  await openSignedIn(lin, LIN, `${NEWS}105`);
  expect(await news()).toEqual([["workbench/appChange"], []]);
  expect([await unread(lin), await unread(chen)]).toEqual([ofLin - 1, ofChen]);
});

const secretOf = (app: AppId) =>
  organisation.row<{ secret: string }>`SELECT secret FROM apps WHERE id = ${app}`!.secret;
const page = { noncestr: "n-1", timestamp: 1_700_000_000, url: "https://a.example/?b=1" };

test.for<[string, boolean, Partial<typeof page>, AppId]>([
  ["its own page", true, {}, SHUTTLE],
  ["a part of its page", true, { url: `${page.url}#part` }, SHUTTLE],
  ["another page", false, { url: "https://a.example/?b=2" }, SHUTTLE],
  ["another moment", false, { timestamp: 1 }, SHUTTLE],
  ["the page of another application", false, {}, REPAIRS],
  ["an application that there is not", false, {}, 1],
])("a signature of %s is accepted: %s", async ([, isOwn, shown, appid]) => {
  const signed = { ...page, ...shown, signature: signatureOf(secretOf(SHUTTLE), page) };
  const functions = await lin.ask("workbench/checkJsAPI", { ...signed, appid, jsapilist: ["chooseImage", "format"] });
  const corpid = organisation.row<{ id: string }>`SELECT value ->> '$' AS id FROM policies WHERE key = 'home'`!.id;
  const agentid = String(3_000_000 + appid);
  const application = await lin.ask("workbench/checkJsAppConf", { ...signed, agentid, corpid });
  expect([functions.code, application.code]).toEqual(isOwn ? [0, 0] : [1, 1]);
  if (!isOwn) return;
  expect(functions.data).toEqual({ jsAPIList: ["chooseImage"] });
  expect(application.data).toEqual({ appid });
  expect((await lin.ask("workbench/checkJsAppConf", { ...signed, agentid, corpid: "other" })).code).toBe(1);
});

test("no page and no log contains the secret of an application", async () => {
  const answers = await Promise.all([
    lin.ask("workbench/getWorkbenchApps"),
    lin.ask("workbench/getCorpAppInfo", { appid: SHUTTLE }),
    lin.ask("workbench/getCorpAppInfoWithAgentId", { agentId: 3_000_000 + SHUTTLE }),
  ]);
  expect(answers[1]).toEqual(answers[2]);
  const folder = join(lin.dataDir, "log");
  const logs = readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8"));
  const secrets = organisation.rows<{ secret: string }>`SELECT secret FROM apps`;
  const seen = JSON.stringify([answers, logs]);
  expect(secrets.filter(({ secret }) => seen.includes(secret))).toEqual([]);
});

test("tickets are issued for the organisation's own pages only", async () => {
  const { data: real } = await lin.ask("profile/replaceAdminIpOrDomain", { url: NEWS });
  expect((await lin.ask("workbench/exchangeSt", { url: real.url })).data).toMatchObject({ userId: LIN });
  for (const url of ["https://a.example/", "about:blank", ""]) {
    expect((await lin.ask("workbench/exchangeSt", { url })).code).toBe(1);
  }
});

test("uploaded media can be downloaded by their id; other or too large files are refused", async () => {
  const place = (name: string) => join(qinghe.folder, name);
  writeFileSync(place("图.png"), "a picture");
  const kept = await lin.ask("workbench/jsApiUploadMedia", { path: place("图.png") });
  const fetched = await chen.ask("workbench/jsApiDownloadMedia", { meidaId: kept.data.mediaId });
  expect(readFileSync(fetched.data.mediaId, "utf8")).toBe("a picture");
  expect(fetched.data.mediaId.startsWith(chen.dataDir)).toBe(true);

  const { id } = organisation.row<{ id: string }>`SELECT id FROM files WHERE id NOT IN (SELECT file FROM web_media)`!;
  for (const meidaId of [id, "", "../x"]) {
    expect((await chen.ask("workbench/jsApiDownloadMedia", { meidaId })).code).toBe(1);
  }
  mkdirSync(place("folder"));
  writeFileSync(place("large"), "");
  truncateSync(place("large"), 20 * 1024 * 1024 + 1);
  for (const name of ["folder", "large", "missing"]) {
    expect((await lin.ask("workbench/jsApiUploadMedia", { path: place(name) })).code).toBe(1);
  }
});

test("two people who ask an application at once each get their own answer in their own chat", async () => {
  const { menu, conversationId } = (await lin.ask("workbench/getCorpAppInfo", { appid: REPAIRS })).data;
  const [first, second] = menu[0]!.subButtons.map(({ key }) => key) as [string, string];
  const press = (client: Client, key: string, appId: AppId = REPAIRS) =>
    client.ask("workbench/reportAppEvent", { appId, eventType: 1, key }).then(({ code }) => code);
  expect(await Promise.all([press(lin, first), press(chen, second)])).toEqual([0, 0]);
  await news();
  const answers = [lin, chen].map((client) =>
    client
      .heard("message/receiveEnd")
      .flatMap(({ messages }) => messages)
      .filter((message) => message.conversationId === conversationId),
  );
  const answerTo = (key: string) =>
    organisation.row<{ text: string }>`SELECT text FROM app_answers WHERE app = ${REPAIRS} AND key = ${key}`!;
  expect(answers).toMatchObject([
    [{ senderName: "报修服务", richMessage: [answerTo(first)] }],
    [{ senderName: "报修服务", richMessage: [answerTo(second)] }],
  ]);
  expect(await Promise.all([press(lin, "没有"), press(lin, first, 1)])).toEqual([1, 1]);
});

test("an application that is switched off disappears for everybody, but keeps its name in chats", async () => {
  const { conversationId } = (await lin.ask("workbench/getCorpAppInfo", { appid: SHUTTLE })).data;
  const set = (isOn: number) =>
    organisation.commit((change) => {
      change.run`UPDATE apps SET is_on = ${isOn} WHERE id = ${SHUTTLE}`;
      change.announce("appsChanged", {});
    });
  await news();
  set(0);
  expect(await news()).toEqual([["workbench/appChange"], ["workbench/appChange"]]);
  expect((await lin.ask("workbench/getCorpAppInfo", { appid: SHUTTLE })).code).toBe(1);
  const { data } = await lin.ask("conversation/getConversations", {
    filterType: "ids",
    conversationIds: [conversationId],
  });
  expect(data.conversations).toMatchObject([{ name: "班车通知" }]);
  set(1);
});

test("markup in names is text, and an unreadable menu counts as empty", async () => {
  const name = '"><img src=x onerror=alert(1)>\u202e';
  for (const menu of ["{", '[{"name":1}]', "null", `${"[".repeat(50_000)}`, '{"name":"a"}']) {
    organisation.commit((change) => change.run`UPDATE apps SET name = ${name}, menu = ${menu} WHERE id = ${REPAIRS}`);
    expect(await appIn(lin, REPAIRS)).toMatchObject({ name, menu: [] });
  }
});

test("our own applications are shown and found by a name in the reader's language, until they are renamed", async () => {
  const { KELVOMeetingAppId, KELVOCalendar } = WorkbenchAppId;
  onTestFinished(async () => void (await lin.ask("profile/setPreferedLanguage", { lang: "zh_CN" })));
  await lin.ask("profile/setPreferedLanguage", { lang: "en_US" });
  const names = () =>
    Promise.all([KELVOMeetingAppId, KELVOCalendar, SHUTTLE].map(async (id) => (await appIn(lin, id))?.appName));
  const found = async (keyword: string) =>
    (await lin.ask("conversation/searchUserAndConver", { searchType: "userAndConversation", keyword, ...COUNTS })).data
      .applicationConversationList;
  expect(await names()).toEqual(["Meeting", "Calendar assistant", "班车通知"]);
  for (const name of ["assistant", "日程助手"])
    expect(await found(name)).toMatchObject([{ appId: String(KELVOCalendar) }]);
  organisation.commit((change) => change.run`UPDATE apps SET name = '视频会议' WHERE id = ${KELVOMeetingAppId}`);
  expect((await names())[0]).toBe("视频会议");
});
