/** Past messages beside the open chat. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Bounds } from "../src/bridge/geometry.ts";
import type { ConversationId } from "../src/bridge/ids.ts";
import { openChat, TOGETHER } from "./chatting.ts";
import { eventually } from "./eventually.ts";
import { signedIn } from "./situations.ts";
import { boxOf } from "./writing.ts";

const PROJECT = "R:10000000000000000000" as ConversationId;
const BAR = 360;

const bar = (page: Page) => page.getByRole("complementary", { name: "消息记录" });
const order = (page: Page, name: "maximize" | "unmaximize" | Partial<Bounds>) =>
  page.evaluate(
    (spec) => ipcInvoke("invoke_current_window", typeof spec === "string" ? spec : { setBounds: [spec] }),
    name,
  );
const boundsOf = (page: Page) =>
  page.evaluate(() => ipcInvoke("invoke_current_window", "getBounds")) as Promise<Bounds>;

test("the window is wider for as long as the bar is there, whatever happens meanwhile", async () => {
  const { page } = await signedIn();
  const { x, width } = await boundsOf(page);
  const isWide = (expected: number) =>
    eventually(async () => {
      expect((await boundsOf(page)).width).toBe(expected);
      expect(await page.evaluate(() => innerWidth)).toBe(expected);
    });
  const screenWidth = await page.evaluate(() => screen.availWidth);
  await openChat(page, TOGETHER);
  await boxOf(page).waitFor();
  await page.keyboard.press("Alt+H");
  await bar(page).waitFor();
  await isWide(width + BAR);
  // The next start has no bar.
  await order(page, { y: 40 });
  await eventually(async () =>
    expect(await page.evaluate(() => ipcGetGlobalAttr("homeWinBounds"))).toMatchObject({ y: 40, width }),
  );
  await page.keyboard.press("Alt+H");
  await isWide(width);

  // Opened as a usual window, closed as one that fills the screen.
  await page.keyboard.press("Alt+H");
  await isWide(width + BAR);
  await order(page, "maximize");
  await isWide(screenWidth);
  await page.keyboard.press("Alt+H");
  await bar(page).waitFor({ state: "detached" });
  await order(page, "unmaximize");
  await isWide(width);

  // And the other way round. Another chat closes it.
  await order(page, "maximize");
  await isWide(screenWidth);
  await page.keyboard.press("Alt+H");
  await bar(page).waitFor();
  await order(page, "unmaximize");
  await isWide(width + BAR);
  await openChat(page, PROJECT);
  await bar(page).waitFor({ state: "detached" });
  await isWide(width);

  // In the place of the members, and aside where the screen ends.
  await order(page, { x: screenWidth - width });
  const members = (await page.getByRole("complementary", { name: "群成员" }).boundingBox())!.width;
  await page.getByRole("button", { name: "打开消息记录" }).click();
  await isWide(width + BAR - members);
  expect((await boundsOf(page)).x).toBe(screenWidth - width - BAR + members);
  await page.getByRole("button", { name: "关闭消息记录" }).click();
  await isWide(width);
  expect((await boundsOf(page)).x).toBe(screenWidth - width);
  await order(page, { x });
});
