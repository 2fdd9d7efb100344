/**
 * Functions of the client that web pages can call: those of applications, of frames inside them, and of other sites.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openForReading } from "../src/engine/data/database.ts";
import { policy } from "../src/engine/profile/policies.ts";
import { proveIdentity } from "../src/engine/sites/neighbours.ts";
import { signatureOf } from "../src/engine/workbench/signatures.ts";
import { organisationIn, startAgain } from "./app.ts";
import { callWindow, hangUp } from "./calling.ts";
import { LIN } from "./chatting.ts";
import { theWindow } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { listeningBrowser, program } from "./programs.ts";
import { dialogPage } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { clickIn, show } from "./tabPages.ts";
import { type TalkingSite, talkingSite } from "./talkingSite.ts";
import { draw } from "./written.ts";

const APP = { id: 3002, secret: "only its server knows" };
const SIGNED = ["chooseImage", "uploadImage", "downloadImage"];

/** A site of the organisation with an application that may choose pictures. It contains a frame of a foreign site. */
async function withApp() {
  const stranger = await talkingSite();
  const client = await signedIn({
    change(organisation) {
      const functions = JSON.stringify(SIGNED);
      organisation.commit((change) => {
        change.run`UPDATE apps SET secret = ${APP.secret}, functions = ${functions} WHERE id = ${APP.id}`;
      });
    },
  });
  const frames = `<iframe src="/inner"></iframe><iframe src="${stranger.origin}/frame"></iframe>`;
  const organisation = openForReading(organisationIn(client.app.dataDir));
  onTestFinished(() => organisation.close());
  const { agent } = organisation.row<{ agent: number }>`SELECT agent FROM apps WHERE id = ${APP.id}`!;
  // This site replaces the one that the client serves.
  const own = await talkingSite(
    { "/app": frames },
    {
      address: "127.0.0.2",
      port: policy(organisation, "sitesPort"),
      handle: (request, response) => proveIdentity(organisation, request, response),
    },
  );

  const signed = async (site: TalkingSite, path: string, secret = APP.secret) => {
    const url = String(await site.run(path, "location.href"));
    return { noncestr: "n", timestamp: 1, signature: signatureOf(secret, { noncestr: "n", timestamp: 1, url }) };
  };
  return {
    ...client,
    own,
    stranger,
    agent,
    /** Has the page prove which application it belongs to. Returns which functions it may call then. */
    async verify(site: TalkingSite, path: string, secret?: string) {
      const { signature, timestamp, noncestr } = await signed(site, path, secret);
      const shown = { verifyTimestamp: timestamp, verifyNonceStr: noncestr, verifySignature: signature };
      const params = { ...shown, verifyAppId: String(APP.id), verifyJsApiList: SIGNED };
      expect(await call(site, path, "preVerifyJSAPI", params)).toEqual({ err_msg: "preVerifyJSAPI:ok" });
      return mayCall(site, path);
    },
    async identify(site: TalkingSite, path: string, secret?: string) {
      const { noncestr: nonceStr, ...shown } = await signed(site, path, secret);
      return call(site, path, "agentConfig", {
        ...shown,
        nonceStr,
        agentid: agent,
        corpid: policy(organisation, "home"),
      });
    },
  };
}

const call = (site: TalkingSite, path: string, name: string, params: object = {}) =>
  site.run(path, `call(${JSON.stringify(name)}, ${JSON.stringify(params)})`);

async function mayCall(site: TalkingSite, path: string): Promise<string[]> {
  const { checkResult } = (await call(site, path, "checkJsApi", { jsApiList: SIGNED })) as {
    checkResult: Record<string, boolean>;
  };
  return Object.keys(checkResult).filter((name) => checkResult[name]);
}

/** Makes a picture, and a file dialog in which the person always chooses it. */
async function chosenPicture(): Promise<string> {
  const file = join(mkdtempSync(join(tmpdir(), "chosen-")), "车间.png");
  writeFileSync(file, await draw(30, 20).png().toBuffer());
  program("zenity", `echo '${file}'`);
  return file;
}

const widthOf = (id: unknown) => `new Promise((shown) => {
  const image = new Image();
  image.onload = () => shown(image.naturalWidth);
  image.onerror = () => shown("nothing");
  image.src = ${JSON.stringify(id)};
})`;

test("every function answers its application as documented", async () => {
  const opened = listeningBrowser();
  const file = await chosenPicture();
  const { app, page, own, agent, verify, identify } = await withApp();
  await show(page, `${own.origin}/app`);
  expect(await verify(own, "/app")).toEqual(SIGNED);
  expect(await identify(own, "/app")).toEqual({ err_msg: "agentConfig:ok" });

  const { localIds } = (await call(own, "/app", "chooseImage")) as { localIds: string[] };
  const [localId] = localIds;
  expect(localIds).toEqual([expect.stringMatching(/^mvLocalResource:\/\/\d+$/)]);
  const { serverId } = (await call(own, "/app", "uploadImage", { localId })) as { serverId: string };
  const cases: [name: string, params: object, answer: object][] = [
    ["getNetworkType", {}, { errMsg: "getNetworkType:fail" }],
    ["chooseImage", {}, { errMsg: "chooseImage:ok", localIds }],
    ["getLocalImgData", { localId: "mvLocalResource://1" }, { errMsg: "getLocalImgData:fail" }],
    ["uploadImage", { localId: file }, { errMsg: "uploadImage:fail" }],
    ["uploadVideo", { localId }, { errMsg: "uploadVideo:ok", serverId: expect.any(String) }],
    ["downloadImage", { serverId }, { errMsg: "downloadImage:ok", localId: expect.stringMatching(/^mvLocal/) }],
    ["downloadImage", { serverId: "none" }, { errMsg: "downloadImage:fail" }],
    ["downloadVideo", {}, { errMsg: "downloadVideo:fail" }],
    ["openUrl", { url: "file:///etc/passwd" }, { errMsg: "openUrl:fail", err_code: "invalid_url" }],
    ["openUrl", { url: "https://a.example/", type: 1 }, { errMsg: "openUrl:ok" }],
    ["openDefaultBrowser", { url: "https://b.example/?c=d e" }, { errMsg: "openDefaultBrowser:ok" }],
    ["openDefaultBrowser", { url: "mailto:e@f.example" }, { errMsg: "openDefaultBrowser:ok" }],
    ...["", "file:///etc/passwd", "steal:now", "--version"].map((url): [string, object, object] => [
      "openDefaultBrowser",
      { url },
      { errMsg: "openDefaultBrowser:fail", err_code: "invalid_url" },
    ]),
    ["openEnterpriseApp", {}, { errMsg: "openEnterpriseApp:fail", err_code: "params_empty" }],
    ["openEnterpriseApp", { agentid: 5 }, { errMsg: "openEnterpriseApp:fail", err_code: "app not found" }],
    ...[{}, { scheme: "steal" }, { scheme: "file" }, { scheme: "-tel" }, { scheme: "tel", param: "a\nb" }].map(
      (params): [string, object, object] => ["request3rdApp", params, { errMsg: "request3rdApp:fail" }],
    ),
    ["openEnterpriseChat", {}, { errMsg: "openEnterpriseChat:fail", error: 3 }],
    ["openChatWithMsg", { userIds: "nobody" }, { errMsg: "openChatWithMsg:fail", error: 3 }],
    [
      "selectEnterpriseContact",
      {},
      { errMsg: "selectEnterpriseContact:fail", err_code: "parameter fromDepartmentId error" },
    ],
    ["openUserProfile", { type: 1, userid: "nobody" }, { errMsg: "openUserProfile:fail" }],
    ["setClipboardData", {}, { errMsg: "setClipboardData:fail" }],
    ["setClipboardData", { data: "词".repeat(200_000) }, { errMsg: "setClipboardData:ok" }],
    ["getClipboardData", {}, { errMsg: "getClipboardData:ok", data: "词".repeat(200_000) }],
    ...["exchangeST", "qzapp.exchangeST"].map((name): [string, object, object] => [
      name,
      {},
      {
        err_code: 0,
        err_msg: `${name}:ok`,
        vid: LIN,
        st: expect.any(String),
        cst: expect.any(String),
        deviceid: expect.any(String),
      },
    ]),
  ];
  await clickIn(page, own, "/app");
  for (const [name, params, answer] of cases) {
    await press("a"); // a page may make so many calls only while a person uses it
    expect(await call(own, "/app", name, params), `${name} ${JSON.stringify(params)}`.slice(0, 200)).toEqual(answer);
  }
  expect(opened().split("\n")).toEqual(["https://a.example/", "https://b.example/?c=d%20e", "mailto:e@f.example"]);

  const { localData } = (await call(own, "/app", "getLocalImgData", { localId })) as { localData: string };
  expect(localData).toMatch(/^data:image\/png;base64, \w/);
  expect(await own.run("/app", widthOf(localData))).toBe(30);
  expect(await own.run("/app", widthOf(localId))).toBe(30);

  // Another program may answer at any time. Only a call that waits for it gets the answer.
  await own.run("/app", "void (answered = call('request3rdApp', { scheme: 'tel', param: 'a b' }))");
  await expect.poll(() => opened().split("\n").at(-1)).toMatch(/^tel:\/\/dezaziduze\?seq=\d+&param=a%20b$/);
  const seq = /seq=(\d+)/.exec(opened())![1];
  await own.run("/app", "void (waiting = hear('onHistoryBack'))");
  await startAgain(app, `dezaziduze://requst3rdapp_result?seq=${Number(seq) + 1}`);
  await startAgain(app, `dezaziduze://requst3rdapp_result?seq=${seq}`);
  expect(await own.run("/app", "answered")).toEqual({ errMsg: "request3rdApp:ok" });

  const header = page.getByRole("toolbar", { name: "网页" }).getByRole("button");
  const [copyLink, all] = ["复制链接地址", ["复制链接地址", "转发", "用系统默认浏览器打开", "收藏"]];
  const changes: [name: string, params: object, offered: string[]][] = [
    ["hideOptionMenu", {}, []],
    ["showOptionMenu", {}, all],
    ["hideMenuItems", { menuList: ["menuItem:copyUrl", "toString"] }, all.filter((name) => name !== copyLink)],
    ["hideAllNonBaseMenuItem", {}, []],
    ["showMenuItems", { menuList: ["menuItem:copyUrl"] }, [copyLink]],
    ["showAllNonBaseMenuItem", {}, all],
  ];
  for (const [name, params, offered] of changes) {
    await own.run("/app", `void call("${name}", ${JSON.stringify(params)})`);
    await eventually(async () => {
      const names = await header.evaluateAll((buttons) => buttons.map((button) => button.getAttribute("aria-label")));
      expect(names.filter((name) => all.includes(name ?? ""))).toEqual(offered);
    });
  }

  const isMarked = "document.querySelector('kelvo-watermark') !== null";
  for (const [name, expected] of [["showWatermark", true] as const, ["hideWatermark", false] as const]) {
    await own.run("/app", `void call("${name}")`);
    await eventually(async () => expect(await own.run("/app", isMarked)).toBe(expected));
  }
  await own.run("/app", "void call('qzapp.openRealNameVerifyPage')");
  await theWindow("实名认证");
  await call(own, "/app", "openEnterpriseApp", { agentid: agent });
  await page.getByRole("tab", { name: "班车" }).waitFor();
  await own.run("/app", "void setTimeout(() => call('closeWindow'))");
  await page.getByRole("tab", { name: "App" }).waitFor({ state: "detached" });
});

test("the rights of a page are its own, and end when the view shows another site", async () => {
  const opened = listeningBrowser();
  await chosenPicture();
  const { app, page, own, stranger, verify, identify } = await withApp();
  await show(page, `${own.origin}/app`);
  expect(await mayCall(own, "/app")).toEqual([]);
  expect(await call(own, "/app", "chooseImage")).toEqual({ errMsg: "chooseImage:fail" });
  expect(await verify(own, "/app", "guessed")).toEqual([]);
  expect(await identify(own, "/app", "guessed")).toEqual({ err_msg: "agentConfig:fail" });

  expect(await verify(own, "/app")).toEqual(SIGNED);
  expect(await mayCall(own, "/inner")).toEqual(SIGNED);
  expect(await mayCall(stranger, "/frame")).toEqual([]);
  const { localIds } = (await call(own, "/app", "chooseImage")) as { localIds: string[] };
  const [localId] = localIds;
  const isUseless = async (site: TalkingSite, path: string) => {
    expect(await call(site, path, "getLocalImgData", { localId })).toEqual({ errMsg: "getLocalImgData:fail" });
    expect(await call(site, path, "uploadVideo", { localId })).toEqual({ errMsg: "uploadVideo:fail" });
  };
  const showsNothing = async (site: TalkingSite, path: string) =>
    expect(await site.run(path, widthOf(localId))).toBe("nothing");
  await isUseless(stranger, "/frame");
  await showsNothing(stranger, "/frame");
  expect(await own.run("/app", widthOf(localId))).toBe(30);

  await own.run("/app", "void (location.hash = 'part')");
  expect(await mayCall(own, "/app")).toEqual([]);
  await isUseless(own, "/app");
  expect(await verify(own, "/app")).toEqual(SIGNED);

  // The site that is loaded next has the same tab and also begins to count its calls at 1.
  await own.run("/app", `void setTimeout(() => (location.href = "${stranger.origin}/evil"))`);
  expect(await mayCall(stranger, "/evil")).toEqual([]);
  await isUseless(stranger, "/evil");
  await showsNothing(stranger, "/evil");
  // The call gets no answer at all: a later call is answered first.
  const ticket = "Promise.race([call('exchangeST'), call('agentConfig').then(() => call('agentConfig'))])";
  expect(await stranger.run("/evil", ticket)).toEqual({ err_msg: "agentConfig:fail" });

  for (const [name, params, wanted] of [
    ["getClipboardData", {}, "剪贴板"],
    ["request3rdApp", { scheme: "tel" }, "其他程序"],
  ] as const) {
    const asked = call(stranger, "/evil", name, params);
    const dialog = await dialogPage(app);
    await dialog.getByText(wanted).waitFor();
    await dialog.getByRole("button", { name: "拒绝" }).click();
    expect(await asked).toEqual({ errMsg: `${name}:fail` });
  }
  const link = { url: "mailto:a@b.example" };
  expect(await call(stranger, "/evil", "openDefaultBrowser", link)).toEqual({ errMsg: "openDefaultBrowser:fail" });
  expect(opened()).toBe("");
});

test("typing into a page does not confirm its questions, and a page that asks endlessly is ignored", async () => {
  const opened = listeningBrowser();
  const { page } = await signedIn();
  const evil = await talkingSite({ "/": "<input style='position: fixed; inset: 0'>" });
  await show(page, `${evil.origin}/`);
  await evil.run("/", "void (agreed = false)");
  await clickIn(page, evil, "/");
  await press("a");
  await expect.poll(() => evil.run("/", "document.querySelector('input').value")).toBe("a");

  await evil.run("/", "void call('openEnterpriseChat', { userIds: 'chenzhiyuan' }).then(() => (agreed = true))");
  const dialog = page.getByRole("dialog", { name: "打开会话" });
  await dialog.waitFor();
  await press("Enter");
  await dialog.waitFor({ state: "detached" });

  const ask = "call('openUrl', { url: 'https://a.example/', type: 1 })";
  const isOk = "({ errMsg }) => errMsg === 'openUrl:ok'";
  const many = `Promise.all(Array.from({ length: 50 }, () => ${ask})).then((all) => all.filter(${isOk}).length)`;
  expect(await evil.run("/", many)).toBe(1);
  expect(opened().split("\n")).toHaveLength(1);
  expect(await evil.run("/", "agreed")).toBe(false);
  await clickIn(page, evil, "/");
  expect(await evil.run("/", ask)).toEqual({ errMsg: "openUrl:ok" });
});

test("an application can call other people who have it", async () => {
  const { app, page, own, identify } = await withApp();
  await colleagueOf(app);
  await show(page, `${own.origin}/app`);
  expect(await identify(own, "/app")).toEqual({ err_msg: "agentConfig:ok" });
  const voip = (params: object) => own.run("/app", `void call("openUserVoip", ${JSON.stringify(params)})`);

  await voip({ userId: "chenzhiyuan", type: 1 });
  await hangUp(await callWindow(app));
  await voip({ mode: "multi", userIds: ["chenzhiyuan", "zhouruotong"], isVideo: 1 });
  await callWindow(app);
  await expect.poll(() => ask(page, "voip/getCurrentRoom")).toMatchObject({ roomType: 3, memberList: { length: 3 } });
});
