import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { open, pageOf, stateOf } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signedIn, withoutServer } from "./situations.ts";

const note = (page: Page, text: string) =>
  page.evaluate((text) => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    config.globalProperties.$pinia.state.value.Note = { text };
    Reflect.set(globalThis, "isOld", true);
  }, text);

/** Reloads the page by way of the host, because the client prevents a page from leaving by itself. */
async function reload(page: Page) {
  await page.evaluate(() => void ipcInvoke("invoke_current_window", "reload"));
  await page.waitForFunction(() => !Reflect.has(globalThis, "isOld") && document.querySelector("button"));
}

test("a reload keeps each window's page and state", async () => {
  const { app, page: main } = await withoutServer();
  await open(main, "showHistoryWin");
  const child = await pageOf(app, "消息管理器");
  await note(main, "main");
  await note(child, "child");

  await Promise.all([reload(main), reload(child)]);
  expect(await stateOf(main)).toMatchObject({ Note: { text: "main" } });
  await main.getByRole("heading", { name: "设置服务器" }).waitFor();
  expect(await stateOf(child)).toMatchObject({ Note: { text: "child" } });
  await child.getByRole("heading", { name: "消息管理器" }).waitFor();
  expect(await child.title()).toBe("消息管理器");
});

test("a page whose script has not run is loaded again by itself", async () => {
  const { app, page } = await withoutServer();
  await page.addInitScript(() => {
    if (sessionStorage.wasDeaf) return;
    sessionStorage.wasDeaf = "yes";
    Reflect.set(globalThis, "kelvoToHost", undefined);
  });
  await page.evaluate(() => void ipcInvoke("invoke_current_window", "reload"));
  await page.waitForFunction(() => sessionStorage.wasDeaf && "ipcSend" in globalThis, undefined, { polling: 100 });
  await page.getByRole("heading", { name: "设置服务器" }).waitFor();
  await app.quit(); // no other test should use this page
});

test("a new window and a reloaded one show the same conversations and the open chat", async () => {
  const { app, page: main } = await signedIn();
  await main.locator('[role=option][id="S:20000001_20000002"]').click();
  const lastMessage = () => main.getByRole("log").getByRole("article").last().innerText();
  const read = await lastMessage();
  const ids = async (page: Page) =>
    ((await stateOf(page)).Message!.conversations as { conversationId: string }[]).map((one) => one.conversationId);
  const conversations = await ids(main);

  const loads = async () =>
    (await ask(main, "debug/listCalls")).data.calls.filter(({ command }) => command.endsWith("/getConversations"));
  // The page loads its three lists one after the other.
  await eventually(async () => {
    const { outerconvs, hiddenAppConvs } = (await stateOf(main)).Message as Record<string, unknown[]>;
    expect([outerconvs!.length, hiddenAppConvs!.length]).not.toContain(0);
  });
  const loadsBefore = await loads();
  await open(main, "showHistoryWin");
  const child = await pageOf(app, "消息管理器");
  await eventually(async () => expect(await ids(child)).toEqual(conversations));
  expect((await stateOf(child)).User).toMatchObject({ currUserInfo: { userId: "20000001" } });
  expect(await loads()).toEqual(loadsBefore);

  for (const page of [child, main]) {
    await note(page, "old");
    await reload(page);
    await eventually(async () => expect(await ids(page)).toEqual(conversations));
  }
  await eventually(async () => expect(await lastMessage()).toContain(read.split("\n").at(-1)));
  expect(await main.getByRole("option", { selected: true }).innerText()).toContain("陈志远");
});
