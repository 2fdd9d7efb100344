/** A person controls the computer of a colleague, who uses another display. */
import { execFileSync } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { App } from "./app.ts";
import { openChat, TOGETHER } from "./chatting.ts";
import { hasKeys } from "./childWindows.ts";
import { type DesktopWindow, isAnythingHeld, isOnAllWorkspaces, listWindows } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { foreignWindow } from "./foreignWindow.ts";
import { holdingClicks, press } from "./input.ts";
import { button } from "./signIn.ts";
import { type Situation, signedIn, signedInElsewhere } from "./situations.ts";
import { textIn } from "./writing.ts";

const SCREEN = { width: 1280, height: 800 };

/** The window that contains this text, without the main window. */
const windowWith = (app: App, words: string): Promise<Page> =>
  eventually(async () => {
    for (const page of app.pages()) if (page !== app.mainPage() && (await page.getByText(words).count())) return page;
    throw new Error(`No window says ${words}`);
  });

/** Lin asks to control Chen's computer, and Chen agrees. */
async function linControlsChen() {
  const lin = await signedIn();
  const chen = await signedInElsewhere(lin.app, "chenzhiyuan", `${SCREEN.width}x${SCREEN.height}`);
  await openChat(lin.page, TOGETHER);
  await button(lin.page, "远程协助").click();
  await button(await windowWith(chen.app, "正在请求远程控制你的电脑"), "接 受").click();
  const controller = await windowWith(lin.app, "结束");
  const picture = controller.locator("canvas:not(.empty)");
  await picture.waitFor();

  /** The position in Lin's window that shows this point of Chen's screen. */
  async function placeOf(x: number, y: number) {
    const shown = (await picture.boundingBox())!;
    const along = (at: number, whole: number, length: number) => ((at + 0.5) / whole) * length;
    return {
      x: shown.x + along(x, SCREEN.width, shown.width),
      y: shown.y + along(y, SCREEN.height, shown.height),
    };
  }
  return {
    lin,
    chen,
    controller,
    async clickAt(x: number, y: number) {
      const place = await placeOf(x, y);
      await controller.mouse.click(place.x, place.y);
    },
    /** Lin holds a button and a key. */
    async holdSomething() {
      const place = await placeOf(640, 790);
      await controller.mouse.move(place.x, place.y);
      await controller.mouse.down();
      await controller.keyboard.down("Control");
      await eventually(async () => expect(await chen.there(isAnythingHeld)).toBe(true));
    },
  };
}

const isFree = async ({ page }: Situation) =>
  eventually(async () => {
    expect(await page.getByText("按下“Shift+ESC”键").count()).toBe(0);
    expect(await ask(page, "voip/getCurrentRoom")).toMatchObject({ code: 1 });
  });

test("clicks, text and keys work in the programs of the other computer until Shift+Esc is pressed there", async () => {
  const { lin, chen, controller, clickAt } = await linControlsChen();
  const field = chen.page.getByPlaceholder("搜索");
  const place = await field.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return { x: screenX + left + width / 2, y: screenY + top + height / 2 };
  });
  await chen.there(() =>
    holdingClicks(async () => {
      await clickAt(place.x, place.y);
      await eventually(async () => expect(await isAnythingHeld()).toBe(true));
      for (const key of ["Shift+A", "b", "1", "Shift+Digit1"]) await controller.keyboard.press(key);
      await sleep(300); // keys that did not wait for the click would arrive in this time
    }),
  );
  await eventually(async () => expect(await field.inputValue()).toBe("Ab1!"));
  for (const keys of ["Control+a", "Control+c", "ArrowRight", "Control+v"]) await controller.keyboard.press(keys);
  await eventually(async () => expect(await field.inputValue()).toBe("Ab1!Ab1!"));
  await chen.there(async () => execFileSync("setxkbmap", ["de"]));
  await controller.keyboard.press("z");
  await eventually(async () => expect(await field.inputValue()).toBe("Ab1!Ab1!z"));

  const bounds = { x: 0, y: 0, ...SCREEN };
  const { pointed } = await chen.there(() => foreignWindow({ colour: 0xff, bounds, isBare: true }));
  const [right, bottom] = [SCREEN.width - 1, SCREEN.height - 1];
  const corners = [
    [0, 0],
    [right, 0],
    [right, bottom],
    [0, bottom],
  ] as const;
  for (const [x, y] of corners) await clickAt(x, y);
  const hit = () => pointed.filter(({ what }) => what === "down").map(({ x, y }) => [x, y]);
  await eventually(() => expect(hit()).toEqual(corners));

  await chen.there(() => press("Shift+Escape"));
  for (const person of [lin, chen]) await isFree(person);
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
  await eventually(async () => expect(await chen.there(listWindows)).toHaveLength(1));
});

test("whoever types on the other computer while that is taken back writes nothing into the chat behind", async () => {
  const { lin, chen, controller } = await linControlsChen();
  await hasKeys(controller);
  await press("a");
  await button(await windowWith(chen.app, "正在远程控制你的电脑"), "结束").click();
  let hasEnded = false;
  const ended = isFree(lin).then(() => {
    hasEnded = true;
  });
  while (!hasEnded) await press("a");
  await ended;
  await press(..."aaaaaaaaaa");
  await hasKeys(lin.page);
  expect(await textIn(lin.page)).toBe("");
});

test("when the controlling client is killed, all held keys are released and the bar closes", async () => {
  const { lin, chen, holdSomething } = await linControlsChen();
  await holdSomething();
  await lin.app.kill();
  await eventually(async () => expect(await chen.there(isAnythingHeld)).toBe(false));
  await isFree(chen);
  await eventually(async () => expect(await chen.there(listWindows)).toHaveLength(1));
});

test("when the controlled client is killed, its held keys are released and the other window closes", async () => {
  const { lin, chen, holdSomething } = await linControlsChen();
  await holdSomething();
  await chen.app.kill();
  await eventually(async () => expect(await chen.there(isAnythingHeld)).toBe(false));
  await isFree(lin);
  await eventually(async () => expect(await listWindows()).toHaveLength(1));
});

test("remote control is impossible without the bar that shows it", async () => {
  const { lin, chen, clickAt } = await linControlsChen();
  const { pointed } = await chen.there(() =>
    foreignWindow({ colour: 0xff, bounds: { x: 0, y: 700, width: 1280, height: 100 }, isBare: true }),
  );
  await clickAt(640, 790);
  await eventually(() => expect(pointed.length).toBeGreaterThan(0));
  const bar = await chen.there(() => eventually(async () => (await listWindows()).find(isBar)!.id));
  expect(await chen.there(() => isOnAllWorkspaces(bar))).toBe(true);

  const page = await windowWith(chen.app, "正在远程控制你的电脑");
  const hasDied = page.waitForEvent("crash");
  page.goto("chrome://crash").catch(() => {});
  await hasDied;
  pointed.length = 0;
  await clickAt(640, 790).catch(() => {}); // the window may have closed already
  for (const person of [lin, chen]) await isFree(person);
  expect(pointed).toEqual([]);
});

const isBar = ({ bounds }: DesktopWindow) => bounds.height === 40;
