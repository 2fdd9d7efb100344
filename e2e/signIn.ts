import type { Locator, Page } from "playwright-core";
import { type App, type AppOptions, startApp } from "./app.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";

/** What every new organisation begins with. */
export const DOMAIN = "qinghe";
export const PASSWORD = "qinghe123";

/** A client that knows its organisation and waits for somebody to sign in. */
export async function startAtLogin(options: AppOptions = {}): Promise<{ app: App; page: Page }> {
  const app = await startApp(options);
  const page = app.mainPage();
  await page.getByLabel("组织机构域").fill(DOMAIN);
  await page.keyboard.press("Enter");
  await page.locator("#accountInput").waitFor();
  return { app, page };
}

export async function signIn(page: Page, account: string, password = PASSWORD): Promise<void> {
  await page.locator("#accountInput").fill(account);
  await page.locator("#pwdInput").fill(password);
  await page.keyboard.press("Enter");
}

/** Once somebody is signed in, their name stands at the top of the frame. It opens their card. */
export function frameOf(page: Page, name: string) {
  return page.getByRole("navigation").getByRole("button", { name, exact: true });
}

export async function openOwnCard(page: Page, name: string): Promise<Locator> {
  await frameOf(page, name).click();
  return page.getByRole("complementary", { name, exact: true });
}

export async function signOut(page: Page, name: string): Promise<void> {
  const card = await openOwnCard(page, name);
  await card.getByRole("button", { name: "退出登录" }).click();
}

export const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/** Dialogs of the small window open in a window of their own. */
export function dialogPage(app: App): Promise<Page> {
  return eventually(async () => {
    const page = app.pages().find((page) => page.url().endsWith("#/dialog"));
    if (!page || (await page.getByRole("button").count()) === 0) throw new Error("There is no dialog");
    return page;
  });
}

/** Asks for a code and types what arrives. Gives the code. */
export async function passCode(page: Page, target: string): Promise<string> {
  await button(page, "获取验证码").click();
  const code = await eventually(async () => {
    const { text } = (await ask(page, "debug/lastNotice")).data;
    if (!text.includes(target)) throw new Error(`No code for ${target}`);
    return /(\d{6})，/.exec(text)![1]!;
  });
  await page.getByLabel("请输入验证码").fill(code);
  await page.keyboard.press("Enter");
  return code;
}
