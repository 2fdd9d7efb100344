import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import en_US from "../i18n/files/lang/en_US.json" with { type: "json" };
import zh_CN from "../i18n/files/lang/zh_CN.json" with { type: "json" };
import zh_HK from "../i18n/files/lang/zh_HK.json" with { type: "json" };
import { customizationConfig } from "../src/common/customizationConfig.ts";
import { startClient } from "../src/engine/testing/client.ts";
import { engineStore } from "../src/main/settingsDocument.ts";
import { type App, organisationIn, startApp } from "./app.ts";
import { open, theWindow } from "./childWindows.ts";
import { isMenuShown, listWindows } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { menuOf } from "./frame.ts";
import { movePointer, press } from "./input.ts";

const tables = { en_US, zh_HK, zh_CN };

const languages = ["en_US", "zh_HK", "zh_CN"] as const;

/** Starts the client of somebody who has chosen this language. */
async function startIn(language: (typeof languages)[number]): Promise<App> {
  const dataDir = mkdtempSync(join(tmpdir(), "kelvo-"));
  const engine = await startClient(dataDir, organisationIn(dataDir));
  const settings = { lastLoginUserId: "7", 7: { langSetting: language } };
  await engineStore(engine.ask).write(JSON.stringify(settings));
  await engine.stop();
  return startApp({ dataDir });
}

test.each(languages)("start page, menus and window titles are in %s", async (language) => {
  const app = await startIn(language);
  const page = app.mainPage();

  const table = tables[language];
  const { appName, appTypeWithCorp } = customizationConfig[language];
  const filled = (text: string) => [appName, appTypeWithCorp].map((a) => text.replace("{a}", a));
  const known = [appName, ...Object.values(table).flatMap(filled)];
  const foreign = (texts: (string | null)[]) => texts.filter((text) => text && !known.includes(text));

  await page.getByRole("heading", { name: table.设置服务器 }).waitFor();
  const hints = await page.locator("[title]").evaluateAll((all) => all.map((one) => one.getAttribute("title")));
  expect(hints).toContain(table.关闭);
  expect(foreign([...(await page.locator("body").innerText()).split("\n"), ...hints])).toEqual([]);

  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_current_window", "isFocused"))).toBe(true),
  );
  await movePointer({ x: 990, y: 490 }); // where submenus appear, which a resting pointer must not disturb
  await press("F10");
  await eventually(async () => expect(await isMenuShown()).toBe(true));
  const menu = await menuOf(app);
  await menu.getByRole("menuitem", { name: table.帮助 }).waitFor();
  for (const item of [table.网络设置, table.撤销, table.帮助与反馈]) {
    await press("ArrowDown", "ArrowRight");
    await menu.getByRole("menuitem", { name: item }).waitFor();
    const lines = (await menu.locator("body").innerText()).split("\n");
    expect(foreign(lines.filter((line) => !line.startsWith("Ctrl+")))).toEqual([]);
    await press("ArrowLeft");
  }
  await press("Escape");

  await open(page, "showHistoryWin");
  await theWindow(table.消息管理器);
});

test.each(languages)("each screenshot shows the screen at the first request in %s", async (language) => {
  const page = (await startIn(language)).mainPage();
  const title = tables[language].截图;
  for (let times = 0; times < 3; times++) {
    await page.evaluate(() => ipcSend("SCREENSHOT::START", "usual"));
    await theWindow(title);
    await press("Escape");
    await eventually(async () => expect((await listWindows()).map((window) => window.title)).not.toContain(title));
  }
});
