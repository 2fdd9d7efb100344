/** Tooltips and dialogs that appear and close by themselves. */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { Bounds } from "../src/bridge/geometry.ts";
import { listWindows } from "./desktop.ts";
import { heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { withoutServer } from "./situations.ts";

test("a tip appears above its window and closes a while after the last one", async () => {
  const { page } = await withoutServer();
  const show = (tips: string, bounds: Bounds) =>
    page.evaluate((param) => ipcInvoke("invoke_window_manager", { showTipsWin: [{ param }] }), { tips, bounds });
  const tip = async () => (await listWindows()).find(({ bounds }) => bounds.height === 42)?.bounds;

  await show("暂不支持", { x: 100, y: 50, width: 600, height: 400 });
  await eventually(async () => expect(await tip()).toEqual({ x: 300, y: 50, width: 200, height: 42 }));
  await sleep(1000);
  const shownAgainAt = performance.now();
  await show("暂不支持分享", { x: 400, y: 300, width: 100, height: 400 });
  await eventually(async () => expect(await tip()).toEqual({ x: 350, y: 300, width: 200, height: 42 }));
  await eventually(async () => expect(await tip()).toBeUndefined());
  expect(performance.now() - shownAgainAt).toBeGreaterThanOrEqual(1500);
});

test("a dialog for another window keeps the focus until it is answered, and does not replace an open one", async () => {
  const { page } = await withoutServer();
  await listen(page, "onDialogResult");
  const ask = (request: string) =>
    page.evaluate(async (request) => {
      const id = await ipcInvoke("get_curWinId");
      const dialog = { title: "提示", message: request, isExpected: true };
      await ipcInvoke("send_msg_by_winId", id, "showDialog", id, dialog, request);
    }, request);

  await ask("first");
  const dialogs = page.getByRole("dialog");
  await dialogs.waitFor();
  await ask("second");
  await eventually(async () => expect(await dialogs.count()).toBe(2));
  await press("Enter");
  await eventually(async () => expect(await heard(page, "onDialogResult")).toEqual([[{ index: 1 }, "second"]]));

  await press("Escape"); // closes only the dialog, not its window
  await eventually(async () => expect((await heard(page, "onDialogResult"))[1]).toEqual([{ close: true }, "first"]));
  expect(await listWindows()).toHaveLength(1);
});
