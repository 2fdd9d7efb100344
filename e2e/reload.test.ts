import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startApp } from "./app.ts";
import { eventually } from "./eventually.ts";

/** The store's state by module, as the page has it. */
type State = Record<string, unknown>;

const stateOf = (page: Page) =>
  page.evaluate(() => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    return config.globalProperties.$pinia.state.value as State;
  });

const note = (page: Page, text: string) =>
  page.evaluate((text) => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    config.globalProperties.$pinia.state.value.Note = { text };
    Reflect.set(globalThis, "isOld", true);
  }, text);

/** Through the host: a page that leaves by itself is held back like a closing window. */
async function reload(page: Page) {
  await page.evaluate(() => void ipcInvoke("invoke_current_window", "reload"));
  await page.waitForFunction(() => !Reflect.has(globalThis, "isOld") && document.querySelector("button"));
}

test("a reload keeps each window's page and state", async () => {
  const app = await startApp();
  const main = app.mainPage();
  await main.evaluate(() => ipcInvoke("invoke_window_manager", { showHistoryWin: [{}] }));
  const child = await eventually(async () => {
    for (const page of app.pages()) if ((await page.title()) === "消息管理器") return page;
    throw new Error("The window has not opened");
  });
  await note(main, "main");
  await note(child, "child");

  await Promise.all([reload(main), reload(child)]);
  expect(await stateOf(main)).toMatchObject({ Note: { text: "main" } });
  await main.getByRole("heading", { name: "设置服务器" }).waitFor();
  expect(await stateOf(child)).toMatchObject({ Note: { text: "child" } });
  await child.getByRole("heading", { name: "消息管理器" }).waitFor();
  expect(await child.title()).toBe("消息管理器");
});
