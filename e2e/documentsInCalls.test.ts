/** Presenting a document in a call. */
import { mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { drawPdf } from "../src/engine/testing/drawPdf.ts";
import type { App } from "./app.ts";
import { answer, button, call } from "./calling.ts";
import { createGroup, LIN, TOGETHER } from "./chatting.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { program } from "./programs.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

const folder = mkdtempSync(join(tmpdir(), "documents-"));

/** Chooses a file in the desktop's dialog. */
async function present(page: Page, name: string, content: string | Buffer): Promise<void> {
  const file = join(folder, name);
  writeFileSync(file, content);
  program("zenity", `echo ${file}`);
  await button(page, "文档演示").click();
}

const look = async (page: Page, name: string) => {
  if (process.env.LOOK) await page.screenshot({ path: `${process.env.LOOK}/${name}.png` });
};

/** Starts a call between Lin and Chen. Chen may be a client without windows. */
async function talking(app: App, chen: Asker): Promise<{ mine: Page; roomId: string }> {
  const mine = await call(app, { convId: TOGETHER, meetingType: 2 });
  const roomId = await eventually(async () => {
    const room = await ask(mine, "voip/getCurrentRoom");
    expect(room.code).toBe(0);
    return room.roomId!;
  });
  await ask(chen, "voip/enterVoipRoom", { roomId, reenter: false, deviceType: 64, isOpenVideo: false });
  return { mine, roomId };
}

const thumbnail = (page: Page, number: number) => page.getByRole("button", { name: `第${number}页`, exact: true });
const openPage = (page: Page) => page.locator("[aria-current=page]").getAttribute("aria-label");
const surfaceOf = (page: Page) => page.locator(".page canvas").last();

/** The positions of the outermost red points, as fractions of the page. */
const drawn = (page: Page) =>
  surfaceOf(page).evaluate((element) => {
    const { width, height } = element as HTMLCanvasElement;
    const { data } = (element as HTMLCanvasElement).getContext("2d")!.getImageData(0, 0, width, height);
    let [left, right, top] = [width, -1, height];
    for (let place = 0; place < width * height; place++) {
      if (data[4 * place + 3] === 0) continue;
      const [x, y] = [place % width, Math.floor(place / width)];
      [left, right] = [Math.min(left, x), Math.max(right, x)];
      top = Math.min(top, y);
    }
    return right < 0 ? undefined : { left: left / width, right: right / width, top: top / height };
  });

test("somebody who joins late sees the open page and follows it, and drawn lines fade at the right place", async () => {
  const { app } = await signedIn();
  const chen = await signedInBeside(app, "chenzhiyuan");
  const { mine, roomId } = await talking(app, chen.page);
  await present(mine, "计划.pdf", drawPdf(30));
  await thumbnail(mine, 15).click();
  await look(mine, "presenter");

  const theirs = await call(chen.app, { roomId, roomType: 2 });
  await eventually(async () => expect(await openPage(theirs)).toBe("第15页"));
  await theirs.getByRole("timer").filter({ hasText: "林晓雨正在演示-计划.pdf" }).waitFor();
  // The pointer is moved to the area around the document, because the test library would scroll the document itself.
  const turnOn = async (page: Page) => {
    await page.locator(".area").hover();
    await page.mouse.wheel(0, 500);
  };
  await eventually(async () => {
    await turnOn(theirs);
    expect(await theirs.getByText("仅支持演示人翻页").count()).toBeGreaterThan(0);
  });
  await eventually(async () => {
    await turnOn(mine);
    expect(await openPage(theirs)).toBe("第16页");
  });
  await theirs.locator(".area").evaluate((area) => area.scrollTo(0, area.scrollHeight));
  await thumbnail(mine, 30).click();
  await eventually(async () => expect(await openPage(theirs)).toBe("第30页"));
  expect(await theirs.locator(".area").evaluate((area) => area.scrollTop)).toBe(0);

  await mine.getByRole("button", { name: "缩小" }).click();
  await mine.getByText("75%").waitFor();
  await theirs.getByRole("button", { name: "标注" }).click();
  await theirs.getByRole("button", { name: "标注", pressed: true }).waitFor();
  // While the page is still loading, it may move below the pointer. Then the line is drawn again.
  await eventually(async () => {
    await theirs.mouse.up();
    await theirs.locator(".area").evaluate((area) => area.scrollTo(0, 0));
    const { x, y, width, height } = (await surfaceOf(theirs).boundingBox())!;
    await theirs.mouse.move(x + width / 4, y + height / 10);
    await theirs.mouse.down();
    await theirs.mouse.move(x + width / 2, y + height / 5, { steps: 3 });
    await vi.waitFor(async () => {
      const { left, right, top } = (await drawn(mine))!;
      expect(left).toBeCloseTo(0.25, 2);
      expect(right).toBeCloseTo(0.5, 2);
      expect(top).toBeCloseTo(0.1, 2);
    }, 5000);
  });
  await look(theirs, "viewer");
  await theirs.mouse.up();
  for (const page of [mine, theirs]) await eventually(async () => expect(await drawn(page)).toBeUndefined());

  await mine.getByRole("button", { name: "停止演示" }).click();
  await theirs.getByRole("timer").filter({ hasText: "计划.pdf" }).waitFor({ state: "detached" });
  await chen.app.quit();
});

test("a cancelled document is shown to nobody, and one that cannot be read says so", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const { mine } = await talking(app, chen);
  const stop = mine.getByRole("button", { name: "停止演示" });

  await present(mine, "long.pdf", Buffer.alloc(100 * 2 ** 20));
  await mine.getByText("文档上传中…").waitFor();
  await mine.waitForFunction(() => innerWidth > 1200);
  await look(mine, "uploading");
  await stop.click();
  await stop.waitFor({ state: "detached" });
  await eventually(() => expect(readdirSync(join(app.dataDir, "shared_documents"))).toEqual([]));

  await present(mine, "broken.pdf", "nothing");
  await mine.getByText("打开文件失败").waitFor();
  await look(mine, "broken");
  await mine.getByRole("button", { name: "确定" }).click();
  await stop.waitFor({ state: "detached" });
  expect(chen.heard("voip/docShareStarted")).toEqual([]);
});

test("somebody else's screen sharing cancels a document that is still uploading, and no tiles overlap", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const userIds = Array.from({ length: 8 }, (_, index) => String(Number(LIN) + index) as UserId);
  const convId = await createGroup(page, "评审", userIds);
  const mine = await call(app, { convId, meetingType: 3, userIds, isMulti: true });
  await answer(chen);
  await present(mine, "long.pdf", Buffer.alloc(100 * 2 ** 20));
  await mine.getByText("文档上传中…").waitFor();

  await ask(chen, "voip/startShareDesktop", { appName: "" });
  await mine.getByRole("timer").getByText("陈志远正在演示").waitFor();
  await eventually(() => expect(readdirSync(join(app.dataDir, "shared_documents"))).toEqual([]));
  const tiles = await mine.getByRole("listitem").evaluateAll((all) => all.map((tile) => tile.getBoundingClientRect()));
  expect(tiles).toHaveLength(userIds.length);
  for (const [index, { top }] of tiles.slice(1).entries()) expect(top).toBeGreaterThanOrEqual(tiles[index]!.bottom);
  await look(mine, "beside a screen");

  await ask(chen, "voip/endShareDesktop");
  await button(mine, "文档演示").and(mine.locator(":enabled")).waitFor();
  expect(await mine.getByRole("button", { name: "停止演示" }).count()).toBe(0);
});
