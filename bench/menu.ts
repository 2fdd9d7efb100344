/*
 * Opens the menu of one message again and again and times each opening by a pixel read from the
 * display, so painting is included. A first, untimed opening gives access to the menu's page,
 * which gets a style sheet in the marking colour. Each round then polls one pixel until that
 * colour appears and closes the menu again.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { messages, openChat, say, TOGETHER } from "../e2e/chatting.ts";
import { movePointer, press } from "../e2e/input.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { openScreen } from "./parts/screen.ts";
import { timeFigures } from "./parts/times.ts";

const ROUNDS = 20;
/** A colour that nothing else on the display has. */
const MARK = 0x12ab34;

/** The time from the right click on a message to its painted menu. */
export default async function menu(): Promise<Figure[]> {
  const { app, page } = await startAs("linxiaoyu");
  await openChat(page, TOGETHER);
  await say(page, "改到四点");
  const message = messages(page).getByText("改到四点", { exact: true });
  const { x, y } = (await message.boundingBox())!;
  const window = await page.evaluate(() => ({ x: screenX, y: screenY }));
  // Menus open at the display's pointer, so it is moved there.
  const pointer = { x: Math.round(window.x + x + 10), y: Math.round(window.y + y + 10) };
  await movePointer(pointer);
  await message.click({ button: "right" });
  await colour(app.pages().find((shown) => shown.url().includes("/menu.html"))!);
  await press("Escape");

  const { colourAt, close } = await openScreen();
  const isShown = async () => (await colourAt({ x: pointer.x + 40, y: pointer.y + 20 })) === MARK;
  const times: number[] = [];
  // With 20 rounds this runs 21 times, because timeFigures lists the first time apart from the
  // others.
  for (let round = 0; round <= ROUNDS; round++) {
    const start = performance.now();
    page.mouse.click(x + 10, y + 10, { button: "right" });
    while (!(await isShown())) await new Promise(setImmediate);
    times.push(performance.now() - start);
    await press("Escape");
    // The old menu has to be gone from the display, or the next round would find its colour at
    // once and measure nothing.
    while (await isShown()) await sleep(10);
  }
  close();
  await app.quit();
  return timeFigures(times);
}

const colour = (page: Page) =>
  page.evaluate((mark) => {
    const sheet = new CSSStyleSheet();
    // Transparent text keeps a letter from covering the pixel that is read.
    sheet.replaceSync(
      `[role=menu], [role=menu] * { background: #${mark.toString(16)} !important; color: transparent !important }`,
    );
    document.adoptedStyleSheets.push(sheet);
  }, MARK);
