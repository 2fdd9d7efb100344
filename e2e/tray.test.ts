import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { WindowId } from "../src/bridge/ids.ts";
import { startBus, type TestBus } from "./bus.ts";
import { tell } from "./chatting.ts";
import { focusedWindow, listWindows } from "./desktop.ts";
import { onScreen } from "./dragTo.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { signedIn } from "./situations.ts";
import { startTrayHost } from "./trayHost.ts";

let bus: TestBus;

beforeAll(async () => {
  bus = await startBus();
});
afterAll(() => bus.stop());

async function trayHost() {
  const host = await startTrayHost(bus);
  onTestFinished(host.stop);
  return host;
}

test("a closed main window is hidden if there is a tray icon, else minimised", async () => {
  const host = await trayHost();
  const { app, page } = await signedIn({ env: { DBUS_SESSION_BUS_ADDRESS: bus.env.DBUS_SESSION_BUS_ADDRESS } });
  const isMinimised = () => page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"));
  const isBack = () =>
    eventually(async () => {
      const [window] = await listWindows();
      expect([await focusedWindow(), await isMinimised()]).toEqual([window?.id, false]);
    });
  const isHidden = () => eventually(async () => expect(await listWindows()).toEqual([]));
  await eventually(() => expect(host.hasIcon()).toBe(true));
  await eventually(async () => expect((await host.read<string[]>("ToolTip"))[2]).toBe("Kelvo:林晓雨"));
  await eventually(() => expect(host.count()).toBeGreaterThan(0)); // the number of unread messages

  const onBreak = page.getByText("休息中");
  const picture = async () => String((await host.read<[[number, number, Buffer]]>("IconPixmap"))[0][2]);
  const usual = await picture();
  expect(await host.menu()).toEqual(["休息一下", "小休", "下班了", "打开主窗口", "退出"]);
  await host.choose("小休");
  await onBreak.waitFor();
  await eventually(async () => expect(await host.menu()).toEqual(["结束休息", "打开主窗口", "退出"]));
  await eventually(async () => expect(await picture()).not.toBe(usual));
  await host.choose("结束休息");
  await onBreak.waitFor({ state: "detached" });
  await eventually(async () => expect(await picture()).toBe(usual));

  await page.keyboard.press("Alt+KeyC");
  await isHidden();
  await host.click();
  await isBack();
  await page.getByRole("button", { name: "关闭", exact: true }).first().click();
  await isHidden();
  await host.choose("打开主窗口");
  await isBack();

  // An element that has the focus after a click must not show a focus ring.
  const clicked = page.locator("nav").getByRole("button", { name: "消息", exact: true });
  await click(await onScreen(clicked));
  await eventually(async () => expect(await clicked.evaluate((own) => own.matches(":focus"))).toBe(true));
  await press("Escape");
  await isHidden();
  await host.click();
  await isBack();
  expect(await clicked.evaluate((own) => own.matches(":focus-visible"))).toBe(false);

  for (const _ of ["once", "and again before the browser forgets that the key went down"]) {
    await press("Escape");
    await isHidden();
    await host.click();
    await isBack();
  }
  await press("Escape");
  await isHidden();
  await tell(page, "showDialog", 0 as WindowId, { message: "在吗", isExpected: true });
  await isBack();
  await page.getByRole("dialog").getByText("在吗").waitFor();
  await press("Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });

  await press("Escape");
  await isHidden();
  host.stop();
  await eventually(async () => expect([await listWindows(), await isMinimised()]).toEqual([[expect.anything()], true]));

  const next = await trayHost();
  await eventually(() => expect(next.hasIcon()).toBe(true));
  await next.click();
  await isBack();
  await press("Escape"); // the window still gets its keys
  await isHidden();
  const ended = app.ended();
  await next.choose("退出");
  expect(await ended).toBe(0);
});
