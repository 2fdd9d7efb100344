/** Sharing a screen in a call. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { answer, button, call, callWindow } from "./calling.ts";
import { CHEN, createGroup, field, LIN, openChat, TOGETHER, ZHOU } from "./chatting.ts";
import { ask } from "./engine.ts";
import { invitationIn } from "./invitations.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

const sizeOf = (page: Page) => page.evaluate(() => `${innerWidth} x ${innerHeight}`);

/** The brightness at this place of the shared screen, from 0 (black) to 255. */
const brightnessAt = (viewer: Page, place: { x: number; y: number }) =>
  viewer.getByRole("img", { name: "屏幕演示" }).evaluate((picture, { x, y }) => {
    const canvas = picture as HTMLCanvasElement;
    const scale = canvas.width / screen.width;
    const [red = 0, green = 0, blue = 0] = canvas
      .getContext("2d")!
      .getImageData(Math.round(x * scale), Math.round(y * scale), 1, 1).data;
    return (red + green + blue) / 3;
  }, place);

test("somebody who joins late sees the shared screen, and afterwards the call continues as before", async () => {
  const { app, page } = await signedIn();
  // Any window may have this title, which is also the browser's name for the screen. It must not be shared instead.
  await page.evaluate(() => Object.assign(document, { title: "Entire screen" }));
  const zhou = await colleagueOf(app, "zhouruotong");
  const { app: chen, page: chenPage } = await signedInBeside(app, "chenzhiyuan");
  const convId = await createGroup(page, "演示");
  const mine = await call(app, { convId, meetingType: 3, userIds: [LIN, CHEN, ZHOU], isMulti: true });
  const roomId = await answer(zhou);
  await mine.getByRole("button", { name: "置顶" }).click();
  await button(mine, "屏幕演示").and(mine.locator(":enabled")).click();
  await expect.poll(() => sizeOf(mine)).toBe("174 x 143");
  await expect.poll(() => mine.evaluate(() => screenY)).toBe(0); // it would cover what is presented

  await ask(chenPage, "voip/enterVoipRoom", { roomId, reenter: false, deviceType: 64, isOpenVideo: false });
  const other = await call(chen, { roomId, roomType: 3, isMulti: true });
  await other.getByRole("timer").getByText("林晓雨正在演示").waitFor();
  await expect.poll(() => sizeOf(other)).toBe("1300 x 834");
  expect(await button(other, "屏幕演示").isDisabled()).toBe(true);
  expect(await ask(chenPage, "voip/startShareDesktop", { appName: "" })).toMatchObject({ code: 1 });

  await openChat(page, TOGETHER);
  await page.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
  const line = (await field(page).locator("p").boundingBox())!;
  const window = await page.evaluate(() => ipcInvokeSync("get_current_window_bounds"));
  const place = { x: window.x + line.x + 20, y: window.y + line.y + line.height / 2 };
  await expect.poll(() => brightnessAt(other, place)).toBeGreaterThan(200);
  await field(page).fill("████████");
  await expect.poll(() => brightnessAt(other, place)).toBeLessThan(100);

  await mine.getByRole("button", { name: "停止演示" }).click();
  for (const window of [mine, other]) await expect.poll(() => sizeOf(window)).toBe("540 x 650");
  await button(other, "屏幕演示").and(other.locator(":enabled")).waitFor();
  await mine.getByRole("button", { name: "取消置顶", pressed: true }).waitFor();
});

const fill = async (page: Page) => {
  await page.locator(".bar").getByRole("button", { name: "最大化" }).click();
  await expect.poll(() => sizeOf(page)).toBe("1920 x 1080");
};

test("a window that fills the screen still gets the size for a presentation, and that for the call afterwards", async () => {
  const { app } = await signedIn();
  const { app: chen } = await signedInBeside(app, "chenzhiyuan");
  const mine = await call(app, { convId: TOGETHER, meetingType: 2 });
  await (await invitationIn(chen)).getByRole("button", { name: "接听", exact: true }).click();
  const theirs = await callWindow(chen);
  await button(mine, "屏幕演示").and(mine.locator(":enabled")).waitFor();
  await fill(mine);
  await button(mine, "屏幕演示").click();
  await expect.poll(() => sizeOf(theirs)).toBe("1300 x 834");
  await expect.poll(() => sizeOf(mine)).toBe("174 x 143");
  await fill(theirs);
  await mine.getByRole("button", { name: "停止演示" }).first().click();
  for (const window of [mine, theirs]) {
    await expect.poll(() => sizeOf(window)).toBe("360 x 642");
    await fill(window);
    await window.locator(".bar").getByRole("button", { name: "还原" }).click();
    await expect.poll(() => sizeOf(window)).toBe("360 x 642");
  }
});
