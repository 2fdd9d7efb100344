import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { type App, clickLast, startApp, WITH_RESERVE } from "./app.ts";
import { hasKeys, open, pageOf, theWindow, titles } from "./childWindows.ts";
import {
  askToClose,
  type DesktopWindow,
  handOutHiddenWindows,
  isOnAllWorkspaces,
  listWindows,
  titlesByHeight,
  whileTooltipsAppear,
} from "./desktop.ts";
import { heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signedIn, withoutServer } from "./situations.ts";
import { whileManagerIsBusy } from "./surroundings.ts";

/** The page of the prepared window that will be opened next. */
function pageInReserve(app: App): Promise<Page> {
  const find = async () => {
    for (const page of app.pages().filter((page) => page.url().endsWith("#/new"))) {
      if (await page.evaluate(() => document.querySelector(".content")?.children.length === 0)) return page;
    }
    throw new Error("No window is ready");
  };
  return eventually(find);
}

async function hang(page: Page): Promise<void> {
  const hasBegun = page.waitForEvent("console", (message) => message.text() === "hanging");
  page
    .evaluate(() => {
      console.log("hanging");
      for (;;);
    })
    .catch(() => {});
  await hasBegun;
}

test("a window opens once, in its size, and comes to the front when it is opened again", async () => {
  const { page } = await withoutServer(WITH_RESERVE);
  const focused = () => page.evaluate(() => ipcInvoke("get_cur_window"));
  const setting = await open(page, "showSettingWin");
  await theWindow("设置");
  const receipt = await open(page, "showReadInfoWin");
  await theWindow("回执详情");
  await eventually(async () => expect(await focused()).toBe(receipt));

  expect(await open(page, "showSettingWin")).toBe(setting);
  await eventually(async () => expect(await focused()).toBe(setting));
  expect(await titles()).toEqual(["Kelvo", "回执详情", "设置"]);
  const window = (await listWindows()).find(({ title }) => title === "设置");
  expect(window?.bounds).toEqual({ x: 669, y: 269, width: 582, height: 542 });
});

test("windows stay on the workspace where they open, except for those of calls", async () => {
  const { page } = await withoutServer();
  await open(page, "showSettingWin");
  await open(page, "showScreenSelect", { param: {} });
  const windows = await Promise.all(["Kelvo", "设置", "屏幕共享选择"].map(theWindow));
  const areEverywhere = () => Promise.all(windows.map(({ id }) => isOnAllWorkspaces(id)));
  await eventually(async () => expect(await areEverywhere()).toEqual([false, false, true]));
});

test("windows that are opened at the same moment each get their own parameters and place", async () => {
  const { app } = await withoutServer(WITH_RESERVE);
  const chats = [
    { x: 100, y: 100, conversationId: "7" },
    { x: 600, y: 200, conversationId: "8" },
  ];
  await Promise.all(chats.map((param) => open(app.mainPage(), "showMiniChat", { param })));
  await eventually(async () => expect(await listWindows()).toHaveLength(3));

  await eventually(async () => {
    const shown = await Promise.all(
      app.pages().map((page) => page.evaluate(() => [screenX, screenY, JSON.stringify(sessionStorage)] as const)),
    );
    for (const { x, y, conversationId } of chats) {
      const [, , stored] = shown.find(([left, top]) => left === x && top === y)!;
      expect(stored).toContain(`\\"conversationId\\":\\"${conversationId}\\"`);
    }
  });
});

test("the window manager can close a window, unless its page decides on that", async () => {
  const { app, page } = await withoutServer(WITH_RESERVE);
  await open(page, "showSettingWin");
  await theWindow("设置");
  await open(page, "showInviteReasonWin");
  await theWindow("提示");
  const deciding = await pageOf(app, "提示");
  await deciding.locator("textarea").fill("half a reason");

  for (const { id, title } of await listWindows()) if (title !== "Kelvo") await askToClose(id);
  const leave = deciding.getByRole("dialog").getByRole("button", { name: "退出", exact: true });
  await leave.waitFor();
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "提示"]));

  await clickLast(leave);
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
});

test("pages that do not respond do not block other windows", async () => {
  const { app } = await withoutServer(WITH_RESERVE);
  const setting = await pageInReserve(app);
  await setting.context().addInitScript(() => {
    if (localStorage.getItem("hangs")) return;
    localStorage.setItem("hangs", "from its start");
    for (;;);
  });
  await open(app.mainPage(), "showSettingWin");
  await theWindow("设置");
  // Waits until the next prepared window hangs. If a window were opened earlier, a new one would be made for it.
  const hasHung = () => app.mainPage().evaluate(() => localStorage.getItem("hangs"));
  await expect.poll(hasHung).toBe("from its start");
  await open(app.mainPage(), "showReadInfoWin");
  await theWindow("回执详情");

  await hang(await pageInReserve(app));
  await hang(app.mainPage());
  await open(setting, "showHistoryWin");
  await theWindow("消息管理器");
  await app.quit();
});

test("a window whose page does not respond is replaced when it is opened again", async () => {
  const { app } = await withoutServer(WITH_RESERVE);
  const hanging = await open(app.mainPage(), "showHistoryWin");
  await theWindow("消息管理器");
  await hang(await pageOf(app, "消息管理器"));
  expect(await open(app.mainPage(), "showHistoryWin")).toBeGreaterThan(hanging);
  await pageOf(app, "消息管理器");
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "消息管理器"]));
});

test("a window whose page crashes closes, reports that, and opens again", async () => {
  const { app, page: main } = await withoutServer(WITH_RESERVE);
  await listen(main, "ipc_callback_chosen");
  await open(main, "showContactSelector", { param: { cbChannel: "ipc_callback_chosen" } });
  await theWindow("选择联系人");
  (await pageOf(app, "选择联系人")).goto("chrome://crash").catch(() => {});
  await eventually(async () => expect(await heard(main, "ipc_callback_chosen")).toEqual([[{ data: null }]]));
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));
  await open(main, "showContactSelector", { param: {} });
  await theWindow("选择联系人");
});

test("windows can still be opened when the page that has opened the last one has crashed", async () => {
  const { app } = await withoutServer(WITH_RESERVE);
  await pageInReserve(app);
  const opener = app.pages().find((page) => page.url().endsWith("/keeper.html"))!;
  const died = opener.waitForEvent("crash");
  opener.goto("chrome://crash").catch(() => {});
  await died;
  await open(app.mainPage(), "showSettingWin");
  await theWindow("设置");
  await open(app.mainPage(), "showReadInfoWin");
  await theWindow("回执详情");
});

test("a tooltip that appears while a window opens is not mistaken for it", async () => {
  const { app } = await withoutServer(WITH_RESERVE);
  await whileTooltipsAppear((await theWindow("Kelvo")).id, async () => {
    await open(app.mainPage(), "showSettingWin");
    await open(app.mainPage(), "showReadInfoWin");
    await pageInReserve(app);
  });
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "回执详情", "设置"]));
});

test("a hidden window that the window manager has shown is hidden again", async () => {
  const { app, page } = await withoutServer(WITH_RESERVE);
  await pageInReserve(app);
  const stillOut = await handOutHiddenWindows();
  await eventually(async () => expect([await stillOut(), await titles()]).toEqual([0, ["Kelvo"]]));
  await open(page, "showSettingWin");
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "设置"]));
});

test("a window that is hidden and shown while the window manager is busy ends in the last requested state", async () => {
  const { page } = await signedIn();
  const before = await listWindows();
  const order = (...methods: ("hide" | "show" | "maximize" | "unmaximize")[]) =>
    whileManagerIsBusy(async () => {
      for (const method of methods) await page.evaluate((method) => ipcInvoke("invoke_main_window", method), method);
      await sleep(1000);
    });
  const ends = (as: DesktopWindow[]) =>
    eventually(async () => {
      expect(await listWindows()).toEqual(as);
    });

  await order("hide", "show");
  await ends(before);
  await order("show", "hide");
  await ends([]);
  await order("show");
  await ends(before);

  await page.evaluate(() => ipcInvoke("invoke_main_window", "maximize"));
  await eventually(async () => expect(await listWindows()).not.toEqual(before));
  await order("hide", "show", "unmaximize");
  await ends(before);
});

test("a window that waits behind until it is known that nobody writes comes to the front, also if it appears late", async () => {
  const { app, page } = await signedIn();
  await page.evaluate(() => {
    ipcRemoveListener("askWriting");
    ipcOn("askWriting", (question) => void setTimeout(ipcSend, 600, "isWriting", question, false));
  });
  await whileManagerIsBusy(async () => {
    await open(page, "showSettingWin");
    await sleep(1500);
  });
  await hasKeys(await pageOf(app, "设置"));
  await sleep(300);
  expect(await titlesByHeight()).toEqual(["Kelvo", "设置"]);
});

test("clients that start at the same time use their own windows", async () => {
  const clients = await Promise.all([startApp(WITH_RESERVE), startApp(WITH_RESERVE)]);
  await Promise.all(clients.map((client) => open(client.mainPage(), "showSettingWin")));
  await Promise.all(clients.map(pageInReserve));
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "Kelvo", "设置", "设置"]));
});
