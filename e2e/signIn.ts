import type { Locator, Page } from "playwright-core";
import { SIGN_IN_SIZE } from "../src/common/layout.ts";
import { type App, type AppOptions, startApp } from "./app.ts";
import { hasKeys, open } from "./childWindows.ts";
import { listWindows } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";

/** The domain of each new organisation. */
export const DOMAIN = "qinghe";
export const PASSWORD = "qinghe123";

/** Starts a new client that knows its organisation and shows the sign-in page. */
export async function startAtLogin(options: AppOptions = {}): Promise<{ app: App; page: Page }> {
  const app = await startApp(options);
  const page = app.mainPage();
  await nameOrganisation(page);
  return { app, page };
}

export async function nameOrganisation(page: Page): Promise<void> {
  await page.getByLabel("组织机构域").fill(DOMAIN);
  await page.keyboard.press("Enter");
  await page.locator("#accountInput").waitFor();
}

export async function signIn(page: Page, account: string, password = PASSWORD): Promise<void> {
  await page.locator("#accountInput").fill(account);
  await page.locator("#pwdInput").fill(password);
  await page.keyboard.press("Enter");
}

/** Starts a new client and signs in with this account. */
export async function startAs(account: string, options?: AppOptions): Promise<{ app: App; page: Page }> {
  const { app, page } = await startAtLogin(options);
  await signIn(page, account);
  await page.getByRole("option").first().waitFor();
  return { app, page };
}

/** Waits for the conversations and for their window, which is shown a moment later and gets no keys before that. */
export async function conversationsShow(page: Page): Promise<void> {
  await page.getByRole("option").first().waitFor();
  await frameShows(page);
}

/** Waits for the frame. Until it is there, the main window takes the focus from all others. */
function frameShows(page: Page): Promise<void> {
  return eventually(async () => {
    const { width } = await page.evaluate(() => ipcInvokeSync("get_current_window_bounds"));
    const isShown = await page.evaluate(() => ipcInvoke("invoke_current_window", "isVisible"));
    const scale = await page.evaluate(() => devicePixelRatio);
    const isListed = (await listWindows()).some(({ bounds }) => bounds.width === width * scale);
    if (width <= SIGN_IN_SIZE.width || !isShown || !isListed) throw new Error("The frame is not to be seen");
  });
}

/** The button with the person's name at the top of the frame. It opens their card. */
export function frameOf(page: Page, name: string) {
  return page.getByRole("navigation").getByRole("button", { name, exact: true });
}

export async function openOwnCard(page: Page, name: string): Promise<Locator> {
  await frameOf(page, name).click();
  return page.getByRole("dialog", { name, exact: true });
}

export async function openSettings(page: Page): Promise<Page> {
  await frameShows(page);
  await open(page, "showSettingWin");
  const settings = await eventually(async () => {
    for (const window of page.context().pages()) {
      if (await window.getByRole("tab", { name: "个人资料" }).isVisible()) return window;
    }
    throw new Error("The settings are not open");
  });
  await hasKeys(settings);
  return settings;
}

/** Signs out. The window with the settings closes with the session. */
export async function signOut(page: Page, open?: Page): Promise<void> {
  const settings = open ?? (await openSettings(page));
  await button(settings, "退出登录").click();
  await settings.getByRole("dialog").getByRole("button", { name: "退出登录" }).click();
}

export const button = (page: Page | Locator, name: string) => page.getByRole("button", { name, exact: true });

/** Chooses a way to sign in. Some of them are in a menu, because there is not enough room for all. */
export async function chooseMethod(page: Page, name: string): Promise<void> {
  await button(page, "更多登录方式").click();
  await button(page, name).click();
}

/** The page that shows dialogs of the small sign-in window. */
export function dialogPage(app: App): Promise<Page> {
  return eventually(async () => {
    const page = app.pages().find((page) => page.url().endsWith("#/dialog"));
    if (!page || (await page.getByRole("button").count()) === 0) throw new Error("There is no dialog");
    return page;
  });
}

/** Requests a code, types it when it has arrived, and returns it. */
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
