import { spawn } from "node:child_process";
import { once } from "node:events";
import { expect, test } from "vitest";
import { type App, startApp } from "./app.ts";
import { askToClose, listWindows } from "./desktop.ts";
import { ask, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";

const PUSHES = "ipc-channel-main-2-renderers";

test("requests get their own answers, whatever the engine does", async () => {
  const page = (await startApp()).mainPage();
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

test("the hidden main window hears the engine's events", async () => {
  const page = (await startApp()).mainPage();
  await page.evaluate(() => ipcSend("hideMainWindow"));
  await eventually(async () => expect(await listWindows()).toEqual([]));
  await listen(page, PUSHES);
  await ask(page, "debug/pushEvent", { eventName: "network/change", eventData: { isNetworkReachable: false } });
  await eventually(async () =>
    expect(await heard(page, PUSHES)).toEqual([
      [expect.objectContaining({ eventName: "network/change", eventData: { isNetworkReachable: false } })],
    ]),
  );
});

async function startAgain({ dataDir }: App, ...args: string[]): Promise<number | null> {
  const second = spawn("node_modules/.bin/node", ["src/main/main.ts", `--data-dir=${dataDir}`, ...args]);
  const [code] = await once(second, "exit");
  return code;
}

test("a second start brings the first window back and hands over its link once", async () => {
  const app = await startApp({ args: ["dezaziduze://openconversation?id=1"] });
  const page = app.mainPage();
  await listen(page, "urljump");
  await page.evaluate(() => ipcSend("hideMainWindow"));
  await eventually(async () => expect(await listWindows()).toEqual([]));

  expect(await startAgain(app)).toBe(0);
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
  expect(await heard(page, "urljump")).toEqual([]);

  await page.evaluate(() => ipcSend("sideNavListenerReady"));
  await startAgain(app, "dezaziduze://message?id=2");
  await eventually(async () => expect(await heard(page, "urljump")).toHaveLength(2));
  expect(await heard(page, "urljump")).toEqual([["dezaziduze://openconversation?id=1"], ["dezaziduze://message?id=2"]]);
});

test("what was changed is there after a kill", async () => {
  const first = await startApp();
  await first.mainPage().evaluate(async () => {
    const user = "7" as never;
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

test("closing minimises or quits, as it was last told", async () => {
  const app = await startApp();
  const page = app.mainPage();
  await page.evaluate(() => ipcSend("mClose", false));
  await eventually(async () => expect(await listWindows()).toEqual([]));
  await startAgain(app);
  await eventually(async () => expect(await listWindows()).toHaveLength(1));

  const [window] = await listWindows();
  await askToClose(window!.id);
  const isMinimised = () => page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"));
  await eventually(async () => expect(await isMinimised()).toBe(true));

  await ask(page, "debug/disturb", { command: "application/terminate", silent: true });
  const ended = app.ended();
  await page.evaluate(() => ipcSend("mClose", true)).catch(() => {});
  expect(await ended).toBe(0);
});

test("frames inside a page have no way to the host, and the page stays where it is", async () => {
  const page = (await startApp()).mainPage();
  const outcome = await page.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement("iframe"));
    const inside = frame.contentWindow as Window & { kelvoToHost(text: string): void };
    inside.kelvoToHost(JSON.stringify({ name: "mQuit", args: [] }));
    inside.kelvoToHost(
      JSON.stringify({ request: 1, name: "set_global_attribute", args: ["sharedObject.homeDir", "x"] }),
    );
    location.href = "https://elsewhere.invalid/";
    await new Promise((resolve) => setTimeout(resolve, 500));
    return ipcInvoke("get_global_attribute", "homeDir");
  });
  expect(outcome).toBe("");
  expect(page.url()).toContain("https://app.invalid/");
});
