/** What web pages of strangers try without being asked. */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { startAgain } from "./app.ts";
import { inStore } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { press } from "./input.ts";
import { listeningBrowser, program } from "./programs.ts";
import { dialogPage } from "./signIn.ts";
import { signedIn } from "./situations.ts";
import { clickIn, show } from "./tabPages.ts";
import { talkingSite } from "./talkingSite.ts";
import { site } from "./webSite.ts";

const ACCOUNT = "6222 0000 1111 2222";

test("a page can write to the clipboard only after the person has clicked in it while it is visible", async () => {
  const { page } = await signedIn();
  const evil = await talkingSite();
  await page.evaluate((text) => ipcInvoke("write_clipboard", text), ACCOUNT);
  const copies = (text: string) => evil.run("/", `call("setClipboardData", { data: "${text}" })`);
  const copied = () => clipboardAs("UTF8_STRING");
  await show(page, `${evil.origin}/`);
  expect(await copies("6222 9999")).toEqual({ errMsg: "setClipboardData:fail" });
  await clickIn(page, evil, "/");
  expect(await copies("from the page")).toEqual({ errMsg: "setClipboardData:ok" });
  await eventually(async () => expect(await copied()).toBe("from the page"));

  await tab(page, "消息").click();
  await page.evaluate((text) => ipcInvoke("write_clipboard", text), ACCOUNT);
  expect(await copies("6222 9999")).toEqual({ errMsg: "setClipboardData:fail" });
  await tab(page, "工作台").click();
  await page.evaluate(() => ipcInvoke("invoke_main_window", "hide"));
  expect(await copies("6222 9999")).toEqual({ errMsg: "setClipboardData:fail" });
  expect(await copied()).toBe(ACCOUNT);
  await page.evaluate(() => ipcInvoke("invoke_main_window", "show"));
});

test("a page opens no program by itself, the client included", async () => {
  const opened = listeningBrowser();
  const { app, page } = await signedIn();
  const link = "dezaziduze://message?userid=chenzhiyuan;gaoyuanhang";
  const evil = await site({
    "/own": `<script>location.href = "${link}"</script>`,
    "/mail": '<script>location.href = "mailto:a@b.example"</script>',
  });
  for (const path of ["/own", "/mail"]) {
    await show(page, evil.origin + path);
    const dialog = await dialogPage(app);
    await dialog.getByText("想要打开其他程序").waitFor();
    await dialog.getByRole("button", { name: "拒绝" }).click();
  }
  expect(opened()).toBe("");
  await show(page, `${evil.origin}/own?again`);
  await (await dialogPage(app)).getByRole("button", { name: "允许" }).click();
  await expect.poll(opened).toBe(link);
});

test("a page leads to the person's own browser once for each click, and never unseen", async () => {
  const opened = listeningBrowser();
  const { page } = await signedIn();
  const evil = await talkingSite();
  const addresses = () => opened().split("\n").filter(Boolean);
  const leadOut = () => evil.run("/", "void (location.href = '/?target=out')");
  const open = (name: string) => evil.run("/", `call("${name}", { url: "https://a.example/", type: 1 })`);
  await show(page, `${evil.origin}/`);
  await leadOut();
  expect(await open("openDefaultBrowser")).toEqual({ errMsg: "openDefaultBrowser:fail" });

  await clickIn(page, evil, "/");
  await tab(page, "消息").click();
  await leadOut();
  await tab(page, "工作台").click();
  expect(await open("openDefaultBrowser")).toEqual({ errMsg: "openDefaultBrowser:ok" });
  expect(await open("openDefaultBrowser")).toEqual({ errMsg: "openDefaultBrowser:fail" });
  expect(await open("openUrl")).toEqual({ errMsg: "openUrl:fail" });
  await leadOut();
  expect(addresses()).toEqual(["https://a.example/"]);

  await clickIn(page, evil, "/");
  await leadOut();
  await expect.poll(addresses).toEqual(["https://a.example/", `${evil.origin}/?target=out`]);
});

test("a link from outside creates a group only if the person agrees", async () => {
  const { app, page } = await signedIn();
  const link = "dezaziduze://message?userid=chenzhiyuan;gaoyuanhang;zhouruotong";
  const open = await inStore(page, "currentConversationId");
  const dialog = page.getByRole("dialog", { name: "创建群聊" });
  await startAgain(app, link);
  await dialog.getByRole("button", { name: "取消" }).click();
  await dialog.waitFor({ state: "detached" });
  expect(await inStore(page, "currentConversationId")).toBe(open);

  await startAgain(app, link);
  await dialog.getByRole("button", { name: "确定" }).click();
  await eventually(async () => expect(await inStore(page, "currentConversationId")).toMatch(/^R:/));
  const made = await inStore(page, "currentConversationId");
  await tab(page, "工作台").click();
  await startAgain(app, link);
  await page.getByRole("log").waitFor();
  expect(await inStore(page, "currentConversationId")).toBe(made);
});

test("a page that offers endless files asks about a few, and only while it is visible", async () => {
  const folder = mkdtempSync(join(tmpdir(), "saved-"));
  const asked = join(folder, "asked");
  writeFileSync(asked, "");
  const questions = () => readFileSync(asked, "utf8").split("\n").filter(Boolean);
  const { page } = await signedIn();
  const evil = await talkingSite();
  await show(page, `${evil.origin}/`);
  await evil.run("/", "1");
  await tab(page, "消息").click();
  program("zenity", `echo "$*" >> ${asked}; exit 1`);
  await evil.run(
    "/",
    `void setInterval(() => {
      const href = URL.createObjectURL(new Blob(["x"]));
      Object.assign(document.createElement("a"), { href, download: "bill.txt" }).click();
    }, 50)`,
  );
  await sleep(2000);
  expect(questions()).toEqual([]);
  await tab(page, "工作台").click();
  await expect.poll(questions).toHaveLength(3);
  await sleep(2000);
  expect(questions()).toHaveLength(3);
  expect(questions()[0]).toContain(new URL(evil.origin).host);

  await clickIn(page, evil, "/");
  await expect.poll(questions).toHaveLength(6);
  await press("Escape", "Escape");
  await sleep(2000);
  expect(questions()).toHaveLength(6);

  const closed = join(folder, "closed");
  program("zenity", `trap 'touch ${closed}; exit 1' TERM; echo open >> ${asked}; while :; do sleep 0.1; done`);
  await clickIn(page, evil, "/");
  await expect.poll(questions).toHaveLength(7);
  await evil.run("/", "void setTimeout(() => call('closeWindow'))");
  await expect.poll(() => existsSync(closed)).toBe(true);
});

test("a page's background scripts end with its tab", async () => {
  const { page } = await signedIn();
  let lastAsked = 0;
  const answers: Record<string, [type: string, content: string]> = {
    "/": ["text/html", `<title>Page</title><script>navigator.serviceWorker.register("/worker")</script>`],
    "/worker": ["text/javascript", `setInterval(() => fetch("/alive"), 500)`],
  };
  const server = createServer(({ url = "" }, response) => {
    const [type, content] = answers[url] ?? ["text/plain", ""];
    if (url === "/alive") lastAsked = performance.now();
    response.writeHead(200, { "Content-Type": type }).end(content);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.9", resolve));
  onTestFinished(() => void server.close());
  await show(page, `http://127.0.0.9:${(server.address() as AddressInfo).port}/`);
  await expect.poll(() => lastAsked).toBeGreaterThan(0);
  await page.getByRole("tab", { name: "App" }).hover();
  await page.getByRole("tab", { name: "App" }).getByRole("button", { name: "关闭标签页" }).click();
  await expect.poll(() => performance.now() - lastAsked).toBeGreaterThan(3000);
});
