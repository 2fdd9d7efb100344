/** The window in which a screen or a window is chosen for sharing. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { CallbackName } from "../src/bridge/callSpec.ts";
import { hasKeys, open, pageOf, theWindow } from "./childWindows.ts";
import { askToClose, listWindows } from "./desktop.ts";
import { heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { foreignWindow } from "./foreignWindow.ts";
import { click, press } from "./input.ts";
import { type Situation, signedIn } from "./situations.ts";

const TITLE = "屏幕共享选择";
const NASTY = "<img src=x onerror=alert(1)>";
const CHANNEL: CallbackName = "ipc_callback_chosen";
const [RED, GREEN] = ["#ff0000", "#00ff00"];

async function picker({ app, page }: Situation, cbChannel = CHANNEL): Promise<Page> {
  await listen(page, cbChannel);
  await open(page, "showScreenSelect", { param: { cbChannel, callbackParams: 7 } });
  await theWindow(TITLE);
  return pageOf(app, TITLE);
}

/** The colour in the middle of the preview with this name. */
async function shownFor(page: Page, name: string): Promise<string | undefined> {
  const picture = page.getByRole("option", { name, exact: true }).locator("img");
  return picture.evaluate(async (image: HTMLImageElement) => {
    await image.decode();
    const canvas = new OffscreenCanvas(1, 1).getContext("2d")!;
    canvas.drawImage(image, -image.naturalWidth / 2, -image.naturalHeight / 2);
    const colour = canvas.getImageData(0, 0, 1, 1).data.slice(0, 3);
    return `#${[...colour].map((part) => part.toString(16).padStart(2, "0")).join("")}`;
  });
}

test("covered, minimised and nameless windows show their content, and the choice is answered once", async () => {
  const situation = await signedIn();
  const bounds = { x: 100, y: 100, width: 1000, height: 700 };
  await foreignWindow({ title: NASTY, colour: 0xff0000, bounds });
  const small = await foreignWindow({ title: "small", colour: 0x0000ff, icon: 0x00ff00, bounds });
  await theWindow("small");
  await small.minimize();
  const nameless = await foreignWindow({ colour: 0xffffff, bounds: { ...bounds, width: 1500 } });
  await eventually(async () => expect((await listWindows()).map(({ id }) => id)).toContain(nameless.id));

  const page = await picker(situation);
  await page.getByRole("option", { name: "屏幕 1" }).locator("img").waitFor();
  expect(await shownFor(page, NASTY)).toBe(RED);
  expect(await shownFor(page, "small")).toBe(GREEN);
  const names = await page.getByRole("option").allInnerTexts();
  expect(names).not.toContain(TITLE);
  expect(names).toHaveLength((await listWindows()).length); // the list has the screen, but not this window
  expect(await page.getByRole("button", { name: "确定" }).isDisabled()).toBe(true);

  await hasKeys(page);
  await press("ArrowRight", "ArrowRight", "ArrowLeft", "Enter");
  await eventually(async () => expect((await listWindows()).map(({ title }) => title)).not.toContain(TITLE));
  const [first, ...others] = await heard(situation.page, CHANNEL);
  expect(first).toMatchObject([{ data: { type: "screen", index: 0, id: "screen:1:0" } }]);
  expect(others).toEqual([[{ data: null, callbackParams: 7 }]]); // the answer is sent exactly once
});

test("a screen picker that is replaced or closed answers that nothing was chosen", async () => {
  const situation = await signedIn();
  const { page } = situation;
  await picker(situation);
  const again = await picker(situation, "ipc_callback_later");
  const nothing = [{ data: null, callbackParams: 7 }];
  await eventually(async () => expect(await heard(page, CHANNEL)).toEqual([nothing]));
  await again.getByRole("option", { name: "屏幕 1" }).click();
  await askToClose((await theWindow(TITLE)).id);
  await eventually(async () => expect(await heard(page, "ipc_callback_later")).toEqual([nothing]));
});

test("one of forty windows can be chosen while their pictures are still loading", async () => {
  const situation = await signedIn();
  const bounds = { x: 0, y: 0, width: 1800, height: 900 };
  await Promise.all(
    Array.from({ length: 40 }, (_, at) => foreignWindow({ title: `window ${at}`, colour: at * 0x60504, bounds })),
  );
  await eventually(async () => expect((await listWindows()).length).toBeGreaterThan(40));
  const page = await picker(situation);
  const last = page.getByRole("option").last();
  await last.scrollIntoViewIfNeeded();
  const { x, y } = (await theWindow(TITLE)).bounds;
  const place = (await last.boundingBox())!;
  await click({ x: x + place.x + 20, y: y + place.y + 20 });
  await eventually(async () => expect(await last.getAttribute("aria-selected")).toBe("true"));
  await eventually(async () => expect(await page.locator("[role=option] img").count()).toBeGreaterThan(40));
});
