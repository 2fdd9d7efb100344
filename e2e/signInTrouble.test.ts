/** The sign-in with an engine that is away, slow or silent. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startApp } from "./app.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { button, DOMAIN, frameOf, signIn, startAtLogin } from "./signIn.ts";

const NO_ANSWER = "服务器没有响应，请稍后重试";
const NO_RECORD = "无法读取你的资料，请重新登录";

const silence = (page: Page, command: string) => ask(page, "debug/disturb", { command, silent: true, times: 1 });
const cutOff = (page: Page, command: string) => ask(page, "debug/disturb", { command, code: 4, times: 1 });

/** From now on the page's long waits end when `runOut` says so. */
const holdClock = (page: Page) =>
  page.evaluate(() => {
    const wait = globalThis.setTimeout;
    const held: (() => void)[] = [];
    Reflect.set(globalThis, "held", held);
    Reflect.set(globalThis, "setTimeout", (then: () => void, ms = 0) =>
      ms < 20_000 ? wait(then, ms) : held.push(then),
    );
  });

/** Lets the time for an answer pass, as soon as the silent command has been sent. */
async function runOut(page: Page, act: () => Promise<unknown>, command: string) {
  const count = async () => (await ask(page, "debug/listCalls", { command })).data.calls.length;
  const before = await count();
  await silence(page, command);
  await act();
  await eventually(async () => expect(await count()).toBeGreaterThan(before));
  await eventually(async () => {
    await page.evaluate(() => Reflect.get(globalThis, "held").pop()?.());
    expect(await page.getByRole("alert").innerText()).not.toBe("");
  });
}

const startAgain = (page: Page) =>
  page.evaluate(() => void ipcInvoke("invoke_current_window", { loadURL: "/index.html?lang=zh_CN#/login" }));

test("each form says that no answer has come, keeps what was typed and can be used again", async () => {
  const page = (await startApp()).mainPage();
  const shows = (text: string) => page.getByText(text).waitFor();
  const start = () => button(page, "开始使用").click();
  await page.getByLabel("组织机构域").fill(DOMAIN);
  await holdClock(page);
  await cutOff(page, "profile/getAgency");
  await start();
  await shows("服务器连接失败，请重试");
  await runOut(page, start, "profile/getAgency");
  await shows(NO_ANSWER);

  await cutOff(page, "profile/getDefaultLoginServerStatus");
  await start();
  await shows("加载失败，请重试");
  await silence(page, "profile/getAdminServerConfig");
  await button(page, "重试").click();
  await shows("加载中...");
  await page.evaluate(() => ipcSend("reloadLogin"));

  await button(page, "手机号登录").click();
  await page.locator("#phoneInput").fill("15400001002");
  await runOut(page, () => button(page, "获取验证码").click(), "profile/getDynamicVerifyCode");
  await shows(NO_ANSWER);
  await button(page, "获取验证码").waitFor();

  await button(page, "帐号登录").click();
  await runOut(page, () => signIn(page, "linxiaoyu"), "profile/login");
  await shows(NO_ANSWER);
  await runOut(page, () => button(page, "登录").click(), "profile/getUser");
  await shows(NO_RECORD);
  await button(page, "登录").click();
  await frameOf(page, "林晓雨").waitFor();
});

test("a session that does not go on leads to the forms, with every way to sign in", async () => {
  const { page } = await startAtLogin();
  await signIn(page, "linxiaoyu");
  await frameOf(page, "林晓雨").waitFor();

  await cutOff(page, "profile/login");
  await startAgain(page);
  await page.getByText("网络错误，请稍后再试").waitFor();

  await ask(page, "debug/disturb", { command: "profile/getUser", code: 1 });
  await page.evaluate(() => ipcSend("reloadLogin"));
  await page.getByText(NO_RECORD).waitFor();
  await button(page, "手机号登录").waitFor();
  await eventually(async () => expect((await ask(page, "profile/IsCurrentUserLogin")).data.result).toBe(false));
});

test("a session that takes its time does not hold up who wants to sign in as somebody else", async () => {
  const { page } = await startAtLogin();
  await signIn(page, "linxiaoyu");
  await frameOf(page, "林晓雨").waitFor();
  await silence(page, "profile/login");
  await startAgain(page);
  await button(page, "返回").click();
  await signIn(page, "chenzhiyuan");
  await frameOf(page, "陈志远").waitFor();
});
