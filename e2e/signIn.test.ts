import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { organisationIn, startApp, WITH_RESERVE } from "./app.ts";
import { theWindow } from "./childWindows.ts";
import { focusedWindow, listWindows, titlesByHeight } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { foreignWindow } from "./foreignWindow.ts";
import { listeningBrowser } from "./programs.ts";
import {
  button,
  chooseMethod,
  conversationsShow,
  DOMAIN,
  dialogPage,
  frameOf,
  openOwnCard,
  PASSWORD,
  passCode,
  signIn,
  signOut,
  startAtLogin,
} from "./signIn.ts";
import { atSignIn, colleagueOf, dataOf, signedIn, withoutServer } from "./situations.ts";
import { traces } from "./traces.ts";

const SIGN_IN = { width: 300, height: 420 };
const FRAME = { width: 1000, height: 710 };

async function expectSize(size: object) {
  await eventually(async () => expect((await listWindows()).map(({ bounds }) => bounds)).toMatchObject([size]));
}

/** Stops the page's clock. From now on it only advances by this function. */
const letPass = (page: Page, seconds: number) =>
  page.evaluate((seconds) => {
    const now = Date.now() + seconds * 1000;
    Date.now = () => now;
  }, seconds);

test("the first sign-in by mouse: organisation, account and password lead to the main window", async () => {
  const page = (await startApp(WITH_RESERVE)).mainPage();
  const domain = page.getByLabel("组织机构域");
  await domain.fill("nowhere");
  await button(page, "开始使用").click();
  await page.getByText("未找到此组织机构域，请检查后重试").waitFor();
  await domain.fill(" qing he ");
  await button(page, "开始使用").click();

  await page.locator("#accountInput").fill("linxiaoyu");
  await page.locator("#pwdInput").fill("wrong");
  await button(page, "登录").click();
  await page.getByText("帐号或密码不正确，请重新输入").waitFor();
  await page.locator("#pwdInput").fill(PASSWORD);
  await button(page, "登录").dblclick();

  await frameOf(page, "林晓雨").waitFor();
  await expectSize(FRAME);
  const card = await openOwnCard(page, "林晓雨");
  await card.getByText("青禾研究院").first().waitFor();
  await eventually(async () => {
    const width = await card.locator("img").evaluate((picture) => (picture as HTMLImageElement).naturalWidth);
    expect(width).toBeGreaterThan(0);
  });
  expect(await callsOf(page, "profile/login")).toHaveLength(2);
});

test("the first sign-in by keyboard, where Enter during the composition of a word does not submit", async () => {
  const { app, page } = await withoutServer();
  const type = async (text: string, ...keys: string[]) => {
    await page.keyboard.type(text);
    for (const key of keys) await page.keyboard.press(key);
  };
  await page.waitForFunction(() => document.activeElement?.matches("input"));
  await ask(page, "debug/answerLate", { upToMs: 300 });
  await type(DOMAIN, "Enter");
  await type("linx"); // before the form is there
  await page.waitForFunction(() => document.activeElement?.id === "accountInput");
  await type("iaoyu", "Tab");
  expect(await page.locator("#accountInput").inputValue()).toBe("linxiaoyu");
  await ask(page, "debug/answerLate", { upToMs: 0 });
  await type(PASSWORD);
  await page.evaluate(() => {
    for (const name of ["compositionstart", "compositionend"]) {
      document.activeElement!.dispatchEvent(new CompositionEvent(name, { bubbles: true }));
    }
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  });
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(await callsOf(page, "profile/login")).toEqual([]);

  await type("", "Enter", "Enter");
  await frameOf(page, "林晓雨").waitFor();
  await page.locator("[role=listbox]:focus").waitFor(); // arrow keys open the conversations
  expect(await callsOf(page, "profile/login")).toHaveLength(1);
  await app.quit();
  expect(traces(app)).not.toContain(PASSWORD);
});

test.each(["an automatic sign-in", "a sign-in with a password"])(
  "whoever writes in another program during %s goes on there",
  async (way) => {
    const isAutomatic = way === "an automatic sign-in";
    const { page } = await (isAutomatic ? signedIn() : atSignIn());
    await ask(page, "debug/disturb", { command: "profile/login", delayMs: 3000 });
    if (isAutomatic)
      await page.evaluate(() => {
        history.replaceState(null, "", "#/"); // the page begins anew, as at a start
        void ipcInvoke("invoke_current_window", "reload");
      });
    else await signIn(page, "linxiaoyu");
    await expectSize(SIGN_IN);
    const { id } = await foreignWindow({ title: "Notes", colour: 0xffffff, bounds: { x: 0, y: 0, ...FRAME } });
    await eventually(async () => expect(await focusedWindow()).toBe(id));

    await conversationsShow(page);
    await eventually(async () => expect((await theWindow("Kelvo")).bounds).toMatchObject(FRAME));
    expect([await focusedWindow(), await titlesByHeight()]).toEqual([id, ["Kelvo", "Notes"]]);
  },
);

test("a restart signs in automatically unless the person has signed out, and the next one finds no data", async () => {
  const { app, page: first } = await atSignIn();
  await signIn(first, "linxiaoyu");
  await frameOf(first, "林晓雨").waitFor();
  await expectSize(FRAME);
  await app.quit();

  const again = await startApp({ dataDir: app.dataDir });
  const page = again.mainPage();
  await frameOf(page, "林晓雨").waitFor();
  await signOut(page);
  await page.locator("#accountInput").waitFor();
  await expectSize(SIGN_IN);
  await again.quit();

  const third = await startApp({ dataDir: app.dataDir });
  const last = third.mainPage();
  await last.locator("#accountInput").waitFor();
  await signIn(last, "chenzhiyuan");
  await frameOf(last, "陈志远").waitFor();
  const left = await last.evaluate(() => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    const state = JSON.stringify(config.globalProperties.$pinia.state.value);
    return [state, JSON.stringify(sessionStorage)].join();
  });
  expect(left).toContain("陈志远");
  expect(left).not.toMatch(/林晓雨|linxiaoyu/);
});

test("each outcome of the sign-in leads to its page, and back", async () => {
  const { app, page } = await atSignIn();
  const inPage = (text: string) => page.getByText(text, { exact: true }).waitFor();
  const inDialog = async (text: string) => {
    const dialog = await dialogPage(app);
    await dialog.getByText(text).waitFor();
    await button(dialog, "取消").click();
  };
  const roads: [account: string, shown: (text: string) => Promise<void>, text: string][] = [
    ["code4", inPage, "服务器连接失败，请重试"],
    ["code20", inPage, "帐号已禁用。如有疑问，请联系管理员。"],
    ["code129", inDialog, "当前密码已过期，请修改密码"],
    ["code130", inPage, "设置新密码"],
    ["code137", inDialog, "当前版本已停止使用，请更新后登录"],
    ["code144", inPage, "设置新密码"],
    ["code145", inPage, "安全验证"],
    ["code146", inPage, "安全验证"],
    ["code147", inPage, "未通过安全验证"],
    ["code149", inPage, "绑定手机号或邮箱"],
    ["code150", inPage, "安全验证"],
  ];
  for (const [account, shown, text] of roads) {
    await signIn(page, account);
    await shown(text);
    const back = page.getByRole("button", { name: /^返回/ });
    if ((await back.count()) > 0) await back.click();
    await page.locator("#accountInput").waitFor();
  }
  await signIn(page, "linxiaoyu");
  await frameOf(page, "林晓雨").waitFor();
});

test("a required new password leads on to the main window", async () => {
  const { page } = await atSignIn();
  await signIn(page, "newcomer");
  for (const [unfit, problem] of [
    ["short", "密码须为8-16位"],
    [PASSWORD, "新密码不能与旧密码相同"],
  ] as const) {
    await page.getByLabel("请输入新密码").fill(unfit);
    await page.getByLabel("请再次输入新密码").fill(unfit);
    await page.keyboard.press("Enter");
    await page.getByRole("alert").getByText(problem).waitFor();
    await eventually(async () => {
      await page.keyboard.press("x"); // replaces the refused one
      expect(await page.getByLabel("请输入新密码").inputValue()).toMatch(/^x+$/);
    });
  }
  await page.getByLabel("请输入新密码").fill("qinghe456");
  await page.getByLabel("请再次输入新密码").fill("qinghe457");
  await page.keyboard.press("Enter");
  await page.getByText("两次密码输入不一致").waitFor();
  // What was typed while the last password was being checked is sent as soon as that one is refused.
  await ask(page, "debug/disturb", { command: "profile/checkPasswordFormat", code: 1, delayMs: 2000, times: 1 });
  await page.getByLabel("请再次输入新密码").fill("qinghe457");
  await page.getByLabel("请输入新密码").fill("qinghe457");
  await page.keyboard.press("Enter");
  await button(page, "登录中...").waitFor();
  await page.getByLabel("请输入新密码").fill("qinghe456");
  await page.getByLabel("请再次输入新密码").fill("qinghe456");
  await page.keyboard.press("Enter");
  await button(page, "进入").click();
  await frameOf(page, "潘予白").waitFor();
});

test("a phone number signs in by its code, and going back shows the form for the next person", async () => {
  // On a desktop without notices the window itself shows the code.
  const { page } = await atSignIn();
  const signInByPhone = async (phone: string) => {
    await page.locator("#phoneInput").fill(phone);
    await button(page, "获取验证码").click();
    const notice = await page.getByText(`${phone} 的验证码`).innerText();
    await page.locator("#codeInput").fill(/(\d{6})，/.exec(notice)![1]!);
    await page.keyboard.press("Enter");
  };
  await chooseMethod(page, "手机号登录");
  await signInByPhone("15400001002");
  await frameOf(page, "陈志远").waitFor();

  await signOut(page);
  await page.locator("#phoneInput").waitFor();
  await chooseMethod(page, "帐号登录");
  await signIn(page, "newcomer");
  await page.getByText("设置新密码").waitFor();
  await button(page, "返回").click();
  await eventually(async () => expect(await page.locator("#accountInput").inputValue()).toBe("newcomer"));

  await chooseMethod(page, "手机号登录");
  await signInByPhone("15400001003"); // a member of two organisations
  await button(page, "云麓设计").click();
  await button(page, "进入").click();
  await frameOf(page, "周若彤").waitFor();
  await (await openOwnCard(page, "周若彤")).getByText("云麓设计").first().waitFor();
});

test("a number is offered with its calling code, and a new device gets a code of its own at once", async () => {
  const { app, page } = await atSignIn();
  const phone = "15400001002";
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => {
    change.run`UPDATE people SET calling_code = '852' WHERE mobile = ${phone}`;
    change.run`UPDATE accounts SET checks_devices = 1 WHERE person = (SELECT id FROM people WHERE mobile = ${phone})`;
  });
  organisation.close();
  const isOffered = async () => {
    await eventually(async () => expect(await page.locator("#phoneInput").inputValue()).toBe(phone));
    expect(await page.getByRole("combobox").locator("option:checked").textContent()).toContain("+852");
  };
  await chooseMethod(page, "手机号登录");
  await page.getByRole("combobox").pressSequentially("852");
  await page.locator("#phoneInput").fill(phone);
  await passCode(page, phone);
  await page.getByRole("heading", { name: "安全验证" }).waitFor();
  await button(page, "返回").click();
  await isOffered();

  await passCode(page, phone);
  await button(page, "开始验证").click();
  await passCode(page, phone);
  await frameOf(page, "陈志远").waitFor();
  await signOut(page);
  await isOffered();
});

test("the waiting time for another code continues when the form is left, and ends with another number", async () => {
  const { page } = await atSignIn();
  await chooseMethod(page, "手机号登录");
  await page.locator("#phoneInput").fill("15400001002");
  await letPass(page, 0);
  await button(page, "获取验证码").click();
  await letPass(page, 20);
  await page.getByText("(40)秒后重新获取").waitFor();
  await chooseMethod(page, "帐号登录");
  await letPass(page, 10);
  await chooseMethod(page, "手机号登录");
  await page.getByText("(30)秒后重新获取").waitFor();
  await page.locator("#phoneInput").fill("15400001003");
  await button(page, "获取验证码").waitFor();
});

test("the 37th code of a day is refused, and no file contains codes or passwords", async () => {
  const { app, page } = await atSignIn();
  await ask(page, "debug/OpenDebugMode", { open_debug: true });
  const { data: proxy } = await ask(page, "setting/getProxyInfo");
  await ask(page, "setting/setProxy", { ...proxy, proxyType: "http", proxyPassword: "through-the-wall" });
  await chooseMethod(page, "手机号登录");
  await page.locator("#phoneInput").fill("15400001002");
  // Refused requests count too, and the button can be pressed again immediately after each.
  const refusal = { command: "profile/getDynamicVerifyCode", code: 1, times: 35 };
  await ask(page, "debug/disturb", refusal);
  for (let request = 0; request < refusal.times; request++) {
    await button(page, "获取验证码").dispatchEvent("click");
    await page.getByText("获取验证码失败").waitFor();
  }
  const code = await passCode(page, "15400001002");
  await signOut(page);

  await button(page, "获取验证码").click();
  await page.getByText("获取验证码过于频繁，请稍后再试").waitFor();
  expect(await callsOf(page, refusal.command)).toHaveLength(36);
  await app.quit();
  expect(traces(app).match(new RegExp(`through-the-wall|(验证码：|"code":")${code}`))).toBeNull();
});

test("only web pages are opened from addresses that a server sends", async () => {
  const opened = listeningBrowser();
  const { app, page } = await atSignIn();
  for (const url of ["file:///etc/passwd", "mailto:a@qinghe.example", "https://qinghe.example/new"]) {
    await ask(page, "debug/disturb", { command: "profile/login", code: 137, data: { url }, times: 1 });
    await signIn(page, "linxiaoyu");
    await button(await dialogPage(app), "立即更新").click();
    await page.locator("dialog").waitFor({ state: "detached" });
  }
  await eventually(() => expect(opened()).toBe("https://qinghe.example/new"));

  await button(page, "服务协议").click();
  await eventually(() => expect(opened()).toMatch(/\nhttp:..127.0.0.2:\d+.[\w-]{36}.eula$/));
  await ask(page, "debug/disturb", { command: "features/getValue", code: 0, data: { value: "https://help.example/" } });
  await ask(page, "debug/pushEvent", { eventName: "profile/adminServerConfigRefresh", eventData: {} });
  await button(page, "帮助").click();
  await theWindow("帮助");
  expect(opened()).not.toContain("help.example");
});

test("going back ends a session that is open already, and the next start does not restore it", async () => {
  const { app, page } = await atSignIn();
  await signIn(page, "unbound");
  await button(page, "返回").click();
  await page.locator("#accountInput").waitFor();
  expect((await ask(page, "profile/IsCurrentUserLogin")).data.result).toBe(false);
  await app.quit();

  const again = (await startApp({ dataDir: app.dataDir })).mainPage();
  await again.locator("#accountInput").waitFor();
  expect(await callsOf(again, "profile/login")).toEqual([]);
});

test("a sign-in on another computer ends the session here and closes all its windows", async () => {
  const { app, page } = await atSignIn();
  await signIn(page, "linxiaoyu");
  await frameOf(page, "林晓雨").waitFor();
  await page.evaluate(() => ipcInvoke("invoke_window_manager", { showHistoryWin: [{}] }));
  await eventually(async () => expect(await listWindows()).toHaveLength(2));

  const { page: elsewhere } = await startAtLogin({ organisation: organisationIn(app.dataDir) });
  await signIn(elsewhere, "linxiaoyu");
  await page.locator("#accountInput").waitFor();
  const dialog = await dialogPage(app);
  await dialog.getByText("帐号在其他电脑登录，当前已退出登录").waitFor();
  await button(dialog, "确定").click();
  await frameOf(elsewhere, "林晓雨").waitFor();
  await eventually(async () => expect((await listWindows()).map(({ title }) => title)).toEqual(["Kelvo", "Kelvo"]));
  await signIn(page, "chenzhiyuan");
  await frameOf(page, "陈志远").waitFor();
});

test("after a sign-in on another computer, the next start says so and asks for the password", async () => {
  const dataDir = dataOf("signedIn");
  await colleagueOf({ dataDir }, "linxiaoyu");
  const app = await startApp({ dataDir });
  const dialog = await dialogPage(app);
  await dialog.getByText("帐号在其他电脑登录，当前已退出登录").waitFor();
  await button(dialog, "确定").click();
  const page = app.mainPage();
  await page.locator("#accountInput").waitFor();
  await signIn(page, "linxiaoyu");
  await frameOf(page, "林晓雨").waitFor();
});
