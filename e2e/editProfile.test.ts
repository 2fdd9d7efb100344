import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { organisationIn } from "./app.ts";
import { LIN } from "./chatting.ts";
import { open, pageOf, titles } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { openSettings } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const TITLE = "编辑个人信息";

async function openProfile() {
  const { app, page: main } = await signedIn();
  await open(main, "showNoticeWin");
  const page = await pageOf(app, TITLE);
  await page.getByRole("button", { name: "保存" }).waitFor();
  return { app, main, page };
}

/** A photograph with 12 megapixels, a quarter of them red. */
async function photograph(): Promise<string> {
  const path = join(mkdtempSync(join(tmpdir(), "photograph-")), "DSC.jpg");
  const red = await sharp({ create: { width: 1000, height: 3000, channels: 3, background: "red" } })
    .png()
    .toBuffer();
  await sharp({ create: { width: 4000, height: 3000, channels: 3, background: "blue" } })
    .composite([{ input: red, left: 0, top: 0 }])
    .jpeg()
    .toFile(path);
  return path;
}

async function choosePicture(page: Page) {
  await page.getByRole("button", { name: "头像" }).click();
  const editor = page.getByRole("dialog");
  await editor.locator("[type=file]").setInputFiles(await photograph());
  await eventually(async () =>
    expect(await editor.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(4000),
  );
  return editor;
}

test("changed fields, a link and the chosen part of a photograph reach a colleague", async () => {
  const { app, page } = await openProfile();
  const colleague = await colleagueOf(app);
  const seen = async () => (await colleague.ask("profile/getUser", { userId: LIN })).data;
  const before = (await seen()).avatarUrl;

  const editor = await choosePicture(page);
  const frame = (await editor.locator(".frame").boundingBox())!;
  await page.mouse.move(frame.x + 20, frame.y + 100);
  await page.mouse.down();
  await page.mouse.move(frame.x + 190, frame.y + 100, { steps: 5 });
  await page.mouse.up();
  await editor.getByRole("button", { name: "保存" }).click();
  await eventually(async () => expect((await seen()).avatarUrl).not.toBe(before));
  const { avatarLocalPath } = (await colleague.ask("profile/getUserAvatar", { avatarUrl: (await seen()).avatarUrl }))
    .data;
  const { data, info } = await sharp(avatarLocalPath).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  const redUntil = Array.from({ length: info.width }, (_, x) => data[x * 3]! > 128).indexOf(false);
  expect(redUntil / info.width).toBeCloseTo(1 / 3, 2);

  await page.getByLabel("别名").fill("Lin-");
  const [reason, next] = [page.getByRole("alert"), page.getByRole("group", { name: "性别" })];
  const [{ y, height }, below] = [(await reason.boundingBox())!, (await next.boundingBox())!];
  expect(below.y).toBeGreaterThanOrEqual(y + height);
  await page.getByText(".-_ 和空格不能放在开头或结尾").waitFor();
  await page.getByLabel("别名").fill("Sherry-Lin");
  await page.getByLabel("办公地点").fill("B302");
  await page.getByRole("group", { name: "个人主页" }).getByRole("button").last().click();
  const link = page.getByRole("dialog");
  await link.getByLabel("标题").fill("主页");
  await link.getByLabel("点击后跳转的地址").fill("javascript:alert(1)");
  expect(await link.getByRole("button", { name: "完成" }).isDisabled()).toBe(true);
  await link.getByLabel("点击后跳转的地址").fill("https://lin.example");
  await link.getByRole("button", { name: "完成" }).click();
  await page.getByRole("button", { name: "保存" }).click();

  await eventually(async () => expect(await titles()).not.toContain(TITLE));
  const { englishName, customFields } = await seen();
  expect(englishName).toBe("Sherry-Lin");
  expect(customFields.map(({ value, urlInfo }) => value || urlInfo.url)).toEqual(
    expect.arrayContaining(["B302", "https://lin.example"]),
  );
});

test("Enter in a field saves the profile, and the open settings show it", async () => {
  const { app, page: main } = await signedIn();
  const settings = await openSettings(main);
  await settings.getByRole("button", { name: TITLE }).click();
  const page = await pageOf(app, TITLE);
  await page.getByLabel("别名").fill("Sherry");
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await titles()).not.toContain(TITLE));
  await settings.getByText("Sherry").waitFor();
});

test("a refused profile picture is replaced by the former one, and the person reads why", async () => {
  const { app, page } = await openProfile();
  const shown = () => page.getByRole("button", { name: "头像" }).locator("img").getAttribute("src");
  const before = await eventually(async () => (await shown()) ?? Promise.reject(new Error("no picture yet")));
  const editor = await choosePicture(page);
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => change.run`UPDATE policies SET value = '[9]' WHERE key = 'noEditDefaultFields'`);
  organisation.close();

  await editor.getByRole("button", { name: "保存" }).click();

  await page.getByText("你没有权限进行此操作").waitFor();
  expect(await shown()).toBe(before);
});

test("a new mobile number is bound by the code that is sent to it", async () => {
  const { main, page } = await openProfile();
  await page.getByRole("group", { name: "手机" }).getByRole("button").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByPlaceholder("手机号").fill("15499990777");
  await dialog.getByPlaceholder("验证码").fill("12x");
  await dialog.getByRole("button", { name: "确定" }).click();
  await dialog.locator("[role=alert] svg").waitFor();
  await dialog.getByRole("button", { name: "获取验证码" }).click();
  await dialog.getByText("秒后重新获取").waitFor();
  await dialog.getByRole("button", { name: "取消" }).click();
  await page.getByRole("group", { name: "手机" }).getByRole("button").click();
  await dialog.getByText("秒后重新获取").waitFor();
  await dialog.getByPlaceholder("手机号").fill("15499990777");
  const { text } = (await ask(main, "debug/lastNotice")).data;
  await dialog.getByPlaceholder("验证码").fill(/\d{6}/.exec(text.replace(/\+\d+ \d+/, ""))![0]);
  await dialog.getByRole("button", { name: "确定" }).click();

  await page.getByText("手机号更换成功").waitFor();
  await page.getByRole("group", { name: "手机" }).getByText("15499990777").waitFor();
});
