import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { button, chooseMethod, dialogPage, frameOf, PASSWORD, passCode, signIn, signOut } from "./signIn.ts";
import { atSignIn } from "./situations.ts";

test("a new device is verified by a code sent to the bound number, not by a guessed one", async () => {
  const { page } = await atSignIn();
  await signIn(page, "code145");
  await page.getByText("你正在新设备登录").waitFor();
  await page.keyboard.press("Enter");
  await page.getByText(/\+86 \d{3}\*{4}\d{4}$/).waitFor();
  await page.getByLabel("请输入验证码").fill("000000");
  await page.keyboard.press("Enter");
  const failure = page.getByText("验证码错误或已失效，请重新获取");
  await failure.waitFor();
  await page.keyboard.press("Backspace");
  await failure.waitFor({ state: "detached" });
  await passCode(page, "+86");
  await frameOf(page, "龙天佑").waitFor();
});

test("going back from the new password shows the verification of the device as it was", async () => {
  const { page } = await atSignIn({
    change: (organisation) =>
      organisation.commit(
        (change) => change.run`
          UPDATE accounts SET password_state = 'reset'
          WHERE person = (SELECT id FROM people WHERE account = 'code145')`,
      ),
  });
  const start = page.getByText("你正在新设备登录");
  await page.locator("#accountInput").fill("code145");
  await page.locator("#pwdInput").fill(PASSWORD);
  await page.keyboard.down("Enter");
  await start.waitFor();
  await page.keyboard.down("Enter"); // the key is still held
  await page.keyboard.up("Enter");
  await start.click();
  await page.keyboard.press("Enter");
  await passCode(page, "+86");
  await page.getByLabel("请再次输入新密码").waitFor();
  await button(page, "返回").click();
  await start.waitFor();

  await page.keyboard.press("Enter");
  await page.getByText(/\+86 \d{3}\*{4}\d{4}$/).waitFor();
  await button(page, "获取验证码").waitFor();
  await button(page, "切换为邮箱验证").click();
  await passCode(page, "@");
  await choosePassword(page, "qinghe456");
  await button(page, "进入").click();
  await frameOf(page, "龙天佑").waitFor();
});

test("somebody without a bound number names a colleague to verify them, and binds a number", async () => {
  const { page } = await atSignIn();
  await signIn(page, "code150");
  await button(page, "开始验证").click();
  await page.getByLabel("请输入同事手机号").fill("15400001001");
  await page.keyboard.press("Enter");
  await page.getByLabel("请输入手机号").fill("15499990000");
  await passCode(page, "15499990000");
  await frameOf(page, "汤若飞").waitFor();
});

test("where the organisation also wants a password, a code by phone is not enough", async () => {
  const { page } = await atSignIn();
  await chooseMethod(page, "手机号登录");
  await page.locator("#phoneInput").fill("15400001047");
  await passCode(page, "15400001047");
  await button(page, "开始验证").click();
  await page.getByLabel("请输入密码").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await frameOf(page, "黎向东").waitFor();
});

async function choosePassword(page: Page, password: string) {
  await page.getByLabel("请输入新密码").fill(password);
  await page.getByLabel("请再次输入新密码").fill(password);
  await page.keyboard.press("Enter");
}

test("a locked, reset or expired password is replaced, and the new one signs in", async () => {
  const { app, page } = await atSignIn();
  const answer = async (name: string) => button(await dialogPage(app), name).click();
  await signIn(page, "locked");
  await answer("确定");
  await choosePassword(page, "qinghe456");
  await button(page, "进入").click();
  await signOut(page);

  await signIn(page, "code130");
  await choosePassword(page, "qinghe456");
  await button(page, "进入").click();
  await signOut(page);

  await signIn(page, "code129");
  await answer("重置密码");
  await choosePassword(page, "qinghe456");
  await answer("确定");
  await signIn(page, "code129", "qinghe456");
  await frameOf(page, "谭明远").waitFor();
});

test("binding a number can be skipped for good, and an invitation can be accepted by phone", async () => {
  const { page } = await atSignIn();
  await signIn(page, "code149");
  await page.getByLabel("请输入手机号").fill("15499990001");
  await passCode(page, "15499990001");
  await button(page, "进入").click();
  await signOut(page);

  await signIn(page, "unbound");
  await page.getByLabel("请输入验证码").fill("123456");
  await button(page, "绑定邮箱").click();
  await page.getByLabel("请输入邮箱").waitFor();
  expect(await page.getByLabel("请输入验证码").inputValue()).toBe("");
  await button(page, "跳过").click();
  await button(page, "进入").click();
  await signOut(page);
  await signIn(page, "unbound");
  await signOut(page);

  await chooseMethod(page, "手机号登录");
  await page.locator("#phoneInput").fill("15400001003");
  await passCode(page, "15400001003");
  await button(page, "北塔实验室").click();
  await frameOf(page, "周若彤").waitFor();
});
