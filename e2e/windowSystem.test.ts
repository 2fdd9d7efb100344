import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import type { XClient } from "x11";
import { WindowSystem } from "../src/shell/windowSystem.ts";
import { focusedWindow, listWindows, windowsByHeight } from "./desktop.ts";
import { connect } from "./display.ts";
import { foreignWindow } from "./foreignWindow.ts";

const ignore = () => {};

/** Opens a window as the browser does, but the window manager has missed the request to show it. */
async function openUnseen(browser: XClient, root: number, system: WindowSystem): Promise<number> {
  const id = browser.AllocID();
  const taken = system.newWindows.expect(() => true);
  browser.CreateWindow(id, root, 0, 0, 300, 200, 0, 0, 0, 0, {});
  const properties: [name: string, type: string, format: 8 | 32, value: string | number[]][] = [
    ["WM_CLASS", "STRING", 8, "browser\0Browser\0"],
    ["_NET_WM_PID", "CARDINAL", 32, [process.pid]],
    ["_MOTIF_WM_HINTS", "_MOTIF_WM_HINTS", 32, [2, 0, 1, 0, 0]],
  ];
  for (const [name, type, format, value] of properties) {
    const [property, kind] = await Promise.all([name, type].map((name) => atom(browser, name)));
    browser.ChangeProperty(0, id, property!, kind!, format, value);
  }
  expect(await taken).toBe(id);
  return id;
}

const atom = (client: XClient, name: string) =>
  new Promise<number>((resolve) => client.InternAtom(false, name, (_, found) => resolve(found)));

const isSeen = (client: XClient, window: number) =>
  new Promise<boolean>((resolve) => client.GetWindowAttributes(window, (_, found) => resolve(found?.mapState === 2)));

async function connectSystem(browser: XClient): Promise<WindowSystem> {
  const events = { changed: ignore, focused: ignore, displaysChanged: ignore, screenSaved: ignore };
  const system = await WindowSystem.connect(events);
  onTestFinished(() => {
    system.close();
    browser.terminate();
  });
  return system;
}

test("a window is visible where it is put or shown, even if the window manager has ignored it before", async () => {
  const { client, screen } = await connect();
  const root = screen[0]!.root;
  const system = await connectSystem(client);

  const page = await openUnseen(client, root, system);
  const home = client.AllocID();
  client.CreateWindow(home, root, 0, 0, 300, 200, 0, 0, 0, 0, { overrideRedirect: 1 });
  client.MapWindow(home);
  expect(await isSeen(client, page)).toBe(false);
  system.putInto(page, home);
  await expect.poll(() => isSeen(client, page)).toBe(true);

  const own = await openUnseen(client, root, system);
  system.show(own, "inactive");
  await expect.poll(async () => (await listWindows()).map(({ id }) => id)).toContain(own);
});

test("a window that opens late takes its owner neither behind other programs nor over the one in which somebody writes", async () => {
  const { client, screen } = await connect();
  const root = screen[0]!.root;
  const system = await connectSystem(client);
  const other = await foreignWindow({ colour: 0x224422, bounds: { x: 0, y: 0, width: 500, height: 500 } });
  const main = await openUnseen(client, root, system);
  system.show(main, "active");
  await expect.poll(focusedWindow).toBe(main);

  const late = await openUnseen(client, root, system);
  system.standAbove(late, main);
  system.show(late, "behind");
  await expect.poll(windowsByHeight).toContain(late);
  await sleep(300);
  expect(await windowsByHeight()).toEqual([other.id, main, late]);
  expect(await focusedWindow()).toBe(main);

  const written = await foreignWindow({ colour: 0x224422, bounds: { x: 0, y: 0, width: 500, height: 500 } });
  await expect.poll(focusedWindow).toBe(written.id);
  const later = await openUnseen(client, root, system);
  system.standAbove(later, main);
  system.show(later, "behind");
  await expect.poll(windowsByHeight).toContain(later);
  await sleep(300);
  expect(await windowsByHeight()).toEqual([other.id, main, late, later, written.id]);
  expect(await focusedWindow()).toBe(written.id);
});
