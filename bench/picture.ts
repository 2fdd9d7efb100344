import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { openChat, TOGETHER } from "../e2e/chatting.ts";
import { ask } from "../e2e/engine.ts";
import { startAs } from "../e2e/signIn.ts";
import type { Figure } from "../scripts/bench.ts";
import { WindowType } from "../src/common/windowConfig.ts";
import { drawPicture } from "../src/engine/message/drawing.ts";
import { waitingPage } from "./parts/pool.ts";
import { openScreen } from "./parts/screen.ts";
import { timeFigures } from "./parts/times.ts";

const ROUNDS = 20;
const [WIDTH, HEIGHT] = [1600, 1200];
/** A colour that nothing else on the display has. */
const MARK = 0x12ab34;
const AT_REST_AFTER_MS = 600;

/** The time from the double click on a picture to the same picture painted in its own window. */
export default async function picture(): Promise<Figure[]> {
  const { app, page } = await startAs("linxiaoyu");
  await openChat(page, TOGETHER);
  await sendPicture(page, `${app.dataDir}/people/picture.png`);
  const card = page.locator(".picture img").last();
  await card.waitFor();
  const { middle, colourAt, close } = await openScreen();
  // A place beside the card, where the main window shows its list of conversations.
  const place = { x: middle.x - 300, y: middle.y };
  const isShown = async () => (await colourAt(place)) === MARK;

  const times: number[] = [];
  for (let round = 0; round <= ROUNDS; round++) {
    await waitingPage(app);
    await sleep(AT_REST_AFTER_MS);
    const start = performance.now();
    card.dispatchEvent("dblclick");
    while (!(await isShown())) await sleep(1);
    times.push(performance.now() - start);
    await page.evaluate((type) => ipcInvoke("invoke_window_manager", { closeWin: [type] }), WindowType.imgPreview);
    while (await isShown()) await sleep(10);
  }
  close();
  await app.quit();
  return timeFigures(times);
}

/** Sends a picture of a landscape with a mark on its left half. */
async function sendPicture(page: Page, path: string): Promise<void> {
  const mark = {
    create: { width: WIDTH / 2, height: HEIGHT, channels: 3, background: `#${MARK.toString(16)}` },
  } as const;
  await sharp(drawPicture("bench", WIDTH, HEIGHT))
    .composite([{ input: mark, left: 0, top: 0 }])
    .toFile(path);
  const image = { path, width: WIDTH, height: HEIGHT };
  await ask(page, "message/sendMessage", { conversationId: TOGETHER, image });
}
