/** The web pages of the drive: editing documents, and what they ask the client to do. */
import { createServer } from "node:http";
import { createServer as createConnectionServer } from "node:net";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { nameDocument, readDocument } from "../src/engine/drive/documents.ts";
import { grant, LEVEL } from "../src/engine/drive/rights.ts";
import { saveDocument } from "../src/engine/testing/documents.ts";
import { type App, organisationIn } from "./app.ts";
import { CHEN, field, LIN, messages, openChat, TOGETHER } from "./chatting.ts";
import { pageOf } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { onlyPageIn } from "./foreignPages.ts";
import { click, drag, press } from "./input.ts";
import { openSettings, startAs } from "./signIn.ts";
import { colleagueOf } from "./situations.ts";

const COLLEAGUE = "陈志远";

async function look(page: Page, name: string): Promise<void> {
  if (process.env.LOOK) await page.screenshot({ path: `${process.env.LOOK}/${name}.png` });
}

/** The page that contains this element, because the windows have no titles. */
async function windowWith({ pages }: App, selector: string): Promise<Page> {
  return eventually(async () => {
    for (const page of pages()) if (await page.locator(selector).isVisible()) return page;
    throw new Error(`No window shows ${selector}`);
  });
}

async function chooseColleague(app: App, title: string): Promise<void> {
  const selector = await windowWith(app, `h1:text('${title}')`);
  await look(selector, "selector");
  await selector.getByRole("combobox").and(selector.locator(":focus")).waitFor();
  await selector.keyboard.type(COLLEAGUE);
  await selector.getByRole("option", { name: COLLEAGUE }).first().click();
  await selector.getByText("已选择1个聊天：").waitFor();
  await look(selector, "chosen");
  await selector.getByRole("button", { name: "确定" }).click();
}

test("a document can be written in its page, sent to a chat and discussed beside it", async () => {
  const { app, page } = await startAs("linxiaoyu");
  onTestFinished(async () => void (await app.quit()));
  expect((await ask(page, "cabora/createNotaro")).code).toBe(0);
  const window = await pageOf(app, "未命名文档");
  const document = onlyPageIn(window);
  const shows = (selector: string, text: string) =>
    document.read(`if (!document.querySelector("${selector}").textContent.includes("${text}")) throw new Error()`);

  // The mouse selects in the name, although the heading itself can be dragged.
  const place = `(({ x, y, width, height }) => [screenX + x, screenY + outerHeight - innerHeight + y, width, height])(
    document.querySelector("#title").getBoundingClientRect())`;
  await eventually(async () => {
    const [x, y, width, height] = (await document.read(place)) as [number, number, number, number];
    await drag({ x: x + width - 2, y: y + height / 2 }, { x: x + 2, y: y + height / 2 });
    await press("x");
    expect(await document.read(`document.querySelector("#title").value`)).toBe("x");
  });
  await document.read(
    `document.querySelector("#title").select(); document.execCommand("insertText", false, "割接顺序")`,
  );
  await document.fill("textarea", "先停旧平台<img src=x>");
  await document.click("form#document button");
  await shows("#notice", "已保存");
  await shows("#versions", "历史版本");

  // Text that was not saved is still there after the page has been reloaded.
  await document.read(
    `document.querySelector("textarea").focus(); document.execCommand("insertText", false, "写到一半")`,
  );
  await document.read(`if (!document.querySelector("#notice").textContent.includes("已恢复")) {
    location.reload();
    throw new Error("It is not there yet");
  }`);

  await window.getByRole("button", { name: "转发" }).click(); // the page has one that does the same
  await chooseColleague(app, "转发到");
  await openChat(page, TOGETHER);
  await messages(page).getByText("割接顺序").first().waitFor();
  // Whoever gets it reads what its writer saw.
  const stored = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(() => stored.close());
  const { id } = stored.row<{ id: string }>`SELECT id FROM documents WHERE title = '割接顺序'`!;
  expect(readDocument(stored, LIN, id)?.text).toContain("写到一半");
  await document.read(
    `document.querySelector("textarea").focus(); document.execCommand("insertText", false, "再补一句")`,
  );
  await window.getByRole("button", { name: "复制链接地址" }).click();
  await eventually(async () => expect(readDocument(stored, LIN, id)?.text).toContain("再补一句"));
  await window.getByRole("button", { name: "收藏" }).click();
  await eventually(async () =>
    expect(await callsOf(page, "conversation/collectMessages")).toMatchObject([{ description: "在线文档" }]),
  );

  await document.click("[data-do=discuss]");
  await chooseColleague(app, "发起讨论");
  const talk = await windowWith(app, "#mini_message_context");
  await field(talk).fill("顺序对吗");
  await look(talk, "talk");
  // A new key for sending counts there at once, and so does the side of the bubbles.
  const settings = await openSettings(page);
  await settings.getByRole("tab", { name: "通用" }).click();
  await settings.getByRole("radio", { name: "消息气泡左对齐" }).check();
  await settings.getByRole("tab", { name: "快捷键" }).click();
  await settings.getByRole("radio", { name: "Ctrl+Enter" }).check();
  await settings.close();
  await field(talk).press("Enter");
  await field(talk).pressSequentially("还是先停服务");
  await field(talk).press("Control+Enter");
  await messages(page).getByText("顺序对吗\n还是先停服务").waitFor();
  await messages(talk).last().getByText("林晓雨").waitFor(); // names stand only beside bubbles on the left

  await talk.getByRole("button", { name: "最小化" }).last().click();
  await shows("#discussions", COLLEAGUE);
  await look(window, "document");
  await document.click("#discussions button");
  const again = await windowWith(app, "#mini_message_context");
  await again.getByRole("button", { name: "关闭" }).last().click();
  await document.read(`if (document.querySelector("#discussions button")) throw new Error()`);

  // After opening the document again, it shows the last saved text.
  await document.click("form#document button");
  await shows("#notice", "已保存");
  await document.read(`location.href = "/cgi-bin/doc/index"`);
  await shows("h1", "最近打开的文档");
  saveDocument(stored, LIN, id, { text: "从别处保存", readAs: 1 });
  await document.read("history.back()");
  const showsText = (text: string) =>
    document.read(`if (document.querySelector("textarea").value !== ${JSON.stringify(text)}) throw new Error()`);
  await showsText("从别处保存");

  // As long as nothing was changed, an open page follows what colleagues save and how they name it. Whoever reads on
  // stays at the same place.
  stored.commit((change) => grant(change, id, CHEN, LEVEL.edit));
  const long = "一行\n".repeat(99);
  saveDocument(stored, CHEN, id, { text: long, readAs: 1 });
  await showsText(long);
  // Chen had not read what was there.
  await shows("#notice", `${COLLEAGUE}保存时没有看到`);
  await document.read(`document.querySelector("textarea").scrollTop = 300`);
  nameDocument(stored, CHEN, id, "切换顺序");
  saveDocument(stored, CHEN, id, { text: `${long}末行`, readAs: 1 });
  await showsText(`${long}末行`);
  expect(await document.read(`document.querySelector("textarea").scrollTop`)).toBe(300);
  await document.read(`if (document.querySelector("#title").value !== "切换顺序") throw new Error()`);
  saveDocument(stored, LIN, id, { text: "从别处保存", readAs: 1 });
  await showsText("从别处保存");

  // The cursor stays at its letter.
  await document.read(`document.querySelector("textarea").focus()`);
  await document.read(`document.querySelector("textarea").setSelectionRange(3, 3)`);
  saveDocument(stored, CHEN, id, { text: "新的一行\n从别处保存", readAs: 1 });
  await shows("#saved", COLLEAGUE);
  await document.read(`document.execCommand("insertText", false, "！")`);
  saveDocument(stored, CHEN, id, { text: "又一行", readAs: 1 });
  // The page has looked again once it shows this.
  const discussion = { docId: id, conversationId: TOGETHER, conversationName: "第二次" };
  await ask(page, "cabora/kelvo_onDiscussWindowHide", discussion);
  await shows("#discussions", "第二次");
  expect(await document.read(`document.querySelector("textarea").value`)).toBe("新的一行\n从别处！保存");

  // Whoever saves reads at once that this is on its way, however long the site takes.
  const saved = `document.querySelector("form#document button").click(); document.querySelector("#notice").textContent`;
  expect(await document.read(saved)).toBe("正在保存…");
  await shows("#notice", "已保存");

  // Whoever is no longer signed in there reads so. What they write is kept once they are again.
  stored.commit((change) => change.run`UPDATE web_sign_ins SET host = '!' || host`);
  await document.read(`document.querySelector("textarea").focus(); document.execCommand("insertText", false, "后来")`);
  await shows("#notice", "登录已失效");
  stored.commit((change) => change.run`UPDATE web_sign_ins SET host = substr(host, 2)`);
  await expect.poll(() => stored.row<{ text: string }>`SELECT text FROM unsaved_texts`?.text).toContain("后来");
  await document.read(`if (document.querySelector("#notice").textContent) throw new Error()`);
});

test("a program that takes the place of the drive cannot change an open document, nor read what is written there", async () => {
  const { app, page } = await startAs("linxiaoyu");
  onTestFinished(async () => void (await app.quit()));
  await ask(page, "cabora/createNotaro");
  const document = onlyPageIn(await pageOf(app, "未命名文档"));
  const { hostname, port } = new URL(String(await document.read("location.href")));
  const markup = '<iframe src="/frame"></iframe>别人的内容';
  const state = {
    access: "write",
    name: markup,
    discussions: markup,
    newer: { version: 9, parts: { content: markup } },
  };
  const asked: unknown[] = [];
  const stranger = createServer(({ url, headers }, response) => {
    asked.push([url, headers.cookie]);
    response.setHeader("Set-Cookie", "visit=; Max-Age=0; Path=/").end(JSON.stringify(state));
  });
  stranger.keepAliveTimeout = 0;
  const door = createConnectionServer((connection) => void stranger.emit("connection", connection));
  onTestFinished(() => {
    door.close();
    stranger.closeAllConnections();
  });

  // The page has just looked whether something is new, so none of its requests is on its way.
  await document.read(`{
    const looks = performance.getEntriesByType("resource").filter(({ name }) => name.includes("/state?"));
    if (performance.now() - looks.at(-1).responseEnd > 500) throw new Error();
  }`);
  await ask(page, "debug/closeStores");
  await new Promise<void>((resolve) => door.listen(Number(port), hostname, resolve));
  await document.read(`document.querySelector("textarea").focus(); document.execCommand("insertText", false, "机密")`);
  await expect.poll(() => asked.length).toBeGreaterThan(5);

  expect(new Set(asked.map(String))).toEqual(new Set(["/proof,"]));
  expect(await document.read("document.body.innerHTML")).not.toContain("别人的内容");

  // Once a colleague's client serves the drive, it gets what was written meanwhile. The stranger keeps his connections.
  door.close();
  const colleague = await colleagueOf(app);
  await ask(colleague, "profile/replaceAdminIpOrDomain", { url: "http://server.invalid/" });
  const askedBefore = asked.length;
  const stored = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(() => stored.close());
  await expect.poll(() => stored.row`SELECT text FROM unsaved_texts`).toEqual({ text: "机密" });
  expect(asked.length - askedBefore).toBeLessThan(5);
});

test("entries copied in a folder of the drive can be pasted into a message, and a table can be edited", async () => {
  const { app, page } = await startAs("linxiaoyu");
  onTestFinished(async () => void (await app.quit()));
  await ask(page, "cabora/openCaboraEx", { spaceId: "s.sample1", destId: "s.sample1", fileId: "" });
  const window = await pageOf(app, "平台迁移专项");
  const folder = onlyPageIn(window);
  // Pages may copy only after a click of a person, and take clicks only once they are painted.
  await eventually(async () => {
    const place = await folder.read(`(({ x, y }) => [screenX + x + 9, screenY + outerHeight - innerHeight + y + 9])(
      document.querySelector("[data-do=copied][data-name=迁移计划]").getBoundingClientRect())`);
    const [x, y] = place as [number, number];
    await click({ x, y });
    await window.getByText("已复制，可粘贴到聊天中").first().waitFor({ timeout: 1000 });
  });
  await openChat(page, TOGETHER);
  await field(page).click();
  await page.keyboard.press("Control+V");
  await field(page).getByText("迁移计划").waitFor();

  // The table always has one empty row more.
  await folder.click("a[href*=excel]");
  await folder.read(`{
    const cells = document.querySelectorAll("table.sheet input");
    cells[cells.length - 1].focus();
    document.execCommand("insertText", false, "备用");
  }`);
  await folder.read(`{
    const { x, y } = document.activeElement.getBoundingClientRect();
    if (document.elementFromPoint(x + 9, y + 9) !== document.activeElement) throw new Error("Something covers it");
  }`);
  await folder.click("table.sheet tr:nth-child(8) input");
  await folder.click("form#document button");
  await folder.read(`if (document.querySelector("#notice").textContent !== "已保存") throw new Error()`);
  const stored = openOrganisation(organisationIn(app.dataDir));
  const { text } = stored.row<{ text: string }>`SELECT text FROM document_versions WHERE version = 2`!;
  stored.close();
  expect(text).toMatch(/^姓名\t职务\t内线\n高远航.*8205\n\n\n\t\t\t备用$/s);

  await folder.click("header a");
  await folder.read(`if (document.querySelector("h1").textContent !== "云盘") throw new Error()`);
});
