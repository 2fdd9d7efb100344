import { renameSync } from "node:fs";
import jsqr from "jsqr";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, onTestFinished, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { newBrowser } from "../src/engine/testing/webBrowser.ts";
import { organisationIn } from "./app.ts";
import { startBus } from "./bus.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { startNoticeService } from "./noticeService.ts";
import { listeningBrowser } from "./programs.ts";
import { button, chooseMethod, frameOf, PASSWORD, signOut } from "./signIn.ts";
import { atSignIn } from "./situations.ts";
import { traces } from "./traces.ts";

/** Reads the code from a picture of the window, as a phone does. */
function readCode(page: Page): Promise<string> {
  return eventually(async () => {
    const { data, info } = await sharp(await page.screenshot())
      .ensureAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true });
    const found = jsqr(new Uint8ClampedArray(data), info.width, info.height);
    if (!found) throw new Error("No code is shown");
    return found.data;
  });
}

test("a phone signs its owner in by scanning a code, and the next time without one", async () => {
  const { app, page } = await atSignIn();
  await ask(page, "debug/OpenDebugMode", { open_debug: true });
  await chooseMethod(page, "扫码登录");
  const phone = newBrowser();
  const lost = await readCode(page);
  const organisation = organisationIn(app.dataDir);
  renameSync(organisation, `${organisation}.away`);
  await page.getByText("网络连接错误，请检查网络").waitFor();
  renameSync(`${organisation}.away`, organisation);
  const first = await readCode(page);
  expect(first).not.toBe(lost);
  const form = await phone.open(first);
  const choice = await phone.open(form.at, { account: "linxiaoyu", password: PASSWORD });
  await page.getByText("请在手机上确认登录").waitFor();
  await phone.open(choice.at, { decision: "refuse" });
  const second = await readCode(page);
  expect(second).not.toBe(first);
  await phone.open((await phone.open(second)).at, { decision: "allow" });
  await frameOf(page, "林晓雨").waitFor();

  await signOut(page);
  await button(page, "登录").waitFor();
  await button(page, "登录").click();
  await page.getByText("请在手机上确认登录").waitFor();
  const asked = (await ask(page, "debug/lastNotice")).data.url!;
  await phone.open((await phone.open(asked)).at, { decision: "allow" });
  await frameOf(page, "林晓雨").waitFor();

  await app.quit();
  const secrets = [lost, first, second, asked].map((address) => new URL(address).searchParams.get("ask")!);
  expect(secrets.filter((secret) => traces(app).includes(secret))).toEqual([]);
});

test("whoever has confirmed is shown until the frame opens; if it cannot, the reason and a new code are", async () => {
  const { page } = await atSignIn();
  await chooseMethod(page, "扫码登录");
  const code = await readCode(page);
  const phone = newBrowser();
  const form = await phone.open(code);
  const choice = await phone.open(form.at, { account: "linxiaoyu", password: PASSWORD });
  await page.getByText("请在手机上确认登录").waitFor();
  await ask(page, "debug/disturb", { command: "profile/getUser", code: 1, delayMs: 1000, times: 1 });
  await phone.open(choice.at, { decision: "allow" });
  await button(page, "登录中...").waitFor();
  await page.getByRole("heading", { name: "林晓雨" }).waitFor();
  await page.getByText("无法读取你的资料，请重新登录").waitFor();
  const next = await readCode(page);
  expect(next).not.toBe(code);
  await phone.open((await phone.open(next)).at, { decision: "allow" });
  await frameOf(page, "林晓雨").waitFor();
});

test("a sign-in by phone that nobody looks at sends one notice, which leads to the newest code and goes with it", async () => {
  const opened = listeningBrowser();
  const bus = await startBus();
  onTestFinished(bus.stop);
  const notices = await startNoticeService(bus);
  const { app, page } = await atSignIn({ env: bus.env });
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => change.run`UPDATE policies SET value = '2' WHERE key = 'loginCodeSeconds'`);
  organisation.close();
  await chooseMethod(page, "扫码登录");
  await eventually(() => expect(notices.standing()).toHaveLength(1));
  await page.evaluate(() => ipcInvoke("invoke_main_window", "minimize"));
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isFocused"))).toBe(false),
  );
  const [count, codes] = [notices.count(), new Set<string>()];
  await eventually(async () => {
    codes.add((await ask(page, "debug/lastNotice")).data.url!);
    expect(codes.size).toBe(3);
  });
  expect(notices.count()).toBe(count);

  notices.click("Kelvo");
  await eventually(() => expect(opened()).not.toBe(""));
  expect([...codes][0]).not.toBe(opened());
  await eventually(() => expect(notices.standing()).toHaveLength(1)); // for the next code
  await page.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
  await chooseMethod(page, "帐号登录");
  await eventually(() => expect(notices.standing()).toEqual([]));
  await app.quit();
});
