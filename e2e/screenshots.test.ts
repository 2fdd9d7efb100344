import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { startVirtualDisplay, type VirtualDisplay } from "../scripts/virtualDisplay.ts";
import type { Bounds } from "../src/bridge/geometry.ts";
import type { App } from "./app.ts";
import { openChat, TOGETHER } from "./chatting.ts";
import { theWindow } from "./childWindows.ts";
import { listWindows, takeScreenshot } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { drag } from "./input.ts";
import { connectMonitors } from "./monitors.ts";
import { signIn } from "./signIn.ts";
import { atSignIn } from "./situations.ts";

const screenshotButton = (page: Page) => page.getByRole("button", { name: /^截图/ });

const nothingMoves = (page: Page) => page.waitForFunction(() => document.getAnimations().length === 0);

/** The page that covers the screen, once it does. */
async function begin(app: App, page: Page): Promise<Page> {
  await screenshotButton(page).click();
  await theWindow("截图");
  return app.pages().find((page) => page.url().endsWith("#/capture"))!;
}

const isOver = () => eventually(async () => expect((await listWindows()).map(({ title }) => title)).toEqual(["Kelvo"]));

const picturesOf = ({ dataDir }: App) =>
  readdirSync(join(dataDir, "screen_shot"))
    .filter((name) => name.endsWith(".png"))
    .map((name) => join(dataDir, "screen_shot", name));

/** Of how many bytes of its pixels a picture differs from a part of another one. */
async function difference(picture: string, whole: string, part: Bounds): Promise<number> {
  const { x: left, y: top, ...size } = part;
  const [found, expected] = await Promise.all([
    sharp(picture).removeAlpha().raw().toBuffer({ resolveWithObject: true }),
    sharp(whole)
      .extract({ left, top, ...size })
      .removeAlpha()
      .raw()
      .toBuffer(),
  ]);
  expect(found.info).toMatchObject(size);
  return found.data.filter((value, at) => value !== expected[at]).length;
}

describe("on several displays", () => {
  const [LEFT, RIGHT, BELOW] = [
    { x: 0, y: 0, width: 1920, height: 1080 },
    { x: 1920, y: 0, width: 1920, height: 1080 },
    { x: 0, y: 1080, width: 1920, height: 1080 },
  ] as const;
  let display: VirtualDisplay;

  beforeAll(async () => {
    display = await startVirtualDisplay("3840x2160");
    vi.stubEnv("DISPLAY", display.name);
  });
  afterAll(async () => {
    vi.unstubAllEnvs();
    await display.stop();
  });

  test.each([
    ["1", { left: [LEFT, RIGHT], right: [RIGHT, LEFT], below: [BELOW, LEFT] }],
    ["2", { right: [RIGHT, LEFT], below: [BELOW, LEFT] }],
  ] as const)("what is chosen equals the screen, pixel for pixel, at scale %s", async (scale, layouts) => {
    const { app, page } = await atSignIn({ env: { DISPLAY: display.name, GDK_SCALE: scale } });
    await signIn(page, "linxiaoyu");
    await openChat(page, TOGETHER);
    const monitors = await connectMonitors();
    const unplugAll = async () => {
      await monitors.unplug("second");
      await monitors.unplug("first");
    };
    onTestFinished(async () => {
      await unplugAll();
      monitors.close();
    });
    for (const [name, [primary, second]] of Object.entries(layouts)) {
      await unplugAll();
      await monitors.plugIn("first", primary, true);
      await monitors.plugIn("second", second);
      const factor = Number(scale);
      const corner = { x: primary.x / factor, y: primary.y / factor };
      await eventually(async () => {
        const { bounds } = await page.evaluate(() => ipcInvoke("get_screen_primarydisplay"));
        expect(bounds).toMatchObject(corner);
      });
      await page.evaluate(({ x, y }) => ipcInvoke("invoke_current_window", { setPosition: [x + 30, y + 20] }), corner);
      const place = { x: primary.x + 30 * factor, y: primary.y + 20 * factor };
      await eventually(async () => expect((await theWindow("Kelvo")).bounds).toMatchObject(place));

      await screenshotButton(page).hover(); // nothing else looks different below the pointer
      await nothingMoves(page);
      const before = join(app.dataDir, `${name}.png`);
      await takeScreenshot(before);
      const capture = await begin(app, page);
      const part = { x: primary.x + 101, y: primary.y + 33, width: 333, height: 401 };
      await drag(part, { x: part.x + part.width, y: part.y + part.height });
      await capture.getByRole("button", { name: "完成" }).click();
      await isOver();
      const [file] = picturesOf(app);
      expect(await difference(file!, before, part)).toBe(0);
      rmSync(file!);
    }
    await app.quit();
  });
});
