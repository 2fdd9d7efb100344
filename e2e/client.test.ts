import { execFileSync } from "node:child_process";
import { readdirSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import type { NativePush } from "../src/bridge/native.ts";
import { startAgain, startApp } from "./app.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { askToClose, currentWorkspace, focusedWindow, goToWorkspace, listWindows } from "./desktop.ts";
import { ask, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { click } from "./input.ts";
import { withoutServer } from "./situations.ts";

const PUSHES = "ipc-channel-main-2-renderers";

test("each request gets its own answer, also while others are late, refused or unknown", async () => {
  const { page } = await withoutServer();
  await ask(page, "features/setValue", { key: "id", value: '"9007199254740993001"' });
  await ask(page, "debug/disturb", { command: "features/switch", delayMs: 300, code: 7 });
  const finished: string[] = [];
  const [slow, quick, unknown] = await Promise.all([
    ask(page, "features/switch", { key: "isNickNameHasPriority" }).finally(() => finished.push("slow")),
    ask(page, "features/getValue", { key: "id" }).finally(() => finished.push("quick")),
    ask(page, "features/none" as "features/switch", { key: "" }),
  ]);
  expect(slow.code).toBe(7);
  expect(quick).toEqual({ code: 0, data: { value: '"9007199254740993001"' } });
  expect(unknown.code).not.toBe(0);
  expect(finished).toEqual(["quick", "slow"]);
});

/** Hides the page's window and waits for it. The sign-in page shows its window again when it is ready. */
function hidden(page: Page, hide: () => void): Promise<void> {
  return eventually(async () => {
    await page.evaluate(hide);
    expect(await listWindows()).toEqual([]);
  });
}

test("the hidden main window gets the engine's pushes", async () => {
  const { page } = await withoutServer();
  await hidden(page, () => void ipcInvoke("invoke_main_window", "hide"));
  await listen(page, PUSHES);
  await ask(page, "debug/pushEvent", { eventName: "network/change", eventData: { isNetworkReachable: false } });
  await eventually(async () =>
    expect(await heard(page, PUSHES)).toEqual([
      [expect.objectContaining({ eventName: "network/change", eventData: { isNetworkReachable: false } })],
    ]),
  );
});

test("a window in use gets every push, also while it is hidden, and frames of a call only if they are its own", async () => {
  const { app, page: main } = await withoutServer();
  const [id, page] = [await open(main, "showHistoryWin"), await pageOf(app, "消息管理器")];
  await theWindow("消息管理器");
  const names = async (page: Page) => (await heard(page, PUSHES)).map(([push]) => (push as NativePush).eventName);
  const push = (eventName: string) => ask(main, "debug/pushEvent", { eventName, eventData: {} });
  const frame = () =>
    ask(main, "debug/pushFrame", { event: "kelvoVoipVideoEvent", args: [1, 1, 1, "7", [9, 8, 7, 6]] });
  for (const each of [main, page]) await listen(each, PUSHES);

  await frame();
  await push("test/shown");
  await main.evaluate((id) => ipcInvoke("invoke_window", id, "hide"), id);
  await push("test/hidden");
  await main.evaluate((id) => ipcSend("setVoipWinId", id), id);
  await frame();
  await push("test/end");
  await eventually(async () =>
    expect(await names(page)).toEqual(["test/shown", "test/hidden", "voip/voipCaptureVideo", "test/end"]),
  );
  await eventually(async () => expect(await names(main)).toEqual(["test/shown", "test/hidden", "test/end"]));
  expect((await heard(page, PUSHES))[2]).toMatchObject([
    { eventData: { data: { imageData: Uint8Array.of(9, 8, 7, 6) } } },
  ]);
});

test("settings that two windows change at the same moment are all stored, also after a kill", async () => {
  const { app } = await withoutServer();
  await open(app.mainPage(), "showHistoryWin");
  const pages = [app.mainPage(), await pageOf(app, "消息管理器")];
  const keys = pages.map((_, page) => Array.from({ length: 20 }, (_, at) => `size ${page} ${at}`));
  const change = (keys: string[]) =>
    Promise.all(keys.map((key) => ipcInvoke("change_user_setting", { of: "installation", key, value: 1 })));
  await Promise.all(pages.map((page, at) => page.evaluate(change, keys[at]!)));
  await app.kill();

  const again = (await startApp({ dataDir: app.dataDir })).mainPage();
  const stored = await again.evaluate(() => ipcInvoke("read_user_setting"));
  expect(Object.keys(stored)).toEqual(expect.arrayContaining(keys.flat()));
});

test("a second start shows the running client's window and passes on its link once", async () => {
  const app = await startApp({ args: ["dezaziduze://openconversation?id=1"] });
  const page = app.mainPage();
  await listen(page, "urljump");
  await hidden(page, () => void ipcInvoke("invoke_main_window", "hide"));

  expect(await startAgain(app)).toBe(0);
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
  expect(await heard(page, "urljump")).toEqual([]);

  await page.evaluate(() => ipcSend("sideNavListenerReady"));
  await startAgain(app, "dezaziduze://message?id=2");
  await eventually(async () => expect(await heard(page, "urljump")).toHaveLength(2));
  expect(await heard(page, "urljump")).toEqual([["dezaziduze://openconversation?id=1"], ["dezaziduze://message?id=2"]]);
});

test("a second start says on its terminal, if it has one, that the client runs already", async () => {
  const { app } = await withoutServer();
  const start = `node_modules/.bin/node src/main/main.js --data-dir=${app.dataDir}`;
  const output = (command: string) => execFileSync("sh", ["-c", command], { encoding: "utf8" });
  expect(output(`script -qec "${start}" /dev/null`)).toMatch(/^Kelvo runs already.*Ctrl\+Q.*\r\n$/);
  expect(output(`script -qec "${start} dezaziduze://message" /dev/null`)).toBe("");
  expect(output(start)).toBe("");
});

test("a second start on another workspace switches to the window's workspace", async () => {
  const { app } = await withoutServer();
  const { id } = await theWindow("Kelvo");
  onTestFinished(() => goToWorkspace(0));
  await goToWorkspace(1);
  await eventually(async () => expect(await currentWorkspace()).toBe(1));
  await startAgain(app);
  await eventually(async () => expect([await currentWorkspace(), await focusedWindow()]).toEqual([0, id]));
});

test("a start while the former client is still ending opens a new one", async () => {
  const { app: first } = await withoutServer();
  const ended = first.quit();
  const { dataDir } = first;
  expect((await startApp({ dataDir })).pid).not.toBe(first.pid);
  expect(await ended).toBe(0);
});

test("changed settings are stored when the client is killed", async () => {
  const { app: first } = await withoutServer();
  await first.mainPage().evaluate(async () => {
    const user = "7" as UserId;
    await ipcInvoke("change_user_setting", { of: "installation", key: "lastLoginUserId", value: user });
    await ipcInvoke("change_user_setting", { of: "user", key: "langSetting", value: "en_US" });
    const mainWinSize = { winX: 1900, winY: 100, width: 970, height: 690 };
    await ipcInvoke("change_user_setting", { of: "installation", key: "mainWinSize", value: mainWinSize });
  });
  await first.kill();

  const page = (await startApp({ dataDir: first.dataDir })).mainPage();
  expect(page.url()).toContain("lang=en_US");
  expect(await page.evaluate(() => document.documentElement.lang)).toBe("en-US");
  expect(await page.evaluate(() => ipcInvoke("get_global_attribute", "homeWinBounds"))).toEqual({
    x: 1900,
    y: 100,
    width: 970,
    height: 690,
  });
});

test("before sign-in, closing the window ends the client, also when the engine does not answer", async () => {
  const { app, page } = await withoutServer();
  await ask(page, "debug/disturb", { command: "application/terminate", silent: true });
  const ended = app.ended();
  const [window] = await listWindows();
  await askToClose(window!.id);
  expect(await ended).toBe(0);
});

test("frames inside a page cannot send requests to the host or read its answers", async () => {
  const { app, page } = await withoutServer();
  const answers = await page.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement("iframe"));
    const inside = frame.contentWindow as Window & { kelvoToHost(text: string): void };
    const send = (message: object) => inside.kelvoToHost(JSON.stringify(message));
    send({ name: "mQuit", args: [] });
    send({ request: 1, name: "set_global_attribute", args: ["sharedObject.homeDir", "x"] });
    // The page's own requests are counted from 1 as well.
    for (let request = 1; request < 200; request++) send({ request, name: "setSessionStorage", args: ["a", "b"] });
    return Promise.all(["homeDir", "isShowUnRead"].map((path) => ipcInvoke("get_global_attribute", path)));
  });
  expect(answers).toEqual([app.dataDir, true]);
});

test("neither links nor mouse buttons for going back can make our window show another page", async () => {
  const { page } = await withoutServer();
  const url = "/index.html?lang=en_US&system=zh_CN";
  await page.evaluate((url) => void ipcInvoke("invoke_current_window", { loadURL: url }), url);
  await eventually(async () => expect(await page.evaluate(() => document.documentElement.lang)).toBe("en-US"));

  const [window] = await listWindows();
  const { x, y } = window!.bounds;
  const back = 8;
  await click({ x: x + 20, y: y + 200 }, back);
  for (const address of ["https://elsewhere.invalid/", "https://no address/", "about:blank"]) {
    await page.evaluate((address) => {
      location.href = address;
    }, address);
  }
  await page.evaluate(() => ipcInvoke("invoke_current_window", { loadURL: "data:text/html,elsewhere" }));
  const loadUnreadable = () =>
    new Promise((resolve) => {
      const picture = new Image();
      picture.onerror = resolve;
      picture.src = "/static/%zz.png";
    });
  await page.evaluate(loadUnreadable);
  expect(await page.evaluate(() => ipcInvoke("get_curIsMainWin"))).toBe(true);
  expect(page.url()).toContain(url);
});

test("a crash of the main page ends the client, and is recorded with its data", async () => {
  const { app } = await withoutServer();
  const ended = app.ended();
  app
    .mainPage()
    .goto("chrome://crash")
    .catch(() => {});
  expect(await ended).toBe(0);
  expect(readdirSync(`${app.dataDir}/crashes/pending`)).toContainEqual(expect.stringMatching(/\.dmp$/));
});
