/** Finds the windows beside the main one, as pages and as windows of the desktop. */
import type { Page } from "playwright-core";
import type { WindowId } from "../src/bridge/ids.ts";
import type { WorkbenchTag } from "../src/bridge/workbench.ts";
import type { App } from "./app.ts";
import { type DesktopWindow, listWindows } from "./desktop.ts";
import { eventually } from "./eventually.ts";

/** As by a click: without one, whoever has just written keeps the keys. */
export async function open(by: Page, operation: string, options: object = {}): Promise<WindowId> {
  const answer = await by.evaluate(
    ([operation, options]) => {
      dispatchEvent(new Event("pointerdown"));
      return ipcInvoke("invoke_window_manager", { [operation]: [options] });
    },
    [operation, options] as const,
  );
  return (answer as Record<string, WindowId>)[operation]!;
}

export const titles = async () => (await listWindows()).map(({ title }) => title).sort();

/** Waits for the window with this title to be visible. */
export function theWindow(title: string): Promise<DesktopWindow> {
  return eventually(async () => {
    const window = (await listWindows()).find((window) => window.title === title);
    if (!window) throw new Error(`No window is called ${title}`);
    return window;
  });
}

/** The page with this title. Pages that hang do not answer and are skipped. */
export function pageOf(app: App, title: string): Promise<Page> {
  const isCalled = async (page: Page) => ((await page.title()) === title ? page : Promise.reject(new Error(title)));
  const late = () => new Promise<never>((_, reject) => setTimeout(reject, 5000, new Error(`No page is ${title}`)));
  return eventually(() => Promise.race([Promise.any(app.pages().map(isCalled)), late()]));
}

/** Waits until the page's window has the keyboard focus, which it gets a moment after it has become visible. */
export function hasKeys(page: Page): Promise<void> {
  return eventually(async () => {
    const isFocused = await page.evaluate(() => ipcInvoke("invoke_current_window", "isFocused"));
    if (!isFocused) throw new Error("The keys go elsewhere");
  });
}

/** Opens a second window, for tests in which any window will do. */
export async function openHistory(app: App): Promise<Page> {
  await open(app.mainPage(), "showHistoryWin");
  await theWindow("消息管理器");
  const page = await pageOf(app, "消息管理器");
  await hasKeys(page);
  return page;
}

/** The content of the page's stores. */
export function stateOf(page: Page): Promise<Record<string, Record<string, unknown>>> {
  return page.evaluate(() => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    return JSON.parse(JSON.stringify(config.globalProperties.$pinia.state.value));
  });
}

/** The addresses in all tabs of all windows for web pages. */
export async function webPages(app: App): Promise<(string | undefined)[]> {
  // some pages have no store
  const states = await Promise.all(app.pages().map((page) => stateOf(page).catch(() => undefined)));
  return states.flatMap((state) => {
    const { default: tags = [] } = (state?.Workbench?.workbenchTagsMap ?? {}) as Record<string, WorkbenchTag[]>;
    return tags.map(({ homeUrl }) => homeUrl);
  });
}

/** Calls an operation of the page's store of messages, or reads a member of it. */
export function inStore(page: Page, operation: string, ...args: unknown[]): Promise<unknown> {
  return page.evaluate(
    ([operation, args]) => {
      const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
      const member = config.globalProperties.$pinia._s.get("Message")[operation];
      return typeof member === "function" ? member(...args) : JSON.parse(JSON.stringify(member));
    },
    [operation, args] as const,
  );
}
