import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { Variant } from "dbus-native";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { startVirtualDisplay, type VirtualDisplay } from "../scripts/virtualDisplay.ts";
import type { Bounds, Point } from "../src/bridge/geometry.ts";
import { type App, WITH_RESERVE } from "./app.ts";
import { startBus } from "./bus.ts";
import { messages, openChat, say, TOGETHER } from "./chatting.ts";
import { hasKeys, open, pageOf, theWindow } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { listWindows, takeScreenshot } from "./desktop.ts";
import { onScreen } from "./dragTo.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { click, doubleClick, drag, movePointer, press } from "./input.ts";
import { connectMonitors } from "./monitors.ts";
import { program } from "./programs.ts";
import { signIn } from "./signIn.ts";
import { atSignIn, colleagueOf, signedIn } from "./situations.ts";
import { boxOf, compose } from "./writing.ts";

const screenshotButton = (page: Page) => page.getByRole("button", { name: /^截图/ });

/** Scroll bars do not count: their animations follow the list, not the time, and never end. */
const nothingMoves = (page: Page) =>
  page.waitForFunction(() => document.getAnimations().every(({ timeline }) => timeline !== document.timeline));

/** Starts a screenshot and returns the page that covers the screen. */
async function begin(app: App, page: Page): Promise<Page> {
  await screenshotButton(page).click();
  await theWindow("截图");
  return app.pages().find((page) => page.url().endsWith("#/capture"))!;
}

async function beginHidden(app: App, page: Page): Promise<void> {
  const beside = page.getByRole("toolbar").locator("span", { has: screenshotButton(page) });
  await beside.getByRole("button", { name: "更多" }).click();
  await choose(app, "隐藏当前窗口截图");
}

const isOver = () => eventually(async () => expect((await listWindows()).map(({ title }) => title)).toEqual(["Kelvo"]));

const picturesOf = ({ dataDir }: App) =>
  readdirSync(join(dataDir, "screen_shot"))
    .filter((name) => name.endsWith(".png"))
    .map((name) => join(dataDir, "screen_shot", name));

/** How many bytes of a picture's pixels differ from a part of another picture. */
async function difference(picture: string | Buffer, whole: string | Buffer, part: Bounds): Promise<number> {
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

/**
 * Opens a chat. The part of the window has faces and names. Times are hidden, because they change, and the text beside a
 * longer one is cut off earlier.
 */
async function inChat(options?: Parameters<typeof signedIn>[0]) {
  const { app, page } = await signedIn(options);
  await openChat(page, TOGETHER);
  await page.addStyleTag({ content: "[role=option] time { display: none }" });
  const { x, y } = (await theWindow("Kelvo")).bounds;
  // Only a click with the display's own pointer hides the browser's tooltip, which would lie over the part.
  await screenshotButton(page).evaluate((button) => button.removeAttribute("title"));
  await screenshotButton(page).hover();
  await nothingMoves(page);
  return { app, page, part: { x: x + 70, y: y + 70, width: 170, height: 300 } };
}

const select = (part: Bounds) => drag(part, { x: part.x + part.width, y: part.y + part.height });
const tool = (capture: Page, name: string) => capture.getByRole("button", { name, exact: true });
/** The text on the picture that takes the keys. */
const openText = (capture: Page) => capture.locator("[contenteditable=plaintext-only]:focus");

/** The distance from the top to the line that is made unreadable. */
const COVERED = 30;

/** Uses each tool once: shapes, the mosaic over a line, and a text that is written with an input method. */
async function drawAll(capture: Page, { x, y }: Bounds): Promise<void> {
  for (const [at, name] of ["矩形", "椭圆", "箭头", "画笔"].entries()) {
    await tool(capture, name).click();
    await drag({ x: x + 8 + 40 * at, y: y + 160 }, { x: x + 38 + 40 * at, y: y + 190 });
  }
  await tool(capture, "马赛克").click();
  await drag({ x: x + 25, y: y + COVERED + 5 }, { x: x + 145, y: y + COVERED + 5 });
  await tool(capture, "文字").click();
  await click({ x: x + 85, y: y + 250 });
  await openText(capture).waitFor();
  const word = await compose(capture, "zhongwen");
  await word.press("Enter");
  await word.press("Escape");
  await word.finish("中文");
  await capture.getByText("中文", { exact: true }).waitFor();
}

test("every drawing tool can be undone, and covered text is unreadable in the saved file", async () => {
  const { app, page, part } = await inChat();
  const before = join(app.dataDir, "before.png");
  await takeScreenshot(before);
  let capture = await begin(app, page);
  await select(part);
  await drawAll(capture, part);
  if (process.env.LOOK) await takeScreenshot(`${process.env.LOOK}/screenshot.png`);
  await tool(capture, "完成").click();
  await isOver();
  await boxOf(page).locator("img").waitFor();
  expect(await clipboardAs("image/png")).toMatch(/^.PNG/);
  const [drawn] = picturesOf(app);
  const { data } = await sharp(drawn).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  const colourAt = (x: number, y: number) => data.readUIntBE((y * part.width + x) * 3, 3);
  for (let left = 30; left < 140; left += 10) {
    const colours = Array.from({ length: 100 }, (_, at) => colourAt(left + (at % 10), COVERED + Math.floor(at / 10)));
    expect(new Set(colours).size).toBe(1);
  }
  const isRed = (x: number, y: number) => colourAt(x, y) === 0xff2600;
  for (const [left, top] of [...[5, 45, 85, 125].map((x) => [x, 155] as const), [65, 235] as const]) {
    const inside = Array.from({ length: 1600 }, (_, at) => isRed(left + (at % 40), top + Math.floor(at / 40)));
    expect(inside).toContain(true);
  }
  const search = page.getByPlaceholder("搜索").first();
  await search.click({ button: "middle" }); // as people paste into a terminal
  await expect.poll(() => search.inputValue()).toBe(drawn);
  await search.fill("");
  rmSync(drawn!);

  await screenshotButton(page).hover();
  await nothingMoves(page);
  capture = await begin(app, page);
  await select(part);
  await drawAll(capture, part);
  const beside = { x: part.x + 150, y: part.y + 285 };
  await click(beside); // finishes the text
  const moved = { x: part.x + 95, y: part.y + 230 };
  await drag({ x: part.x + 85, y: part.y + 250 }, moved);
  await doubleClick(moved);
  await openText(capture).waitFor();
  await press("ArrowLeft");
  await capture.getByRole("radio", { name: "蓝色" }).click();
  await openText(capture).waitFor(); // so that the person writes on
  await press("s");
  await capture.getByText("中s文", { exact: true }).waitFor();
  const size = capture.getByRole("combobox", { name: "字号" });
  await size.click();
  await capture.getByRole("option", { name: "26" }).waitFor();
  await press("Escape"); // closes the list alone
  await openText(capture).waitFor();
  for (const written of ["中st文", "中stt文"]) {
    await size.click();
    await capture.getByRole("option", { name: "26" }).click(); // the second time it is chosen already
    await openText(capture).waitFor();
    await press("t");
    await capture.getByText(written, { exact: true }).waitFor();
  }
  await click(beside);
  while (await tool(capture, "撤销").isEnabled()) await press("Control+z");
  await tool(capture, "完成").click();
  await isOver();
  expect(await difference(picturesOf(app)[0]!, before, part)).toBe(0);
});

test("a text near an edge stands whole inside the picture, and can be dragged from where it is seen", async () => {
  const { app, page, part } = await inChat();
  const capture = await begin(app, page);
  await select(part);
  await tool(capture, "文字").click();
  const texts = capture.getByText("edges", { exact: true });
  for (const [at, x] of [85, 4, 166].entries()) {
    await click({ x: part.x + x, y: part.y + 50 + 70 * at });
    await openText(capture).waitFor();
    await press(..."edges");
    await texts.nth(at).waitFor();
    await click({ x: part.x + 85, y: part.y + 285 }); // finishes the text
  }
  const boxes = await Promise.all([0, 1, 2].map(async (at) => (await texts.nth(at).boundingBox())!));
  const [middle, left] = boxes as [Bounds, Bounds];
  for (const { x, width, height } of boxes) {
    expect([width, height]).toEqual([middle.width, middle.height]);
    expect(x).toBeGreaterThanOrEqual(part.x);
    expect(x + width).toBeLessThanOrEqual(part.x + part.width);
  }
  const place = { x: left.x + left.width / 2, y: left.y + left.height / 2 };
  await drag(place, { x: place.x + 40, y: place.y });
  await expect.poll(async () => (await texts.nth(1).boundingBox())!.x).toBeCloseTo(left.x + 40, 0);
  await press("Escape");
  await isOver();
});

test("Escape cancels a screenshot and shows the hidden window again; one that cannot be saved stays open", async () => {
  const { app, page, part } = await inChat();
  await beginHidden(app, page);
  await eventually(async () => expect(await listWindows()).toEqual([]));
  await press("Escape"); // pressed before there is anything to see
  await isOver();

  await beginHidden(app, page);
  await theWindow("截图");
  expect((await listWindows()).map(({ title }) => title)).toEqual(["截图"]);
  await press("Escape");
  await isOver();

  await hasKeys(await begin(app, page));
  await press("Alt+s"); // leads to the search field behind the picture
  await hasKeys(page);
  await press("Escape");
  await isOver();

  const file = join(app.dataDir, "missing", "part.png");
  program("zenity", "sleep 1; exit 1"); // as if the person cancelled the dialog
  const capture = await begin(app, page);
  await select(part);
  await tool(capture, "保存").click();
  await eventually(async () => expect((await listWindows()).map(({ title }) => title)).not.toContain("截图"));
  await theWindow("截图");
  program("zenity", `echo ${file}`);
  await tool(capture, "保存").click();
  await capture.getByText("保存失败，请重试").waitFor();
  await theWindow("截图");
  mkdirSync(dirname(file));
  await tool(capture, "保存").click();
  await eventually(() => expect(existsSync(file)).toBe(true));
  await isOver();
  expect(await sharp(file).metadata()).toMatchObject({ width: part.width, height: part.height });
  expect(await boxOf(page).locator("img").count()).toBe(0);

  rmSync(file);
  program("zenity", `case "$*" in *--save*) echo ${file};; *) exec sleep 60;; esac`);
  await page.getByRole("button", { name: "图片" }).click(); // its dialog stays open
  const next = await begin(app, page);
  await select(part);
  await tool(next, "保存").click();
  await eventually(() => expect(existsSync(file)).toBe(true));
  await isOver();
});

test("whoever asks for a screenshot again because nothing has come yet gets it, in front of what they write then", async () => {
  const { app, page, part } = await inChat(WITH_RESERVE);
  await boxOf(page).click();
  const capture = await eventually(() => {
    const waiting = app.pages().find((page) => page.url().endsWith("#/capture"));
    if (!waiting) throw new Error("No window waits for a screenshot");
    return waiting;
  });
  await capture.evaluate((busyMs) => {
    setTimeout(() => {
      const until = performance.now() + busyMs;
      while (performance.now() < until);
    });
  }, 3000);
  const scissors = await onScreen(screenshotButton(page));
  await click(scissors);
  await sleep(1000); // or it would be a double click
  await click(scissors);
  await hasKeys(capture);
  await select(part);
  await doubleClick({ x: part.x + 80, y: part.y + 80 });
  await press(..."xyz");
  await isOver();
  await eventually(async () => expect(await boxOf(page).innerHTML()).toMatch(/<img.*xyz/s));
});

test("a discussion keeps its name, and has what was written while it was hidden for a screenshot", async () => {
  const { app, page } = await inChat();
  const chen = await colleagueOf(app);
  await open(page, "showMiniChat", { param: { x: 100, y: 100, currentId: TOGETHER, docId: "1" } });
  const discussion = await pageOf(app, "陈志远(Zhiyuan Chen)");
  await beginHidden(app, discussion);
  await theWindow("截图");
  await say(chen, "while it is hidden");
  await messages(page).filter({ hasText: "while it is hidden" }).waitFor();
  await press("Escape");
  await theWindow("陈志远(Zhiyuan Chen)");
  await messages(discussion).filter({ hasText: "while it is hidden" }).waitFor();
});

test("quick strokes, slips of the pointer and changed colours give the picture that was drawn", async () => {
  const { app, page, part } = await inChat();
  const slip = ({ x, y }: Point) => drag({ x, y }, { x: x + 2, y: y + 1 });
  const start = { x: part.x + 20, y: part.y + 30 };
  /** Returns the colours of the picture. */
  const finish = async (capture: Page) => {
    await tool(capture, "完成").click();
    await isOver();
    const [drawn] = picturesOf(app);
    const { data, info } = await sharp(drawn).removeAlpha().raw().toBuffer({ resolveWithObject: true });
    expect(info).toMatchObject({ width: part.width, height: part.height });
    rmSync(drawn!);
    return new Set(Array.from({ length: data.length / 3 }, (_, at) => data.readUIntBE(at * 3, 3)));
  };
  const rounds = ["画笔", "矩形", "椭圆", "箭头", "马赛克"];
  for (const name of rounds) {
    const capture = await begin(app, page);
    await slip({ x: 900, y: 300 });
    await select(part);
    await tool(capture, name).click();
    for (const x of [100, 120]) await drag(start, { x: part.x + x, y: part.y + 60 });
    if (name !== "马赛克") await capture.getByRole("radio", { name: "绿色" }).click();
    await drag(start, { x: part.x + 60, y: part.y + 200 });
    const colours = await finish(capture);
    const isColoured = name !== "马赛克";
    expect([name, colours.has(0xff2600), colours.has(0x61ed00)]).toEqual([name, isColoured, isColoured]);
  }

  const dotted = await begin(app, page);
  await select(part);
  await tool(dotted, "矩形").click();
  await slip(start); // draws nothing that could be undone
  await tool(dotted, "画笔").click();
  await click({ x: start.x + 60, y: start.y });
  await tool(dotted, "撤销").click();
  await expect.poll(() => tool(dotted, "撤销").isEnabled()).toBe(false);
  await doubleClick({ x: start.x + 90, y: start.y }); // two dots, and not the end
  expect(await finish(dotted)).toContain(0xff2600);

  const before = join(app.dataDir, "before.png");
  await screenshotButton(page).hover();
  await nothingMoves(page);
  await takeScreenshot(before);
  const capture = await begin(app, page);
  await select(part);
  await tool(capture, "箭头").click();
  await doubleClick(start, 2);
  await isOver();
  expect(await difference(picturesOf(app)[0]!, before, part)).toBe(0);
  rmSync(picturesOf(app)[0]!);

  await begin(app, page);
  await slip({ x: 500, y: 300 });
  await doubleClick({ x: 900, y: 300 }, 2);
  await isOver();
  expect(await sharp(picturesOf(app)[0]).metadata()).toMatchObject({ width: 1920, height: 1080 });
});

test("a screenshot from a full-screen window shows the screen inside it, and cancelling keeps the window", async () => {
  const { app, page } = await inChat();
  // Only on this system a full-screen window has a screen of its own.
  await page.evaluate(() => Object.defineProperty(navigator, "platform", { value: "MacIntel" }));
  await page.evaluate(() => ipcInvoke("invoke_current_window", "maximize"));
  await eventually(async () => expect((await theWindow("Kelvo")).bounds).toMatchObject({ x: 0, y: 0, width: 1920 }));
  const part = { x: 300, y: 200, width: 200, height: 100 };
  const begin = async () => {
    await screenshotButton(page).click();
    await page.locator("[data-takes-escape] canvas").first().waitFor();
    await select(part);
    await tool(page, "完成").last().waitFor();
  };
  await begin();
  await press("Escape");
  await tool(page, "完成").waitFor({ state: "detached" });
  expect((await listWindows()).map(({ title }) => title)).toEqual(["Kelvo"]);

  await begin();
  await tool(page, "保存").click();
  await boxOf(page).locator("img").waitFor();
  const [file] = picturesOf(app);
  expect(await sharp(file).metadata()).toMatchObject({ width: part.width, height: part.height });
  expect(await page.locator("[data-takes-escape]").count()).toBe(0);
});

test("when a client is killed during a screenshot, no window and no picture stays", async () => {
  const { app, part } = await inChat();
  await eventually(async () => {
    await press("Shift+Alt+a"); // works in every program
    expect((await listWindows()).map(({ title }) => title)).toContain("截图");
  });
  await select(part);
  await app.kill();
  await eventually(async () => expect(await listWindows()).toEqual([]));
  expect(existsSync(join(app.dataDir, "screen_shot"))).toBe(false);
});

test("where programs cannot read the screen, the desktop takes the screenshot, or the person is told", async () => {
  const bus = await startBus();
  const folder = mkdtempSync(join(tmpdir(), "runtime-"));
  onTestFinished(async () => {
    await bus.stop();
    rmSync(folder, { recursive: true });
  });
  const { app, page, part } = await inChat({
    env: { ...bus.env, XDG_RUNTIME_DIR: folder, XDG_SESSION_TYPE: "wayland" },
  });
  await screenshotButton(page).click();
  await page.getByText("当前桌面不允许截图").waitFor();

  const taken = join(folder, "the screen.png");
  const request = "/org/freedesktop/portal/desktop/request/1";
  const byPortal = (_parent: string, { interactive }: Record<string, Variant>): ["o", string] => {
    const results = { uri: new Variant("s", pathToFileURL(taken).href) };
    bus.signal(request, "org.freedesktop.portal.Request.Response", "ua{sv}", interactive?.value ? 2 : 0, results);
    return ["o", request];
  };
  const services = {
    "org.freedesktop.portal.Desktop": { "org.freedesktop.portal.Screenshot.Screenshot": byPortal },
    "org.ukui.KWin": { "org.ukui.kwin.Screenshot.screenshotFullscreen": (): ["s", string] => ["s", taken] },
  };
  for (const [name, methods] of Object.entries(services)) {
    await bus.serve(name, methods);
    await takeScreenshot(taken);
    const before = readFileSync(taken);
    const capture = await begin(app, page);
    await select(part);
    await tool(capture, "完成").click();
    await isOver();
    // The folder may contain other files.
    expect(readdirSync(folder).filter((name) => name.endsWith(".png"))).toEqual([]);
    expect(await difference(picturesOf(app).sort().at(-1)!, before, part)).toBe(0);
  }
  await app.quit();
});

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
    ["1", { left: [LEFT, RIGHT, LEFT], right: [RIGHT, LEFT, LEFT], below: [BELOW, LEFT, BELOW] }],
    ["2", { right: [RIGHT, LEFT, LEFT], below: [BELOW, LEFT, BELOW] }],
  ] as const)("the chosen part equals the screen in every pixel at scale %s", async (scale, layouts) => {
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
    for (const [name, [primary, second, used]] of Object.entries(layouts)) {
      await unplugAll();
      await monitors.plugIn("first", primary, true);
      await monitors.plugIn("second", second);
      const factor = Number(scale);
      const cornerOf = ({ x, y }: Bounds) => ({ x: x / factor, y: y / factor });
      await eventually(async () => {
        const { bounds } = await page.evaluate(() => ipcInvoke("get_screen_primarydisplay"));
        expect(bounds).toMatchObject(cornerOf(primary));
      });
      await page.evaluate(
        ({ x, y }) => ipcInvoke("invoke_current_window", { setPosition: [x + 30, y + 20] }),
        cornerOf(used),
      );
      const place = { x: used.x + 30 * factor, y: used.y + 20 * factor };
      await eventually(async () => expect((await theWindow("Kelvo")).bounds).toMatchObject(place));

      const part = { x: used.x + 101, y: used.y + 33, width: 171, height: 401 };
      await movePointer({ x: used.x + 5, y: used.y + 5 });
      const look = async (moment: string) => {
        await screenshotButton(page).hover(); // the pointer must not change how the button looks
        await nothingMoves(page);
        const shown = join(app.dataDir, `${name} ${moment}.png`);
        await takeScreenshot(shown);
        return shown;
      };
      // If the list of conversations has changed in the meantime, the picture is taken again.
      const [file, before] = await eventually(async () => {
        const before = await look("before");
        const capture = await begin(app, page);
        await select(part);
        await capture.getByRole("button", { name: "完成" }).click();
        await isOver();
        const [file] = picturesOf(app);
        const { x: left, y: top, width, height } = part;
        const after = await sharp(await look("after"))
          .extract({ left, top, width, height })
          .png()
          .toBuffer();
        if ((await difference(after, before, part)) === 0) return [file!, before] as const;
        rmSync(file!);
        throw new Error("The screen has changed");
      });
      expect(await difference(file, before, part)).toBe(0);
      rmSync(file);
    }

    // A double click takes the whole screen. The picture has every pixel of the display.
    await movePointer(BELOW);
    await begin(app, page);
    await doubleClick({ x: BELOW.x + 500, y: BELOW.y + 500 });
    await isOver();
    expect(await sharp(picturesOf(app)[0]).metadata()).toMatchObject({ width: 1920, height: 1080 });
    await app.quit();
  });
});
