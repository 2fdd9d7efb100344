import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { Bounds } from "../src/bridge/geometry.ts";
import { hasKeys, openHistory, pageOf, theWindow, titles } from "./childWindows.ts";
import { askForFrame, type DesktopWindow, renameWindowManager } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { click, doubleClick, drag, press } from "./input.ts";
import { signedIn, withoutServer } from "./situations.ts";
import { open, textIn } from "./writing.ts";

const HISTORY = "消息管理器";

/** Clicks a button of the page with the display's own pointer. */
async function clickButton(page: Page, window: DesktopWindow, name: string) {
  const box = (await page.getByRole("button", { name, exact: true }).boundingBox())!;
  await click({ x: window.bounds.x + box.x + box.width / 2, y: window.bounds.y + box.y + box.height / 2 });
}

test("a window can be moved by its title bar, resized at its edges and maximised by a double click", async () => {
  const page = await openHistory((await withoutServer()).app);
  const { bounds } = await theWindow(HISTORY);
  const bar = { x: bounds.x + 300, y: bounds.y + 18 };

  const comesTo = (bounds: Bounds) => () =>
    eventually(async () => expect((await theWindow(HISTORY)).bounds).toEqual(bounds));
  const moved = { ...bounds, x: bounds.x - 60, y: bounds.y + 40 };
  // in two quick pulls, which are no double click
  await drag(bar, { x: bar.x - 30, y: bar.y + 20 });
  await drag({ x: bar.x - 30, y: bar.y + 20 }, { x: bar.x - 60, y: bar.y + 40 }, comesTo(moved));

  const corner = { x: moved.x + moved.width - 2, y: moved.y + moved.height - 2 };
  const stretched = { ...moved, width: moved.width + 50, height: moved.height + 30 };
  await page.waitForSelector(".edge");
  await drag(corner, { x: corner.x + 50, y: corner.y + 30 }, comesTo(stretched));

  const stretchedBar = { x: stretched.x + 300, y: stretched.y + 18 };
  await doubleClick(stretchedBar);
  await page.getByRole("button", { name: "还原" }).waitFor();
  const large = await theWindow(HISTORY);
  expect(large.bounds.width).toBeGreaterThan(1900);

  await clickButton(page, large, "还原");
  await page.getByRole("button", { name: "最大化" }).waitFor();
  await eventually(async () => expect((await theWindow(HISTORY)).bounds).toEqual(stretched));
});

test("dragging the title bar of a maximised window restores it", async () => {
  const page = await openHistory((await withoutServer()).app);
  await clickButton(page, await theWindow(HISTORY), "最大化");
  await page.getByRole("button", { name: "还原" }).waitFor();
  await page.waitForFunction(() => innerWidth > 1900);
  await drag({ x: 480, y: 18 }, { x: 700, y: 318 }, () =>
    eventually(async () =>
      expect((await theWindow(HISTORY)).bounds).toEqual({ x: 460, y: 300, width: 960, height: 680 }),
    ),
  );
});

test("the title bar's buttons and Escape affect their own window", async () => {
  const { app } = await withoutServer();
  let page = await openHistory(app);
  await clickButton(page, await theWindow(HISTORY), "最小化");
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_current_window", "isMinimized"))).toBe(true),
  );
  page = await openHistory(app);
  await clickButton(page, await theWindow(HISTORY), "关闭");
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));

  await openHistory(app);
  await press("Escape");
  await eventually(async () => expect(await titles()).toEqual(["Kelvo"]));

  const main = app.mainPage();
  const isMinimised = () => main.evaluate(() => ipcInvoke("invoke_current_window", "isMinimized"));
  await main.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(main);
  const compose = (event: string) => {
    document.activeElement!.dispatchEvent(new CompositionEvent(event, { bubbles: true }));
  };
  await main.evaluate(compose, "compositionstart");
  await press("Escape");
  await main.evaluate(compose, "compositionend");
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await isMinimised()).toBeFalsy();
  await press("Escape");
  await eventually(async () => expect(await isMinimised()).toBe(true));
});

test("where windows cannot be minimised, no button offers it", async () => {
  const name = await renameWindowManager("i3");
  onTestFinished(async () => void (await renameWindowManager(name)));
  const { page } = await signedIn();
  const buttons = () =>
    page
      .getByRole("toolbar")
      .getByRole("button")
      .evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel));
  await eventually(async () => expect(await buttons()).toEqual(["最大化"]));
});

test("a window never gets a second title bar from the desktop", async () => {
  await withoutServer();
  const { id, bounds } = await theWindow("Kelvo");
  const stillAsks = await askForFrame(id);
  await expect.poll(stillAsks).toBe(false);
  await expect.poll(async () => (await theWindow("Kelvo")).bounds).toEqual(bounds);
});

test("a window of fixed size can be maximised, and has its size again afterwards", async () => {
  const { app } = await withoutServer();
  await app.mainPage().evaluate(() => ipcInvoke("invoke_window_manager", { showSettingWin: [{}] }));
  const { bounds } = await theWindow("设置");
  const page = await pageOf(app, "设置");
  await page.getByRole("tab").first().waitFor(); // the page has its own title bar from then on
  await page.evaluate(() => ipcSend("setTopBarWithConfig", { showTopBar: true }));

  await page.getByRole("button", { name: "最大化" }).click();
  await eventually(async () => expect((await theWindow("设置")).bounds.width).toBeGreaterThan(1900));
  await page.getByRole("button", { name: "还原" }).click();
  await eventually(async () => expect((await theWindow("设置")).bounds).toEqual(bounds));
  const corner = { x: bounds.x + bounds.width - 2, y: bounds.y + bounds.height - 2 };
  await drag(corner, { x: corner.x + 50, y: corner.y + 30 });
  expect((await theWindow("设置")).bounds).toEqual(bounds);
});

test("the text box keeps the focus while its window is moved, resized and maximised", async () => {
  const { page } = await signedIn();
  await open(page, "陈志远");
  await press("a");
  const { bounds } = await theWindow("Kelvo");
  const [bar, corner] = [
    { x: bounds.x + 600, y: bounds.y + 44 }, // beside the title, whose text can be selected
    { x: bounds.x + bounds.width - 42, y: bounds.y + bounds.height + 28 },
  ];
  const has = (change: Partial<Bounds>) => () =>
    eventually(async () => expect((await theWindow("Kelvo")).bounds).toMatchObject(change));

  await drag(bar, { x: bar.x - 40, y: bar.y + 30 }, has({ x: bounds.x - 40 }));
  await press("b");
  await page.waitForSelector(".edge");
  await drag(corner, { x: corner.x + 50, y: corner.y }, has({ width: bounds.width + 50 }));
  await press("c");
  await clickButton(page, await theWindow("Kelvo"), "最大化");
  await page.getByRole("button", { name: "还原" }).waitFor();
  await press("d");
  await eventually(async () => expect(await textIn(page)).toBe("abcd"));
});
