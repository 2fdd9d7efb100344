import { test } from "vitest";
import { button, frameOf, PASSWORD, passCode, signIn, startAtLogin } from "./signIn.ts";

test("a new device is let in by a code to the bound number, not by a guess", async () => {
  const { page } = await startAtLogin();
  await signIn(page, "code145");
  await page.getByText("你正在新设备登录").waitFor();
  await page.keyboard.press("Enter");
  await page.getByText(/\+86 \d{3}\*{4}\d{4}$/).waitFor();
  await page.getByLabel("请输入验证码").fill("000000");
  await page.keyboard.press("Enter");
  await page.getByText("验证码错误或已失效，请重新获取").waitFor();
  await passCode(page, "+86");
  await frameOf(page, "龙天佑").waitFor();
});

test("whoever has bound nothing names a colleague and binds a number", async () => {
  const { page } = await startAtLogin();
  await signIn(page, "code150");
  await button(page, "开始验证").click();
  await page.getByLabel("请输入同事手机号").fill("15400001001");
  await page.keyboard.press("Enter");
  await page.getByLabel("请输入手机号").fill("15499990000");
  await passCode(page, "15499990000");
  await frameOf(page, "汤若飞").waitFor();
});

test("a phone alone is not enough where the organisation wants its password too", async () => {
  const { page } = await startAtLogin();
  await button(page, "手机号登录").click();
  await page.locator("#phoneInput").fill("15400001047");
  await passCode(page, "15400001047");
  await button(page, "开始验证").click();
  await page.getByLabel("请输入密码").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await frameOf(page, "黎向东").waitFor();
});
