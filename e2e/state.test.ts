import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import { type App, startApp } from "./app.ts";
import { ask } from "./engine.ts";

type State = Record<string, object>;

function stateOf(page: Page): Promise<State> {
  return page.evaluate(() => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    return config.globalProperties.$pinia.state.value;
  });
}

/** Asked for by the window that is there beside the main one. */
async function openWindow(app: App, operation: string, title: string): Promise<Page> {
  const asker = app.pages().find((page) => page.url().endsWith("#/new"))!;
  await asker.evaluate((operation) => ipcInvoke("invoke_window_manager", { [operation]: [] }), operation);
  return vi.waitFor(async () => {
    for (const page of app.pages()) if (page !== app.mainPage() && (await page.title()) === title) return page;
    throw new Error(`No window is called ${title}`);
  });
}

test("windows know the main window's state, also when that hangs", async () => {
  const app = await startApp();
  const main = app.mainPage();
  await vi.waitFor(() => expect(app.pages().some((page) => page.url().endsWith("#/new"))).toBe(true));
  const state = { User: { currUserInfo: { userId: "1" } }, Message: { conversations: [{ conversationId: "R:1" }] } };
  await main.evaluate((state) => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    Object.assign(config.globalProperties.$pinia.state.value, state);
  }, state);
  const { data } = await ask(main, "debug/listCalls");
  const first = await openWindow(app, "showHistoryWin", "消息管理器");
  expect(await stateOf(first)).toMatchObject(state);
  console.log(JSON.stringify((await ask(main, "debug/listCalls")).data.calls.slice(data.calls.length)));

  main.evaluate("for (;;);").catch(() => {}); // ends with the client
  const asked = performance.now();
  const second = await openWindow(app, "showSettingWin", "设置");
  console.log(performance.now() - asked);
  expect(await stateOf(second)).toMatchObject(state);
});
