import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { MenuOptions } from "../src/bridge/menu.ts";
import type * as Helpers from "../src/bridge/pageHelpers.ts";
import { type App, startApp } from "./app.ts";
import { theWindow, titles } from "./childWindows.ts";
import { isMenuAt, isMenuShown, renameWindowManager } from "./desktop.ts";
import { heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { click, movePointer, press } from "./input.ts";
import { program } from "./programs.ts";
import { conversationsShow, PASSWORD } from "./signIn.ts";
import { atSignIn, withoutServer } from "./situations.ts";

declare global {
  var ipcFunctionWarp: typeof Helpers.ipcFunctionWarp;
  /** The labels of the chosen items. */
  var chosen: string[];
}

const AT = { x: 300, y: 200 };

/** The item "收藏" is disabled. The entries after a label in a list are its submenu. */
type Items = (string | [label: string, ...submenu: string[]])[];

/** Opens a menu as pages do. Each item records its label when it is chosen. */
function showMenu(page: Page, items: Items, options?: MenuOptions): Promise<string> {
  return page.evaluate(
    ([items, options]) => {
      globalThis.chosen = [];
      const item = (label: string) => ({
        label,
        type: label === "-" ? ("separator" as const) : undefined,
        enabled: label !== "收藏",
        click: ipcFunctionWarp((...args: unknown[]) => chosen.push(label, ...args.map(String))),
      });
      const menu = items.map((entry) => {
        if (typeof entry === "string") return item(entry);
        const [label, ...submenu] = entry;
        return { label, submenu: submenu.map(item) };
      });
      return ipcInvoke("show_menu", options, menu);
    },
    [items, options] as const,
  );
}

const whatWasChosen = (page: Page) => page.evaluate(() => chosen);
const isClosed = (page: Page) => eventually(async () => expect(await heard(page, "menu-will-close")).toEqual([[]]));

/** The position of an item on the display when the menu is open at `AT`. */
async function placeOf(app: App, label: string) {
  return eventually(async () => {
    const item = (await menuOf(app)).getByRole("menuitem", { name: label, exact: true });
    const box = await item.boundingBox();
    const place = box && { x: AT.x + box.x + box.width / 2, y: AT.y + box.y + box.height / 2 };
    // The page draws the item a moment before the display shows it.
    if (!place || !(await isMenuAt(place))) throw new Error(`${label} is not to be seen`);
    return place;
  });
}

async function start(): Promise<{ app: App; page: Page }> {
  const { app, page } = await withoutServer();
  await listen(page, "menu-will-close");
  await movePointer(AT);
  return { app, page };
}

test("an item chosen with the mouse runs in the page that opened the menu", async () => {
  const { app, page } = await start();
  await showMenu(page, ["复制", "收藏", "-", ["更多", "引用", "多选"]]);
  await click(await placeOf(app, "收藏"));
  await click(await placeOf(app, "更多"));
  await click(await placeOf(app, "多选"));
  await isClosed(page);
  expect(await whatWasChosen(page)).toEqual(["多选"]);
});

test("a menu shows all items if there is room, also at fractional scales", async () => {
  const KELVO_BROWSER = program(
    "browser",
    `exec ${process.env.KELVO_BROWSER ?? "chromium"} "$@" --force-device-scale-factor=1.5`,
  );
  const { app, page } = await withoutServer({ env: { KELVO_BROWSER } });
  await showMenu(page, ["置顶", "-", "消息免打扰", "-", "标为未读", "-", "删除"]);
  const menu = (await menuOf(app)).getByRole("menu");
  await menu.and(menu.page().locator("[style*=max-height]")).waitFor();
  const besideEntries = await menu.evaluate((list) => (list as HTMLElement).offsetWidth - list.clientWidth);
  expect(besideEntries).toBeLessThan(3); // only the edges of the menu, without a scroll bar
});

test("keys move through menu and submenus and never reach the page below", async () => {
  const { page } = await start();
  await page.evaluate(() => {
    const field = document.body.appendChild(document.createElement("input"));
    field.focus();
  });
  await showMenu(page, ["Copy", "收藏", "-", ["More", "Quote", "Select", "Star"], "Delete"]);
  // All at once, before the menu is seen.
  await press("ArrowDown", "ArrowDown", "ArrowRight", "s", "s", "Escape", "ArrowRight", "ArrowUp", "Enter");
  await isClosed(page);
  await eventually(async () => expect(await whatWasChosen(page)).toEqual(["Star"]));
  await press("x");
  await eventually(async () =>
    expect(await page.evaluate(() => document.querySelector<HTMLInputElement>("body > input")?.value)).toBe("x"),
  );
});

test("a click outside the menu closes it and also reaches what was clicked", async () => {
  const { app, page } = await start();
  const middle = await page.evaluate(async () => {
    addEventListener("click", () => document.body.setAttribute("data-clicked", ""));
    const { x, y, width, height } = ipcInvokeSync("get_current_window_bounds");
    return { x: x + width / 2, y: y + height / 2 };
  });
  await showMenu(page, ["复制"]);
  await placeOf(app, "复制");
  await click(middle);
  await isClosed(page);
  await page.waitForSelector("body[data-clicked]", { state: "attached" });
  expect(await whatWasChosen(page)).toEqual([]);
});

test("on desktops without shaped windows, a click between menu and submenu passes through", async () => {
  const name = await renameWindowManager("wlroots wm");
  onTestFinished(async () => void (await renameWindowManager(name)));
  const app = await startApp();
  const page = app.mainPage();
  await listen(page, "menu-will-close");
  await movePointer(AT);
  await showMenu(page, [["更多", "引用", "多选", "收藏"]]);
  const more = await placeOf(app, "更多");
  await click(more);
  const between = { x: more.x, y: (await placeOf(app, "收藏")).y };
  expect(await isMenuAt(between)).toBe(false);
  await click(between);
  await isClosed(page);
  await app.quit();
});

test("edit commands apply to the selection in the page", async () => {
  const { app, page } = await start();
  await page.evaluate(() => {
    const field = document.body.appendChild(document.createElement("input"));
    field.value = "one two";
    field.focus();
    field.setSelectionRange(0, 4);
  });
  const run = async (role: "cut" | "paste" | "selectAll" | "copy" | "undo") => {
    await page.evaluate((role) => ipcInvoke("show_menu", {}, [{ label: role, role }]), role);
    await placeOf(app, role);
    await press("ArrowDown", "Enter");
    // otherwise it would be taken for the next menu
    await eventually(async () => expect(await isMenuShown()).toBe(false));
  };
  const value = () => page.evaluate(() => document.querySelector<HTMLInputElement>("body > input")?.value);
  await run("cut");
  await eventually(async () => expect(await value()).toBe("two"));
  await run("paste");
  await eventually(async () => expect(await value()).toBe("one two"));
  await run("selectAll");
  await run("copy");
  await run("paste");
  await run("paste");
  await eventually(async () => expect(await value()).toBe("one twoone two"));
  await run("undo");
  await eventually(async () => expect(await value()).toBe("one two"));
});

test("the menu copies text between fields, but never out of a password field", async () => {
  const { app, page } = await atSignIn();
  const edit = async (field: Locator, item: string) => {
    await field.click({ button: "right" });
    await choose(app, item);
  };
  const [account, password] = [page.locator("#accountInput"), page.locator("#pwdInput")];
  await account.fill(PASSWORD);
  await account.dblclick();
  await edit(account, "剪切");
  await eventually(async () => expect(await account.inputValue()).toBe(""));
  await edit(password, "粘贴");
  await eventually(async () => expect(await password.inputValue()).toBe(PASSWORD));

  await password.dblclick();
  await password.click({ button: "right" });
  const menu = await menuOf(app);
  await eventually(async () => expect(await menu.getByRole("menuitem", { disabled: true }).count()).toBe(2));
  await choose(app, "粘贴");

  await account.fill("linxiaoyu");
  await page.keyboard.press("Enter");
  await conversationsShow(page);
  const search = page.getByRole("combobox", { name: "搜索" });
  await edit(search, "粘贴");
  await eventually(async () => expect(await search.inputValue()).toBe(PASSWORD));
});

test("a menu closes when another one opens, when its page asks for that, and when it crashes", async () => {
  const { app, page } = await start();
  expect(await page.evaluate(() => ipcInvoke("close_menu", "none"))).toBe(true);
  const keys = [await showMenu(page, ["复制"]), await showMenu(page, ["转发"])];
  expect(new Set(keys).size).toBe(2);
  await isClosed(page);
  await placeOf(app, "转发");
  await page.evaluate((key) => ipcInvoke("close_menu", key), keys[1]!);
  await eventually(async () => expect(await heard(page, "menu-will-close")).toHaveLength(2));

  await showMenu(page, ["复制"]);
  await placeOf(app, "复制");
  (await menuOf(app)).goto("chrome://crash").catch(() => {});
  await eventually(async () => expect(await heard(page, "menu-will-close")).toHaveLength(3));
  await showMenu(page, ["转发"]);
  await click(await placeOf(app, "转发"));
  await eventually(async () => expect(await whatWasChosen(page)).toEqual(["转发"]));
});

test("the application menu opens tabs and windows, the settings only after sign-in", async () => {
  const { app, page } = await start();
  await listen(page, "openMenuItemWin");
  await page.evaluate(() => ipcSend("popupAppMenu"));
  await click(await placeOf(app, "Kelvo"));
  await click(await placeOf(app, "偏好设置"));
  await click(await placeOf(app, "帮助"));
  await click(await placeOf(app, "帮助与反馈"));
  await eventually(async () => expect(await heard(page, "openMenuItemWin")).toEqual([["helpAndResponse"]]));

  await press("Control+,");
  await page.evaluate(() => ipcSend("configMenuWithLoginState", true));
  await press("Control+,");
  await eventually(async () =>
    expect(await heard(page, "openMenuItemWin")).toEqual([["helpAndResponse"], ["setting"]]),
  );
});

test("the title bar's menu opens the about and the settings windows, each once", async () => {
  const { app, page } = await start();
  await page.getByRole("toolbar").waitFor();
  // The positions of items are computed from `AT`.
  await page.evaluate(({ x, y }) => ipcInvoke("invoke_current_window", { setPosition: [x - 60, y - 18] }), AT);
  await eventually(async () => expect((await theWindow("Kelvo")).bounds.x).toBe(AT.x - 60));
  await page.evaluate(() => ipcSend("configMenuWithLoginState", true));
  const focused = () => page.evaluate(() => ipcInvoke("get_cur_window"));
  const main = await page.evaluate(() => ipcInvoke("get_curWinId"));

  async function choose(item: string, width: number) {
    await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
    await eventually(async () => expect(await focused()).toBe(main));
    await click(AT, 3);
    await click(await placeOf(app, "Kelvo"));
    await click(await placeOf(app, item));
    return eventually(async () => {
      const id = await focused();
      const bounds = await page.evaluate((id) => ipcInvoke("invoke_window", id, "getBounds"), id);
      expect(bounds).toMatchObject({ width });
      return id;
    });
  }
  const opened = [await choose("关于Kelvo", 460), await choose("偏好设置", 582)];
  expect([await choose("关于Kelvo", 460), await choose("偏好设置", 582)]).toEqual(opened);
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "Kelvo", "设置"]));
});
