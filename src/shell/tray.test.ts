/*
 * Drives one tray icon on a bus of its own, while tray hosts come and go. The tests share the icon
 * and run in order, so each must leave it without a host; `trayHost` waits for that state before
 * it starts a host and again after stopping it.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { startBus, type TestBus } from "../../e2e/bus.ts";
import { startTrayHost, type TrayHost } from "../../e2e/trayHost.ts";
import { openBus } from "./desktopBus.ts";
import { createTray, type Tray } from "./tray.ts";

let bus: TestBus;
let tray: Tray;

beforeAll(async () => {
  bus = await startBus();
  // Must come before `tray.start()`, which begins to open the session bus at once.
  Object.assign(process.env, bus.env);
  tray = createTray({ id: "kelvo", title: "Kelvo", picture: "static/image/logo/logo.svg" });
  tray.start();
});
afterAll(() => bus.stop());

/** Starts a tray that shows the icon. */
async function trayHost(): Promise<TrayHost> {
  await expect.poll(() => tray.available).toBe(false);
  const host = await startTrayHost(bus);
  onTestFinished(async () => {
    host.stop();
    await expect.poll(() => tray.available).toBe(false);
  });
  await expect.poll(() => tray.available).toBe(true);
  return host;
}

test("after a failed registration, the tray icon appears as soon as another tray starts", async () => {
  const session = (await openBus("session"))!;
  // Only the first call fails. The tray then has no menu yet, so its next registration takes the
  // name again and runs through all steps.
  const failing = vi.spyOn(session, "takeName").mockRejectedValueOnce(new Error("no answer"));
  const first = await startTrayHost(bus);
  await expect.poll(() => failing).toHaveBeenCalled();
  first.stop();

  const next = await trayHost();
  expect(await next.read("Title")).toBe("Kelvo");
});

test("the tray icon appears whenever the desktop can show it, and reports clicks", async () => {
  const changes: boolean[] = [];
  const done: string[] = [];
  tray.onAvailabilityChange((available) => changes.push(available));
  tray.onActivate(() => done.push("icon"));
  tray.setMenu([{ label: "打开_1", click: () => done.push("menu") }, { type: "separator" }, { label: "退出" }]);

  const first = await trayHost();
  // The underscore comes back doubled, because a single one would mark the next letter for
  // underlining.
  expect(await first.menu()).toEqual(["打开__1", "-", "退出"]);
  await first.choose("打开__1");
  await first.click();
  expect(done).toEqual(["menu", "icon"]);
  tray.setTooltip("Kelvo:林");
  expect((await first.read<string[]>("ToolTip"))[2]).toBe("Kelvo:林");

  first.stop();
  await trayHost();
  // The hosts' start, stop and start. The last stop happens in the cleanup, after this comparison.
  expect(changes).toEqual([true, false, true]);
});

test("the icon blinks between its picture and a nearly transparent one", async () => {
  const host = await trayHost();
  const opacity = async () => {
    const [[width, height, points]] = await host.read<[[number, number, Buffer]]>("IconPixmap");
    expect(points).toHaveLength(width * height * 4);
    // Each point takes four bytes with its opacity first, so every fourth byte from 0 counts.
    return Math.max(...points.filter((_, at) => at % 4 === 0));
  };
  expect(await opacity()).toBe(255);
  tray.blink(true);
  // Fading turns an opacity of 255 into 255 >> 2 = 63. The first change comes after 500 ms.
  await vi.waitFor(async () => expect(await opacity()).toBeLessThan(128), 5000);
  tray.blink(false);
  // Holds at once, without a wait for the next blink, because switching off restores the normal
  // picture in the same call.
  expect(await opacity()).toBe(255);
  expect(host.changes()).toBeGreaterThan(1);
});
