import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { ContentType } from "../src/common/codes/message.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import { type App, organisationIn, pressLast } from "./app.ts";
import { CHEN, LIN, TOGETHER } from "./chatting.ts";
import { hasKeys, pageOf, theWindow, titles } from "./childWindows.ts";
import { isMenuShown } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { press } from "./input.ts";
import { program } from "./programs.ts";
import { boxOf, textIn } from "./writing.ts";
import { draw, picture, read, shows, type Written } from "./written.ts";

const VIEWER = "图片预览";

async function viewerOf(app: App): Promise<Page> {
  await theWindow(VIEWER);
  return pageOf(app, VIEWER);
}

const pictureIn = (viewer: Page) => viewer.locator("main img");
const showsPicture = (viewer: Page, name: string) => viewer.getByRole("img", { name, exact: true }).waitFor();

const png = async (width: number, height: number, background = "teal") =>
  draw(width, height, background).png().toBuffer();

const video: Written = () => ({
  contentType: ContentType.VIDEO,
  videoId: "",
  url: "",
  previewImgUrl: "",
  name: "a.mp4",
  path: "",
  videoDuration: 5,
  videoWidth: 320,
  videoHeight: 180,
  size: 1000,
});

test("holding an arrow key shows one picture after the other and leaves videos out", async () => {
  const written: Written[] = [];
  for (let number = 1; number <= 40; number++) {
    const name = `${number}.png`;
    written.push(...Array<Written>(number === 20 ? 30 : 1).fill(video));
    written.push(picture(name, await png(100 + number, 60), { width: 100 + number, height: 60 }));
  }
  const { app, cards } = await read(written);
  await cards.at(-1)!.dblclick();
  const viewer = await viewerOf(app);
  await showsPicture(viewer, "40.png");
  // As often as the display repeats a key that is held.
  for (let step = 0; step < 39; step++) await viewer.keyboard.down("ArrowLeft");
  await viewer.keyboard.up("ArrowLeft");
  await showsPicture(viewer, "1.png");
  expect(await pictureIn(viewer).evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(101);
  // Another picture of the chat opens in the same window.
  await cards.at(-3)!.dblclick();
  await showsPicture(viewer, "39.png");
  const end = viewer.getByText("已是最后一张");
  while (!(await end.isVisible())) await viewer.keyboard.down("ArrowRight");
  await viewer.keyboard.up("ArrowRight");
  await showsPicture(viewer, "40.png");
  expect(await pictureIn(viewer).evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(140);

  const next = viewer.getByRole("button", { name: "下一张" });
  expect(await next.isDisabled()).toBe(true);
  const organisation = openOrganisation(organisationIn(app.dataDir));
  const latest = picture("41.png", await png(141, 60), { width: 141, height: 60 });
  organisation.commit((change) => {
    post(change, { room: roomOf(TOGETHER, LIN), sender: CHEN, content: latest(change), session: undefined });
  });
  organisation.close();
  await next.click();
  await showsPicture(viewer, "41.png");
});

test("a picture keeps its proportions when zoomed, dragged, turned and shown in its own size", async () => {
  const { app, cards } = await read([picture("wide.png", await png(900, 600), { width: 900, height: 600 })]);
  await cards[0]!.dblclick();
  const viewer = await viewerOf(app);
  await showsPicture(viewer, "wide.png");
  const seen = async () => (await pictureIn(viewer).boundingBox())!;
  const size = async () => {
    const { width, height } = await seen();
    return [Math.round(width), Math.round(height)];
  };
  await eventually(async () => expect(await size()).toEqual([900, 600]));

  const [wheel, middle] = [(by: number) => viewer.mouse.wheel(0, by), { x: 450, y: 300 }];
  await viewer.mouse.move(middle.x, middle.y);
  await wheel(-100);
  await viewer.getByText("120%").waitFor();
  expect(await size()).toEqual([1080, 720]);
  const before = await seen();
  await viewer.mouse.down();
  await viewer.mouse.move(middle.x + 40, middle.y + 30);
  expect(await seen()).toMatchObject({ x: before.x + 40, y: before.y + 30 });
  // The picture cannot be moved further than the edge of the window.
  await viewer.mouse.move(middle.x + 400, middle.y + 250);
  expect(await seen()).toMatchObject({ x: 0, y: 36 });
  await viewer.mouse.up();

  await viewer.getByRole("button", { name: "旋转" }).click();
  await eventually(async () => expect(await size()).toEqual([400, 600]));
  await viewer.getByRole("button", { name: "按实际大小显示" }).click();
  // The picture is as large as the screen allows.
  await eventually(async () => expect(await size()).toEqual([522, 783]));
  expect((await theWindow(VIEWER)).bounds).toMatchObject({ width: 522, height: 880 });
});

test("a picture of 20,000 by 20,000 pixels is shown, also if the message gives a smaller size", async () => {
  const { app, page, cards } = await read([picture("plan.png", await png(20_000, 20_000))]);
  await shows(cards[0]!, 600);
  await cards[0]!.dblclick();
  const viewer = await viewerOf(app);
  await showsPicture(viewer, "plan.png");
  expect(await pictureIn(viewer).evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(6000);
  await boxOf(page).fill("still there");
});

test("a clicked picture can be opened and closed by keyboard, until one writes from the first letter", async () => {
  const { app, page, cards } = await read([picture("a.png", await png(200, 50))]);
  await shows(cards[0]!, 200);
  await cards[0]!.click();
  for (const key of [" ", "Enter"]) {
    await hasKeys(page);
    await press(key);
    const viewer = await viewerOf(app);
    await showsPicture(viewer, "a.png");
    await hasKeys(viewer);
    await press("Escape");
    await eventually(async () => expect(await titles()).not.toContain(VIEWER));
  }
  // The text box has had the keys since the click, because an input method would miss the letter that leads there.
  await hasKeys(page);
  expect(await boxOf(page).evaluate((box) => box.matches(":focus"))).toBe(true);
  await press(..."ok");
  await eventually(async () => expect(await textIn(page)).toBe("ok"));
});

test("a picture can be copied, saved, kept and loaded again, and says if it is missing", async () => {
  const bytes = await png(200, 50);
  const { app, page, cards } = await read([picture("图 1.png", bytes), picture("gone.png", await png(100, 50, "red"))]);
  await shows(cards[0]!, 200);
  await shows(cards[1]!, 100);
  await cards[0]!.dblclick();
  const viewer = await viewerOf(app);
  await showsPicture(viewer, "图 1.png");
  const pick = async (label: string) => {
    await pictureIn(viewer).click({ button: "right" });
    await choose(app, label);
  };

  await pick("收藏");
  await viewer.getByText("已收藏").waitFor();
  await pick("添加到表情");
  await viewer.getByText("已添加").waitFor();
  await pick("复制");
  await pictureIn(viewer).click({ button: "right" });
  await eventually(async () => expect(await isMenuShown()).toBe(true));
  await press("Escape");
  await eventually(async () => expect(await isMenuShown()).toBe(false));

  const file = fileOf(page, cards[0]!);
  rmSync(await file);
  const saved = join(app.dataDir, "saved.png");
  program("zenity", `echo ${saved}`);
  await pick("保存");
  await eventually(() => expect(readFileSync(saved)).toEqual(bytes));
  program("zenity", "echo /nowhere/a.png");
  await viewer.getByRole("button", { name: "保存" }).click();
  await viewer.getByText("保存失败，请重试").waitFor();

  rmSync(await fileOf(page, cards[1]!));
  await ask(page, "debug/disturb", { command: "message/downloadFile", code: 4 });
  await viewer.keyboard.press("ArrowRight");
  await viewer.getByText("图片无法显示").waitFor();
  await ask(page, "debug/disturb", { command: "message/downloadFile", times: 0 });
  await viewer.getByRole("button", { name: "重试" }).click();
  await showsPicture(viewer, "gone.png");
  await pressLast(viewer, "Escape");

  await boxOf(page).click();
  await page.keyboard.press("Control+v");
  await eventually(async () => {
    const pasted = boxOf(page).locator("img");
    expect(await pasted.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(200);
  });
});

async function fileOf(page: Page, card: Locator): Promise<string> {
  const address = new URL((await card.locator("img").getAttribute("src"))!, page.url());
  return decodeURIComponent(address.pathname.slice("/local".length));
}
