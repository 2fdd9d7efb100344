import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { type App, startApp } from "./app.ts";
import { pageOf, stateOf } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signIn, startAtLogin } from "./signIn.ts";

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
  return pageOf(app, title);
}

test("a window knows the main window's state without asking the engine, also while the main window hangs", async () => {
  const app = await startApp();
  const main = app.mainPage();
  await main.getByLabel("组织机构域").waitFor();
  await state(main, signedIn);
  await eventually(() => expect(otherPages(app)).toHaveLength(1));
  const callsOf = async () => (await ask(main, "debug/listCalls")).data.calls.map(({ command }) => command);
  // The start page asks for things of its own.
  let before: string[] = [];
  await eventually(async () => {
    before = await callsOf();
    await sleep(1500);
    expect(await callsOf()).toEqual(before);
  });

  const history = await openWindow(app, "showHistoryWin", "消息管理器");
  await eventually(async () => expect(await state(history)).toMatchObject(signedIn));
  const calls = (await callsOf()).slice(before.length);
  expect(calls.filter((command) => command !== "debug/writeLog")).toEqual([]);

  main.evaluate("for (;;);").catch(() => {}); // until the client ends
  const setting = await openWindow(app, "showSettingWin", "设置");
  await eventually(async () => expect(await state(setting)).toMatchObject(signedIn));
});

test("the very first window knows who is signed in although the main window hangs by then", async () => {
  const { app, page: main } = await startAtLogin();
  await signIn(main, "linxiaoyu");
  await main.getByRole("option").first().waitFor();
  await eventually(async () =>
    expect(await main.evaluate(() => ipcInvoke("get_global_attribute", "CHANNEL_DATA"))).toBeTruthy(),
  );
  await eventually(() => expect(otherPages(app)).toHaveLength(1));
  await otherPages(app)[0]!.getByRole("toolbar").waitFor({ state: "attached" });
  main.evaluate("for (;;);").catch(() => {}); // until the client ends
  const page = await openWindow(app, "showSettingWin", "设置");
  await eventually(async () =>
    expect((await stateOf(page)).User).toMatchObject({ currUserInfo: { userId: "20000001" } }),
  );
});
