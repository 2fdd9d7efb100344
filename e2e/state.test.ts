import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import { type App, startApp } from "./app.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";

/** Twice of what is promised: machines that run tests are busy. */
const OPENS_WITHIN_MS = 6000;
const signedIn = { User: { currUserInfo: { userId: "1" } }, Message: { conversations: [{ conversationId: "R:1" }] } };

/** The store's state by module; with `change` after it. */
function state(page: Page, change: Record<string, object> = {}): Promise<Record<string, object>> {
  return page.evaluate((change) => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    return Object.assign(config.globalProperties.$pinia.state.value, change);
  }, change);
}

const otherPages = (app: App) => app.pages().filter((page) => page.url().endsWith("#/new"));

async function openWindow(app: App, operation: string, title: string): Promise<Page> {
  const [asker] = otherPages(app);
  await asker!.waitForFunction(() => "ipcInvoke" in globalThis); // its page may be there before the code
  await asker!.evaluate((operation) => ipcInvoke("invoke_window_manager", { [operation]: [] }), operation);
  return vi.waitFor(
    async () => {
      for (const page of otherPages(app)) if ((await page.title()) === title) return page;
      throw new Error(`No window is called ${title}`);
    },
    { timeout: OPENS_WITHIN_MS },
  );
}

test("a window knows the main window's state without asking the engine, also while the main window hangs", async () => {
  const app = await startApp();
  const main = app.mainPage();
  await state(main, signedIn);
  await eventually(() => expect(otherPages(app)).toHaveLength(1));
  const callsOf = async () => (await ask(main, "debug/listCalls")).data.calls.map(({ command }) => command);
  const before = await callsOf();

  expect(await state(await openWindow(app, "showHistoryWin", "消息管理器"))).toMatchObject(signedIn);
  const calls = (await callsOf()).slice(before.length);
  expect(calls.filter((command) => command !== "debug/writeLog")).toEqual([]);

  main.evaluate("for (;;);").catch(() => {}); // until the client ends
  expect(await state(await openWindow(app, "showSettingWin", "设置"))).toMatchObject(signedIn);
});
