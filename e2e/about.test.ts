import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { App } from "./app.ts";
import { messages, openChat } from "./chatting.ts";
import { open } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { menuOf } from "./frame.ts";
import { listeningBrowser, program } from "./programs.ts";
import { button } from "./signIn.ts";
import { atSignIn, signedIn } from "./situations.ts";

async function openAbout(app: App): Promise<Page> {
  await open(app.mainPage(), "showAboutWin");
  return eventually(async () => {
    for (const page of app.pages()) if (await page.getByText("发送日志").isVisible()) return page;
    throw new Error("The window is not there");
  });
}

async function sendLogs(app: App, about: Page, where: string) {
  await button(about, "发送日志").click();
  const menu = await eventually(() => menuOf(app));
  await menu.getByRole("menuitem", { name: where, exact: true }).click();
}

test("the about window shows the installed and the newest version, and links to the organisation's pages", async () => {
  const { app, page } = await signedIn();
  const opened = listeningBrowser();
  const about = await openAbout(app);
  const { version } = JSON.parse(readFileSync("package.json", "utf8"));
  await about.getByText(version).waitFor();
  await button(about, "检查更新").click();
  await button(about, "版本更新(已是最新)").waitFor();
  await button(about, "进入官网").click();
  const { url } = (await ask(page, "setting/getAdminConfigUrl", { suffix: "/" })).data!;
  await eventually(() => expect(opened().replace(/[\w-]{36}\//, "")).toBe(url));
});

test("packed logs can be sent to one's own file chat or saved in a folder", async () => {
  const { app, page } = await signedIn();
  const about = await openAbout(app);
  await sendLogs(app, about, "发送给文件传输助手");
  await about.getByText("已发送").waitFor();
  await openChat(page, "FILEASSIST");
  await messages(page)
    .filter({ hasText: /LOG_.*\.zip/ })
    .waitFor();

  const copy = join(mkdtempSync(join(tmpdir(), "kelvo-logs-")), "logs.zip");
  program("zenity", `echo ${copy}`);
  await sendLogs(app, about, "下载到本地");
  await about.getByText("保存成功").waitFor();
  expect(readFileSync(copy).subarray(0, 2).toString()).toBe("PK");
});

test("before a sign-in the logs can only be saved", async () => {
  const { app } = await atSignIn();
  const about = await openAbout(app);
  await button(about, "发送日志").click();
  const menu = await eventually(() => menuOf(app));
  await menu.getByRole("menuitem", { name: "下载到本地" }).waitFor();
  expect(await menu.getByRole("menuitem").count()).toBe(1);
});
