import { existsSync, mkdtempSync, readdirSync, readFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { offerUpdate } from "../scripts/offerUpdate.ts";
import { WindowType } from "../src/common/windowConfig.ts";
import { type App, organisationIn } from "./app.ts";
import { field, openChat, TOGETHER } from "./chatting.ts";
import { hasKeys, open } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { program } from "./programs.ts";
import { signIn } from "./signIn.ts";
import { atSignIn, signedIn } from "./situations.ts";
import { textIn } from "./writing.ts";

const content = Buffer.alloc(300_000, "kelvo");

/** Installs a program for packages. Returns a function that reads the package that it has received. */
function installer(outcome = "exit 0"): () => Buffer | undefined {
  const given = join(mkdtempSync(join(tmpdir(), "installer-")), "given");
  program("xdg-mime", "echo installer.desktop");
  program("xdg-open", `cp "$1" ${given}\n${outcome}`);
  return () => (existsSync(given) ? readFileSync(given) : undefined);
}

async function offer({ dataDir }: App, served: Partial<Parameters<typeof offerUpdate>[1]> = {}): Promise<void> {
  const offer = { version: "99.0", tips: "更快的搜索↵更清晰的图片" };
  onTestFinished(await offerUpdate(organisationIn(dataDir), { content, offer, ...served }));
}

/** Signs in and advances the clock by half a minute, after which the client looks for a newer version. */
async function signInAndWait(page: Page): Promise<void> {
  await page.clock.install();
  await signIn(page, "linxiaoyu");
  await page.getByRole("option").first().waitFor();
  await page.clock.runFor(30_000);
}

/** Waits until the first check has found nothing, and through the moment in which the client ignores further ones. */
async function firstCheck(page: Page): Promise<void> {
  await eventually(async () => expect(await callsOf(page, "setting/resetCheckUpdateState")).toHaveLength(1));
  await page.clock.runFor(10_000);
}

const updateWindow = (app: App): Promise<Page> =>
  eventually(() => {
    const found = app.pages().find((page) => page.url().endsWith("#/new"));
    return found ?? Promise.reject(new Error("There is no update window"));
  });

const within = (page: Page, title: string) => page.getByRole("dialog", { name: title, exact: true });

test("a newer version is downloaded silently, offered, and passed to the desktop's installer", async () => {
  const given = installer();
  const { app, page } = await atSignIn();
  await offer(app);
  await signInAndWait(page);
  await within(page, "Kelvo").getByText("Kelvo有新版本了 !（99.0）").waitFor();
  await page.clock.runFor(10_000);
  await offer(app, { offer: { version: "99.1" } }); // while the first one waits for an answer
  await ask(page, "profile/syncCorpConfig");
  await within(page, "Kelvo").getByText("Kelvo有新版本了 !（99.1）").waitFor();
  await within(page, "Kelvo").getByRole("button", { name: "立即安装" }).click();
  await page.getByText("你的Kelvo正在运行，是否关闭后安装？").waitFor();
  await page.keyboard.press("Enter");
  expect(await app.ended()).toBe(0);
  expect(given()?.equals(content)).toBe(true);
});

test("Escape closes the offer before the window, although the keys are in the page below", async () => {
  const { app, page } = await atSignIn();
  await offer(app);
  await signInAndWait(page);
  await within(page, "Kelvo").waitFor();
  await page.getByRole("listbox").first().focus();
  await page.keyboard.press("Escape");
  await within(page, "Kelvo").waitFor({ state: "hidden" });
  expect(await page.evaluate(() => ipcInvoke("invoke_current_window", "isMinimized"))).toBe(false);
});

test("a required version cannot be declined, but where nothing can install it the client still works", async () => {
  program("xdg-mime", "");
  program("xdg-open", "");
  const { app, page } = await atSignIn();
  await offer(app, { offer: { version: "99.0", type: 1 } });
  await signInAndWait(page);
  const prompt = within(page, "Kelvo");
  await prompt.waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Enter");
  expect(await prompt.getByRole("button").allTextContents()).toEqual(["立即安装"]);

  await prompt.getByRole("button").click();
  await page.getByText("是否关闭后安装").waitFor();
  await page.keyboard.press("Enter");
  await page.getByText("系统中没有安装软件包的程序").waitFor();
  await page.keyboard.press("Enter");
  await prompt.waitFor({ state: "detached" });
  await app.quit();
});

test.each([
  ["its package cannot be downloaded", (answer: ServerResponse) => answer.destroy(), "Kelvo下载失败，请重新下载"],
  ["nothing can install it", undefined, "系统中没有安装软件包的程序"],
])("a required version that is told of first leaves the client usable if %s", async (_, send, reason) => {
  program("xdg-mime", "");
  const { app, page } = await atSignIn();
  await signInAndWait(page);
  await firstCheck(page);
  await offer(app, { offer: { version: "99.0", title: "新版本", type: 1, pushType: 1 }, send });
  await ask(page, "profile/syncCorpConfig");
  const box = within(page, "新版本");
  await box.getByRole("button", { name: "立即更新" }).click();
  const window = await updateWindow(app);
  if (!send) {
    await window.getByRole("main").getByRole("button", { name: "立即安装" }).click();
    await window.getByText("是否关闭后安装").waitFor();
    expect(await box.isVisible()).toBe(true);
    await window.keyboard.press("Enter");
  }
  await window.getByText(reason).waitFor();
  await box.waitFor({ state: "detached" }); // also if the window is closed without an answer
  await app.quit();
});

test("the update window shows the progress, and restarts a download that was interrupted", async () => {
  installer("exit 4");
  const { app, page } = await signedIn();
  const goOn = Promise.withResolvers<void>();
  let attempts = 0;
  await offer(app, {
    async send(answer) {
      attempts++;
      answer.write(content.subarray(0, content.length / 2));
      if (attempts === 1) return setTimeout(() => answer.destroy(), 500);
      await goOn.promise;
      answer.end(content.subarray(content.length / 2));
    },
  });
  const { data } = await ask(page, "setting/getUpdateInfo");
  await open(page, "showUpdateWin", { data, from: "about" });
  const window = await updateWindow(app);
  const button = window.getByRole("main").getByRole("button");
  await button.click();
  await window.getByText("Kelvo下载失败，请重新下载").waitFor();

  await button.and(window.getByText("重新下载")).click();
  await window.getByText("正在下载(50%)...").waitFor();
  expect(await button.isDisabled()).toBe(true);
  goOn.resolve();
  const install = async () => {
    await window.getByText("Kelvo更新文件已下载，请安装").waitFor();
    await button.and(window.getByText("立即安装")).click();
    await window.getByText("是否关闭后安装").waitFor();
    await window.keyboard.press("Enter");
  };
  // A newer version that has come meanwhile is downloaded first.
  await offer(app, { offer: { version: "99.1" } });
  await install();
  await eventually(() => expect(readdirSync(join(app.dataDir, "updateFile"))).toEqual(["DezazIduze_99.1.deb"]));
  await install();
  await window.getByText("系统的安装程序没有接受安装包").waitFor();
});

test("an update offered to everybody is not downloaded without consent, and closing its window cancels it", async () => {
  const { app, page } = await atSignIn();
  await signInAndWait(page);
  await firstCheck(page);
  const ended = Promise.withResolvers<void>();
  await offer(app, {
    offer: { version: "99.0", title: "新版本", tips: "更快的搜索", pushType: 1 },
    send(answer) {
      answer.write(content.subarray(9));
      answer.on("close", ended.resolve);
    },
  });
  await openChat(page, TOGETHER);
  await field(page).click();
  await hasKeys(page);
  await press(..."it is");
  await ask(page, "profile/syncCorpConfig");
  const box = within(page, "新版本");
  await box.waitFor();
  await press(..." here", "Enter");
  expect(await textIn(page)).toBe("it is");
  await box.getByRole("button", { name: "立即更新" }).click();
  const updateFolder = join(app.dataDir, "updateFile");
  await eventually(() => expect(readdirSync(updateFolder)).toEqual(["DezazIduze_99.0.deb.part"]));
  await page.evaluate((type) => ipcInvoke("invoke_window_manager", { closeWin: [type] }), WindowType.updateApplication);
  await ended.promise;
  await eventually(() => expect(readdirSync(updateFolder)).toEqual([]));
  await app.quit();
});
