/** Signing in while the engine is unreachable, slow or silent. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { button, chooseMethod, DOMAIN, frameOf, signIn } from "./signIn.ts";
import { atSignIn, withoutServer } from "./situations.ts";
import { boxOf, bubbles, lastTexts, rowOf, unsent, unsentTexts } from "./writing.ts";

const NO_ANSWER = "服务器没有响应，请稍后重试";
const NO_RECORD = "无法读取你的资料，请重新登录";

const silence = (page: Page, command: string) => ask(page, "debug/disturb", { command, silent: true, times: 1 });
const cutOff = (page: Page, command: string) => ask(page, "debug/disturb", { command, code: 4, times: 1 });

/** Stops the page's long timers until `runOut` lets them end. */
const holdClock = (page: Page) =>
  page.evaluate(() => {
    const wait = globalThis.setTimeout;
    const held: (() => void)[] = [];
    Reflect.set(globalThis, "held", held);
    Reflect.set(globalThis, "setTimeout", (then: () => void, ms = 0) =>
      ms < 20_000 ? wait(then, ms) : void held.push(then),
    );
  });

/** Ends the time limit as soon as the command without an answer has been sent. */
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

test("when no answer comes, each form says so, keeps the typed text and can be submitted again", async () => {
  const { page } = await withoutServer();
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

  await chooseMethod(page, "手机号登录");
  await page.locator("#phoneInput").fill("15400001002");
  await runOut(page, () => button(page, "获取验证码").click(), "profile/getDynamicVerifyCode");
  await shows(NO_ANSWER);
  await button(page, "获取验证码").waitFor();

  await chooseMethod(page, "帐号登录");
  await runOut(page, () => signIn(page, "linxiaoyu"), "profile/login");
  await shows(NO_ANSWER);
  await runOut(page, () => button(page, "登录").click(), "profile/getUser");
  await shows(NO_RECORD);
  await button(page, "登录").click();
  await frameOf(page, "林晓雨").waitFor();
});

test("whoever corrects a password while it is being checked goes on after the refusal", async () => {
  const { page } = await atSignIn();
  await ask(page, "debug/disturb", { command: "profile/login", delayMs: 2000, times: 1 });
  await signIn(page, "linxiaoyu", "qinghe124");
  await button(page, "登录中...").waitFor();
  await press("Backspace");
  await page.getByRole("alert").filter({ hasText: /./ }).waitFor();
  await press("3", "Enter");
  await frameOf(page, "林晓雨").waitFor();
});

test("a session that cannot be restored shows the forms with all ways to sign in", async () => {
  const { page } = await atSignIn();
  await signIn(page, "linxiaoyu");
  await frameOf(page, "林晓雨").waitFor();

  await cutOff(page, "profile/login");
  await startAgain(page);
  await page.getByText("网络错误，请稍后再试").waitFor();

  await ask(page, "debug/disturb", { command: "profile/getUser", code: 1 });
  await page.evaluate(() => ipcSend("reloadLogin"));
  await page.getByText(NO_RECORD).waitFor();
  await button(page, "更多登录方式").waitFor();
  await eventually(async () => expect((await ask(page, "profile/IsCurrentUserLogin")).data.result).toBe(false));
});

test("while the former session is still being restored, another person can sign in", async () => {
  const { page } = await atSignIn();
  await signIn(page, "linxiaoyu");
  await frameOf(page, "林晓雨").waitFor();
  await silence(page, "profile/login");
  await startAgain(page);
  await button(page, "返回").click();
  await signIn(page, "chenzhiyuan");
  await frameOf(page, "陈志远").waitFor();
});

test("settings that cannot be stored do not prevent a sign-in, and missing names are loaded later", async () => {
  const { page } = await atSignIn();
  for (const command of ["features/setValue", "profile/getUserList"])
    await ask(page, "debug/disturb", { command, code: 4 });
  await signIn(page, "linxiaoyu");
  await rowOf(page, "平台迁移专项组").waitFor();
  await eventually(async () => expect(await callsOf(page, "profile/getUserList")).not.toEqual([]));
  await ask(page, "debug/disturb", { command: "profile/getUserList", times: 0 });
  await rowOf(page, "陈志远").waitFor();
});

test("when the main window gets no answer, it says so and can try again", async () => {
  const { page } = await atSignIn();
  await signIn(page, "linxiaoyu");
  await rowOf(page, "陈志远").waitFor();
  await holdClock(page);
  async function unanswered(command: string, act: () => Promise<unknown>, text: string) {
    await ask(page, "debug/disturb", { command, silent: true });
    await act();
    await eventually(async () => {
      await page.evaluate(() =>
        Reflect.get(globalThis, "held")
          .splice(0)
          .map((end: () => void) => end()),
      );
      expect(await page.getByText(text).count()).toBeGreaterThan(0);
    });
    await ask(page, "debug/disturb", { command, times: 0 });
  }

  await unanswered("message/getConversationMessages", () => rowOf(page, "陈志远").click(), "信息拉取失败");
  await button(page, "重试").click();
  await bubbles(page).first().waitFor();

  await boxOf(page).fill("在吗");
  await unanswered("message/sendMessage", () => page.keyboard.press("Enter"), "1条消息未发送");
  expect(await unsentTexts(page)).toEqual(["在吗"]);
  await button(page, "重新发送").click();
  await unsent(page).waitFor({ state: "detached" });
  await eventually(async () => expect(await lastTexts(page, 1)).toEqual(["在吗"]));
});
