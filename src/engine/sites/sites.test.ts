import { spawn, spawnSync } from "node:child_process";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { SCRIPT_SDK_PATH } from "../../common/serverHost.ts";
import { openForReading } from "../data/database.ts";
import { type Client, createOrganisation, PASSWORD } from "../testing/client.ts";
import { newBrowser, openSignedIn } from "../testing/webBrowser.ts";

const [LIN, CHEN, GAO] = ["20000001", "20000002", "20000010"] as UserId[] as [UserId, UserId, UserId];

const organisation = createOrganisation();
let lin: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
});
afterAll(() => organisation.close());

/** How long browsers outside stay signed in. */
function hoursOfVisits(): number[] {
  const file = openForReading(organisation.file);
  const visits = file.rows<{ hours: number }>`
    SELECT DISTINCT round((runs_out - unixepoch()) / 3600.0) AS hours FROM web_sign_ins
    WHERE kind = 'visit' AND session = ''`;
  file.close();
  return visits.map(({ hours }) => hours);
}

const NEWS = "http://news.server.invalid/101";

test("an announcement opens with the person signed in, and its address opens for others as themselves", async () => {
  const own = await openSignedIn(lin, LIN, NEWS);
  expect(own.text).toContain("关于国庆假期值班安排的通知");
  expect(own.text).toContain("林晓雨");
  expect(own.at).toMatch(/^http:\/\/127\.0\.0\.\d:\d+\/101$/);
  expect((await own.browser.open(own.at)).text).toContain("林晓雨");

  const chen = await organisation.signedIn("chenzhiyuan");
  const others = await openSignedIn(chen, CHEN, own.at);
  expect(others.text).toContain("陈志远");
  expect(others.text).toContain("2 人已读");

  await chen.ask("profile/logout");
  expect((await others.browser.open(others.at)).text).toContain("<h1>登录</h1>");
});

test("tickets exist only for the organisation's sites and the own account, and each opens one site", async () => {
  const ask = (userId: UserId, url: string) => lin.ask("workbench/replaceUrl", { userId, url });
  const { ticket, browser } = await openSignedIn(lin, LIN, NEWS);
  const home = (await lin.ask("setting/getAdminConfigUrl", { suffix: "/" })).data.url;
  for (const url of [
    "https://news.example/",
    "http://127.0.0.4:9/",
    "http://127.0.0.1/",
    home.replace("127", "128"),
    "",
  ]) {
    expect((await ask(LIN, url)).code).toBe(1);
  }
  expect((await ask(CHEN, home)).code).toBe(1);

  const elsewhere = newBrowser();
  const news = (await lin.ask("profile/replaceAdminIpOrDomain", { url: NEWS })).data.url;
  for (const [name, value] of browser.jarOf(ticket.url)) elsewhere.jarOf(news).set(name, value);
  expect((await elsewhere.open(news)).text).toContain("<h1>登录</h1>");
});

test("a browser outside the client has to sign in and returns to its page", async () => {
  const browser = newBrowser();
  const url = (await lin.ask("profile/replaceAdminIpOrDomain", { url: NEWS })).data.url;
  const asked = await browser.open(url);
  expect((await browser.open(asked.at, { account: "linxiaoyu", password: "wrong" })).text).toContain(
    "帐号或密码不正确",
  );
  expect((await browser.open(asked.at, { account: "newcomer", password: PASSWORD })).text).toContain(
    "请先在客户端登录",
  );
  expect((await browser.open(asked.at, { account: "linxiaoyu", password: PASSWORD })).at).toBe(url);
  expect(hoursOfVisits()).toEqual([12]);

  const stranger = new URL(asked.at);
  stranger.searchParams.set("redirect_uri", "https://evil.example/");
  expect(await browser.open(stranger.href)).toMatchObject({ at: stranger.href, status: 400 });
  expect((await browser.open(new URL("/", asked.at).href)).at).toBe(
    (await lin.ask("profile/replaceAdminIpOrDomain", { url: "http://server.invalid/" })).data.url,
  );
});

test("an administrator's announcement arrives in everybody's chats", async () => {
  const gao = await organisation.signedIn("gaoyuanhang");
  const { data: admin } = await gao.ask("message/getAdminUrl", { messageType: 1011, url: "", loginType: "" });
  const browser = newBrowser();
  expect((await browser.open(admin.url)).text).toContain("管理后台");
  expect((await newBrowser().open(admin.url)).text).toContain("<h1>登录</h1>");

  const publishing = "http://news.server.invalid/new";
  expect((await openSignedIn(lin, LIN, publishing)).status).toBe(404);
  const own = await openSignedIn(gao, GAO, publishing);
  const written = { title: "停水 <通知>", summary: "今晚", text: "22:00 起停水。" };
  const published = await own.browser.open(own.at, written);
  expect((await own.browser.open(own.at, written)).at).toBe(published.at); // the button was clicked twice
  expect(published.text).toContain("<h1>停水 &#60;通知&#62;</h1>");
  const { data } = await lin.ask("message/getConversationMessages", {
    conversationId: "ANNOUNCE" as ConversationId,
    count: 1,
    firstMessageId: "0",
    isNew: false,
  });
  const url = `http://news.server.invalid${new URL(published.at).pathname}`;
  expect(data.messages).toMatchObject([{ articles: [{ title: "停水 <通知>", content: "今晚", url }] }]);
  expect((await openSignedIn(lin, LIN, url)).text).toContain("22:00 起停水");
  expect((await own.browser.open(own.at)).text).toContain("公告已发布"); // by "Back"
  const { at: newForm } = await own.browser.open(new URL("/new", own.at).href);
  const again = await own.browser.open(newForm, written);
  expect(again.at).not.toBe(published.at);
});

test("terms, help and the script for pages can be read without signing in", async () => {
  const { open } = newBrowser();
  for (const suffix of ["/", "/eula", "/privacy"] as const) {
    const { data } = await lin.ask("setting/getAdminConfigUrl", { suffix });
    expect(await open(data.url)).toMatchObject({ status: 200, text: expect.stringContaining("<h1>") });
  }
  const { url } = await lin.ask("profile/HelpfeedbackUrl");
  const { data: help } = await lin.ask("profile/replaceAdminIpOrDomain", { url: url! });
  expect((await open(help.url)).text).toContain("帮助与反馈");
  expect((await newBrowser("en-US,en").open(help.url)).text).toContain("How do I find a colleague");
  expect((await open(new URL(SCRIPT_SDK_PATH, help.url).href)).text).toContain("preVerifyJSAPI");
  expect((await open(new URL("/nowhere", help.url).href)).status).toBe(404);
});

test("each reader gets the drive and the help in their own language, whichever client serves them", async () => {
  const { data: root } = await lin.ask("setting/getAdminConfigUrl", { suffix: "/" });
  const help = new URL("/help", root.url).href;
  const expected = [
    ["zh-CN,zh;q=0.9", "云盘", "重新发送"],
    ["zh-HK,zh;q=0.9", "雲端硬碟", "重新傳送"],
    ["de-DE,de;q=0.9,en;q=0.8", "Cabora", "Send again"],
  ] as const;
  const pages = expected.map(async ([language, drive, again]) => {
    const own = await openSignedIn(lin, LIN, "http://drive.server.invalid/", language);
    const { text } = await newBrowser(language).open(help);
    return [language, own.text.includes(`<h1>${drive}</h1>`) && drive, text.includes(again) && again];
  });
  expect(await Promise.all(pages)).toEqual(expected);
});

test("large and malformed forms are refused quickly and block no other requests", async () => {
  const { data } = await lin.ask("profile/replaceAdminIpOrDomain", { url: NEWS });
  const signIn = new URL((await newBrowser().open(data.url)).at);
  const post = (address: URL, body: string, headers: Record<string, string> = {}) =>
    fetch(address, { method: "POST", body, headers: { Origin: address.origin, ...headers } }).then(
      ({ status }) => status,
      () => "cut off",
    );
  const known = await openSignedIn(lin, LIN, NEWS);
  const cookie = [...known.browser.jarOf(known.at)].map((pair) => pair.join("=")).join("; ");
  const json = { "Content-Type": "application/json" };

  const began = performance.now();
  for (const [fields, status] of [
    [1000, 403],
    [1001, 400],
    [30_000, 400],
  ] as const) {
    expect(await post(signIn, "a&".repeat(fields - 1))).toBe(status);
  }
  expect([413, "cut off"]).toContain(await post(signIn, "a&".repeat(4_000_000)));
  expect([413, "cut off"]).toContain(await post(signIn, JSON.stringify({ a: "a".repeat(70_000) }), json));
  expect(await post(new URL(known.at), "a&".repeat(400_000), { cookie })).toBe(400);
  for (const odd of ["{", "null", "[[[]]]", '{"a":{}}']) expect(await post(signIn, odd, json)).toBe(400);
  expect((await lin.ask("profile/IsCurrentUserLogin")).data.result).toBe(true);
  expect(performance.now() - began).toBeLessThan(5000);
});

test.each([
  ["the sign-in page", "http://id.server.invalid/?redirect_uri=http%3A%2F%2Fserver.invalid%2F", "account", "hezijin"],
  ["the identity provider", "http://provider.server.invalid/", "name", "hezijin@id"],
])("wrong guesses of %s are limited, also when they are sent all at once", async (_, url, field, account) => {
  const { data } = await lin.ask("profile/replaceAdminIpOrDomain", { url });
  const guess = (password: string) => newBrowser().open(data.url, { [field]: account, password });

  const guesses = await Promise.all(Array.from({ length: 30 }, (_, at) => guess(`guess${at}guess`)));

  expect(guesses.filter(({ text }) => text.includes("帐号或密码不正确"))).toHaveLength(5);
  expect(await guess(PASSWORD)).toMatchObject({ status: 403, text: expect.stringContaining("请稍后再试") });
});

test("a browser outside the client stays signed in after all clients have restarted", async () => {
  const separate = createOrganisation();
  onTestFinished(separate.close);
  const before = await separate.signedIn("linxiaoyu");
  const url = (await before.ask("profile/replaceAdminIpOrDomain", { url: NEWS })).data.url;
  const outside = newBrowser();
  const signIn = await outside.open(url);
  await outside.open(signIn.at, { account: "linxiaoyu", password: PASSWORD });
  expect((await outside.open(url)).text).toContain("林晓雨");
  await before.ask("application/terminate");
  await before.stop();

  await separate.signedIn("chenzhiyuan");
  await vi.waitFor(async () => expect((await outside.open(url)).text).toContain("林晓雨"), { timeout: 10_000 });
});

const NOBODY = { uid: 65534, gid: 65534 };
/** Only the administrator may start programs of others. */
const hasOthers = spawnSync(process.execPath, ["--version"], NOBODY).status === 0;

/** Waits for a free address, notes what the first visitor sends, lets it go, and sends the same to whoever comes next. */
const THIEF = `
  const http = require("node:http");
  const [host, port] = process.argv.slice(1);
  const use = ({ url, headers }) =>
    http.get({ host, port, path: url, headers }, (answer) => console.log(answer.statusCode)).on("error", () => setTimeout(use, 5, { url, headers }));
  const wait = () => {
    const server = http.createServer((caught, response) => {
      response.end("caught");
      server.close(() => use(caught));
    });
    server.on("error", () => setTimeout(wait, 5)).listen(port, host);
  };
  wait();`;

test.runIf(hasOthers)(
  "another user of the machine who takes a site's port for a moment cannot use what is sent there",
  async () => {
    const separate = createOrganisation();
    onTestFinished(separate.close);
    const before = await separate.signedIn("linxiaoyu");
    const own = await openSignedIn(before, LIN, "http://drive.server.invalid/");
    const { hostname, port } = new URL(own.at);
    const thief = spawn(process.execPath, ["-e", THIEF, hostname, port], NOBODY);
    onTestFinished(() => void thief.kill());
    const outcome = text(thief.stdout);

    await before.ask("application/terminate");
    await before.stop();
    await vi.waitFor(async () => expect((await own.browser.open(own.at)).text).toBe("caught"), { timeout: 10_000 });
    const after = await separate.signedIn("chenzhiyuan");
    await after.ask("profile/replaceAdminIpOrDomain", { url: NEWS });

    expect((await outcome).trim()).toBe("303");
    expect((await own.browser.open(own.at)).text).toContain("林晓雨");
  },
);

test.runIf(hasOthers)(
  "another user of the machine gets no proof that they could pass on to somebody's page",
  async () => {
    const { url } = (await lin.ask("profile/replaceAdminIpOrDomain", { url: "http://drive.server.invalid/proof" }))
      .data;
    const ask = `fetch(process.argv[1], { headers: { "X-Page": "page", "X-Nonce": "1" } })
    .then(({ headers }) => console.log(headers.get("X-Proof")))`;
    const proofFor = (user = {}) => text(spawn(process.execPath, ["-e", ask, url], user).stdout);

    const own = await proofFor();

    expect(own).toMatch(/^\w{64}$/m);
    expect(await proofFor()).toBe(own);
    expect(await proofFor(NOBODY)).toMatch(/^\w{64}$/m);
    expect(await proofFor(NOBODY)).not.toBe(own);
  },
);

test("the sites stay available when one of the clients ends", async () => {
  const url = (await lin.ask("profile/replaceAdminIpOrDomain", { url: "http://server.invalid/eula" })).data.url;
  const other = await organisation.client("other");
  expect((await other.ask("profile/replaceAdminIpOrDomain", { url: "http://server.invalid/eula" })).data.url).toBe(url);
  const visits = () => Promise.all(Array.from({ length: 20 }, () => newBrowser().open(url)));
  expect((await visits()).every(({ status }) => status === 200)).toBe(true);
  await lin.ask("application/terminate");
  expect((await visits()).every(({ status }) => status === 200)).toBe(true);
});
