import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { WatermarkScene } from "../src/common/codes/organisation.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { organisationIn } from "./app.ts";
import { CHEN } from "./chatting.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { signIn } from "./signIn.ts";
import { atSignIn } from "./situations.ts";
import { draw, picture, read } from "./written.ts";

const ON = { IsOpenRoomWaterMark: true, isOpenContactWatermark: true, isOpenImageWatermark: true };

/** All watermarks that are visible in a page. */
const marksIn = (page: Page) =>
  page.locator(".watermark > div:visible").evaluateAll((marks) => marks.map((mark) => mark.style.backgroundImage));

test("chats, directory, pictures and cards have a watermark, which changes in all open windows", async () => {
  const { app, page, cards } = await read([picture("a.png", await draw().png().toBuffer())], {
    policies: { ...ON, customWaterMarkingWording: "机密" },
  });
  await eventually(async () => expect(await marksIn(page)).toHaveLength(2));
  await cards[0]!.dblclick();
  await theWindow("图片预览");
  const viewer = await pageOf(app, "图片预览");
  await open(page, "showProfileWin", {
    userInfo: { userId: CHEN, name: "陈志远" },
    title: "陈志远",
    isSelfForceSend: true,
    event: { screenX: 100, screenY: 100 },
  });
  await theWindow("陈志远");
  const card = await pageOf(app, "陈志远");
  const marks = async () => [...(await marksIn(page)), ...(await marksIn(viewer)), ...(await marksIn(card))];
  const [before] = await eventually(async () => {
    const found = await marks();
    expect([found.length, new Set(found).size]).toEqual([4, 1]);
    return found;
  });

  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => {
    change.run`UPDATE policies SET value = '"绝密"' WHERE key = 'customWaterMarkingWording'`;
    change.run`INSERT INTO switches VALUES ('watermarkScenes', ${String(WatermarkScene.OPEN_USER_AVATAR_WATERMARKING)})`;
  });
  organisation.close();
  await ask(page, "profile/syncCorpConfig");
  await eventually(async () => {
    const found = await marks();
    expect([found.length, new Set(found).size, found.includes(before!)]).toEqual([4, 1, false]);
  });
  await card.getByTitle("查看头像").click();
  await eventually(async () => expect(await marksIn(card)).toHaveLength(2));
  const files = readdirSync(join(app.dataDir, "WatermarkImg"));
  expect(files.map((name) => name.replace(/[0-9a-f]{64}/, "…"))).toEqual(Array(2).fill("watermarkimg_….png"));

  await page.getByRole("navigation").getByRole("button", { name: "通讯录" }).click();
  await page.getByText("收藏通讯录").click();
  await eventually(async () => expect(await marksIn(page)).toHaveLength(2));
});

test("a watermark whose picture cannot be stored is shown all the same", async () => {
  const { app, page } = await atSignIn({
    change: (organisation) =>
      organisation.commit((change) => change.run`UPDATE policies SET value = 'true' WHERE key = 'IsOpenRoomWaterMark'`),
  });
  writeFileSync(join(app.dataDir, "WatermarkImg"), "");
  await signIn(page, "linxiaoyu");
  await eventually(async () => expect(await marksIn(page)).toEqual([expect.stringContaining("data:image/png")]));
});
