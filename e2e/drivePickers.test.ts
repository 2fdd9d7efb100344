/** Choosing folders, files and documents of the drive: for saving a file, for the text box and in the settings. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { ContentType } from "../src/common/codes/message.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { addItem } from "../src/engine/drive/items.ts";
import { ownSpaceOf } from "../src/engine/drive/rights.ts";
import { addFile } from "../src/engine/message/files.ts";
import { nextId } from "../src/engine/message/ids.ts";
import { store } from "../src/engine/message/posting.ts";
import { addToIndex } from "../src/engine/message/searchIndex.ts";
import { type App, organisationIn } from "./app.ts";
import { CHEN, field, LIN, messages, openChat, TOGETHER } from "./chatting.ts";
import { open, openHistory, pageOf, theWindow } from "./childWindows.ts";
import { isMenuShown } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { onlyPageIn } from "./foreignPages.ts";
import { lookAway } from "./foreignWindow.ts";
import { choose, menuOf, tab } from "./frame.ts";
import { press } from "./input.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { textIn } from "./writing.ts";

const FILE = "割接清单.txt";
const OWN = ownSpaceOf(LIN);

interface Begun {
  app: App;
  page: Page;
  stored: Organisation;
}

async function withDrive(): Promise<Begun> {
  const { app, page } = await signedIn();
  await tab(page, "Cabora").waitFor();
  const stored = openOrganisation(organisationIn(app.dataDir));
  onTestFinished(() => stored.close());
  return { app, page, stored };
}

/** Adds folders to the person's own space. Each has a file with the same name. */
function fillWith(stored: Organisation, names: readonly string[]): void {
  stored.commit((change) => {
    for (const name of names) {
      const folder = addItem(change, LIN, { space: OWN, folder: OWN }, { kind: "folder", name }, 1);
      addItem(change, LIN, { space: OWN, folder }, { kind: "file", name: `${name}.txt` }, 1);
    }
  });
}

const namesIn = (stored: Organisation, folder: string) =>
  stored.rows<{ name: string }>`
      SELECT name FROM drive_items WHERE parent IN (SELECT id FROM drive_items WHERE name = ${folder}) ORDER BY name`.map(
    ({ name }) => name,
  );

async function sendFile(page: Page, name = FILE): Promise<Locator> {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-drive-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, name);
  writeFileSync(path, "核对过");
  await openChat(page, TOGETHER);
  const { data } = await ask(page, "message/sendMessage", { conversationId: TOGETHER, file: { name, path, size: 9 } });
  await eventually(async () => {
    const { messages } = (await ask(page, "message/getMessages", { messageIds: [data.messageId] })).data;
    expect(messages[0]?.sendStatus).toBe("sendOk");
  });
  return messages(page).getByRole("button", { name }).last();
}

const places = (page: Page) => page.getByRole("dialog", { name: "选择存放位置" });
const rowsOf = (picker: Locator | Page) => picker.getByRole("option");
const button = (picker: Locator | Page, name: string) => picker.getByRole("button", { name, exact: true });

async function chooseDriveFile({ app, page }: Begun): Promise<Locator> {
  await page.getByRole("toolbar").getByRole("button", { name: "更多" }).first().click();
  await choose(app, "Cabora文件");
  return page.getByRole("dialog", { name: "选择Cabora文件" });
}

async function chooseDocument(page: Page): Promise<Locator> {
  await page.getByRole("toolbar").getByRole("button", { name: "Notaro" }).click();
  return page.getByRole("dialog", { name: "Notaro" });
}

async function openFileSettings({ app, page }: Begun): Promise<Page> {
  await open(page, "showSettingWin");
  await theWindow("设置");
  const settings = await pageOf(app, "设置");
  await settings.getByRole("tab", { name: "文档/文件管理" }).click();
  return settings;
}

/** The page draws a menu a moment before the display shows it, and only from then on the menu has the keys. */
const menuShows = (isShown: boolean) => eventually(async () => expect(await isMenuShown()).toBe(isShown));

test("whoever gives up saving while they name a new folder leaves no folder behind", async () => {
  const { page } = await withDrive();
  const card = await sendFile(page);
  const saving = places(page);
  for (const name of ["取消", "关闭"]) {
    await card.focus();
    await press("Shift+F10", "ArrowUp", "ArrowUp", "Enter");
    await rowsOf(saving).first().dblclick();
    await button(saving, "新建文件夹").click();
    await saving.getByRole("textbox", { name: "新建文件夹" }).and(saving.locator(":focus")).waitFor();
    await button(saving, name).click();
    await saving.waitFor({ state: "detached" });
  }
  expect(await callsOf(page, "cabora/createDir")).toEqual([]);
});

test("a chat's file can be saved into a new folder of the drive by keyboard alone", async () => {
  const { app, page } = await withDrive();
  const card = await sendFile(page);
  await card.focus();
  await press("Shift+F10", "ArrowUp", "ArrowUp", "Enter");

  const saving = places(page);
  await rowsOf(saving).first().waitFor();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await button(saving, "新建文件夹").waitFor();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await saving.getByRole("textbox", { name: "新建文件夹" }).and(saving.locator(":focus")).waitFor();
  const name = "割接<img src=x onerror=alert(1)>";
  await page.keyboard.type(name.slice(0, 2));
  await lookAway(page);
  await page.keyboard.type(name.slice(2));
  await page.keyboard.press("Enter");
  await rowsOf(saving).and(saving.locator("[aria-selected=true]")).filter({ hasText: name }).waitFor();
  await page.keyboard.press("Enter");
  await saving.getByText("没有更多的文件").waitFor();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await page.getByText("保存成功").waitFor();
  await saving.waitFor({ state: "detached" });
  await card.and(page.locator(":focus")).waitFor();

  await tab(page, "Cabora").click();
  const drive = onlyPageIn(await pageOf(app, "云盘"));
  await drive.click(`a[href*="${OWN}"]`);
  await drive.read(
    `[...document.querySelectorAll("a")].find((link) => link.textContent.includes(${JSON.stringify(name)})).click()`,
  );
  await drive.read(`if (!document.querySelector("a[href^=file]").textContent.includes("${FILE}")) throw new Error()`);
});

test("a file and a document picked from the drive are sent as cards", async () => {
  const begun = await withDrive();
  const { app, page, stored } = begun;
  const colleague = await colleagueOf(app);
  fillWith(stored, ["方案"]);
  await openChat(page, TOGETHER);
  const picking = await chooseDriveFile(begun);
  const into = async (name: string) => {
    await rowsOf(picking).filter({ hasText: name }).dblclick();
    // Until then the rows of the folder above stay.
    await picking.getByRole("navigation").getByText(name, { exact: true }).waitFor();
  };
  for (const name of ["人力资源制度", "制度"]) await into(name);
  await rowsOf(picking).filter({ hasText: "休假办法.txt" }).dblclick();
  await page.getByText("没有下载权限").waitFor();
  await button(picking, "Cabora").click();
  for (const name of ["我的空间", "方案"]) await into(name);
  await rowsOf(picking).filter({ hasText: "方案.txt" }).click();
  await button(picking, "确定").click();
  await eventually(async () => expect(await textIn(page)).toContain("方案.txt"));
  const documents = await chooseDocument(page);
  await documents.getByRole("textbox").and(page.locator(":focus")).waitFor();
  expect(await button(documents, "确定").isDisabled()).toBe(true);
  await page.keyboard.type("联系人");
  await eventually(async () => expect(await rowsOf(documents).count()).toBe(1));
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await textIn(page)).toContain("割接当晚联系人"));
  await field(page).press("Enter");
  await eventually(() => {
    const received = colleague.heard("message/receiveEnd").flatMap((push) => push.messages);
    expect(received.some((message) => "cabora" in message)).toBe(true);
    expect(received.some((message) => "notaro" in message)).toBe(true);
  });
});

test("also with late answers, path, list and target folder match; what has failed can be repeated", async () => {
  const { app, page, stored } = await withDrive();
  const folders = ["甲", "乙", "丙"];
  fillWith(stored, folders);
  const card = await sendFile(page);
  await card.click({ button: "right" });
  await choose(app, "保存到Cabora");
  const saving = places(page);
  await rowsOf(saving).first().dblclick();
  await rowsOf(saving).filter({ hasText: "甲" }).waitFor();

  // Records what is visible after each change of the page.
  await page.evaluate(() => {
    const seen = new Set<string>();
    Reflect.set(globalThis, "seen", seen);
    const dialog = document.querySelector("dialog[open]")!;
    new MutationObserver(() => {
      const place = dialog.querySelector("nav strong")?.textContent;
      const rows = [...dialog.querySelectorAll("[role=option] [title]:first-of-type")].map((row) => row.textContent);
      seen.add(`${place}: ${rows.join(" ")}`);
    }).observe(dialog, { subtree: true, childList: true, characterData: true });
  });
  const late = (delayMs: number) => ask(page, "debug/disturb", { command: "cabora/fetchDirectory", delayMs });
  const hop = (name: string) =>
    page.evaluate((name) => {
      const dialog = document.querySelector("dialog[open]")!;
      const row = [...dialog.querySelectorAll("[role=option]")].find((row) => row.textContent.includes(name));
      const back = dialog.querySelector("nav button:last-of-type");
      for (const detail of row ? [1, 2] : [1])
        (row ?? back)!.dispatchEvent(new MouseEvent("click", { bubbles: true, detail }));
    }, name);
  for (const [at, delayMs] of [900, 0, 500, 100, 700, 0, 300, 600, 0, 200].entries()) {
    await late(delayMs);
    await hop(folders[at % folders.length]!);
    // Each quick answer is shown, while those to earlier clicks are still on their way.
    if (delayMs === 0) await saving.getByText("加载中...").waitFor({ state: "detached" });
  }
  await late(1000);
  // This answer arrives after all others.
  await ask(page, "cabora/fetchDirectory", { spaceId: OWN, directoryId: OWN });
  await late(0);
  const isWhole = /^(甲: 甲.txt|乙: 乙.txt|丙: 丙.txt|我的空间: 丙 甲 乙 述职提纲)$/;
  const seen = await page.evaluate(() => [...Reflect.get(globalThis, "seen")]);
  expect(seen.length).toBeGreaterThan(2);
  expect(seen.filter((one) => !isWhole.test(one))).toEqual([]);

  const place = saving.locator("nav strong");
  if ((await place.innerText()) === "我的空间") await rowsOf(saving).filter({ hasText: "乙" }).dblclick();
  await eventually(async () => expect(folders).toContain(await place.innerText()));
  const folder = await place.innerText();
  await ask(page, "debug/disturb", { command: "cabora/createDir", code: 1, times: 1 });
  await button(saving, "新建文件夹").click();
  await page.keyboard.press("Enter");
  await page.getByText("新建文件夹失败").waitFor();
  expect(await rowsOf(saving).count()).toBe(1);
  expect(await saving.getByRole("textbox").count()).toBe(0);
  await ask(page, "debug/disturb", { command: "cabora/saveFileToCabora", code: 1, times: 1 });
  await button(saving, "保存").click();
  // The message has to be above the picker, which covers the whole page.
  await page.locator("[role=status]:popover-open").getByText("保存失败").waitFor();
  expect(namesIn(stored, folder)).toEqual([`${folder}.txt`]);
  await button(saving, "保存").click();
  await page.getByText("保存成功").waitFor();
  expect(namesIn(stored, folder)).toEqual([`${folder}.txt`, FILE].sort());

  // Saving is cancelled while the picker still loads the folder.
  await card.click({ button: "right" });
  await choose(app, "保存到Cabora");
  await rowsOf(saving).first().dblclick();
  await rowsOf(saving).filter({ hasText: "甲" }).dblclick();
  await rowsOf(saving).filter({ hasText: "甲.txt" }).waitFor();
  await late(2000); // enough for a busy machine to press both buttons
  await button(saving, "我的空间").click();
  await button(saving, "保存").click();
  await button(saving, "取消").click();
  await ask(page, "cabora/fetchDirectory", { spaceId: OWN, directoryId: OWN });
  const calls = (await ask(page, "debug/listCalls", { command: "cabora/saveFileToCabora" })).data.calls;
  expect(calls).toHaveLength(2);
});

test("each picker says when the engine does not answer, and can try again", async () => {
  const begun = await withDrive();
  const { app, page, stored } = begun;
  fillWith(stored, ["甲"]);
  const silence = (command: string) => ask(page, "debug/disturb", { command, silent: true, times: 1 });
  /** Shortens the waiting times of the page. */
  const hurry = (page: Page) =>
    page.evaluate(() => {
      const wait = setTimeout;
      globalThis.setTimeout = ((act: () => void, ms = 0) => wait(act, ms < 20_000 ? ms : 500)) as typeof setTimeout;
    });
  const tryAgain = async (picker: Locator | Page) => {
    await picker.getByRole("alert").getByText("加载失败").waitFor();
    await button(picker, "重试").click();
    await rowsOf(picker).first().waitFor();
  };
  await hurry(page);

  await (await sendFile(page)).click({ button: "right" });
  await silence("cabora/fetchSpaces");
  await choose(app, "保存到Cabora");
  await tryAgain(places(page));
  await rowsOf(places(page)).first().dblclick();
  await rowsOf(places(page)).filter({ hasText: "甲" }).waitFor();
  await silence("cabora/saveFileToCabora");
  await button(places(page), "保存").click();
  await page.getByText("网络不可用，请稍后再试").waitFor();
  await button(places(page), "保存").click();
  await places(page).waitFor({ state: "detached" });

  await silence("cabora/fetchSpaces");
  const files = await chooseDriveFile(begun);
  await tryAgain(files);
  // The pressed button is gone, but keys still have to work.
  await page.keyboard.press("Escape");
  await files.waitFor({ state: "detached" });

  await silence("cabora/fetchNotaroList");
  const documents = await chooseDocument(page);
  await tryAgain(documents);
  await silence("cabora/searchNotaro");
  await documents.getByRole("textbox").fill("联系人");
  await tryAgain(documents);
  await eventually(async () => expect(await rowsOf(documents).count()).toBe(1));
  await button(documents, "取消").click();

  const settings = await openFileSettings(begun);
  await button(settings, "更改").first().click();
  await theWindow("Notaro选择默认保存路径");
  const folders = await pageOf(app, "Notaro选择默认保存路径");
  await hurry(folders);
  await rowsOf(folders).filter({ hasText: "甲" }).waitFor();
  await silence("cabora/fetchDirectory");
  await rowsOf(folders).filter({ hasText: "甲" }).dblclick();
  await tryAgain(folders);
  await rowsOf(folders).filter({ hasText: "甲.txt" }).waitFor();
  await silence("cabora/setZoqDocDefaultStorePath");
  await button(folders, "选择").click();
  await folders.getByText("网络不可用，请稍后再试").waitFor();
  await button(folders, "选择").click();
  const path = settings.getByRole("textbox", { name: "Notaro存储" });
  await eventually(async () => expect(await path.inputValue()).toBe("Cabora:我的空间/甲"));
});

test("switching the drive off removes all buttons that offer it, and switching it on restores them", async () => {
  const begun = await withDrive();
  const { app, page, stored } = begun;
  const settings = await openFileSettings(begun);
  const path = settings.getByRole("textbox", { name: "Notaro存储" });
  await eventually(async () => expect(await path.inputValue()).toBe("Cabora:我的空间"));
  const card = await sendFile(page);
  const documents = page.getByRole("toolbar").getByRole("button", { name: "Notaro" });
  const offered = async (open: () => Promise<void>, first: string, name: string) => {
    await open();
    const menu = await menuOf(app);
    await menu.getByRole("menuitem", { name: first }).waitFor();
    const count = await menu.getByRole("menuitem", { name }).count();
    await menuShows(true);
    await press("Escape");
    await menuShows(false);
    return count > 0;
  };
  const menus = async () => [
    await offered(() => card.click({ button: "right" }), "转发", "保存到Cabora"),
    await offered(
      () => page.getByRole("toolbar").getByRole("button", { name: "更多" }).first().click(),
      "本地文件",
      "Cabora文件",
    ),
  ];

  for (const isOpen of [false, true]) {
    stored.commit((change) => {
      change.run`UPDATE switches SET value = ${String(isOpen)} WHERE key = 'isOpenCabora'`;
      change.announce("driveSwitched", {});
    });
    const state = isOpen ? "visible" : "detached";
    for (const entry of [tab(page, "Cabora"), tab(page, "Notaro"), documents, path]) await entry.waitFor({ state });
    expect(await menus()).toEqual([isOpen, isOpen]);
  }
});

test("a file is saved to the drive from any list, although its 64-bit id is too large for a number", async () => {
  const { app, page, stored } = await withDrive();
  const names = ["一.txt", "二.txt"];
  stored.commit((change) => {
    for (const name of names) {
      // As a JavaScript number, this id and the next one would be the same.
      const id = String(BigInt(nextId(change)) + 1n) as ReturnType<typeof nextId>;
      const fileId = addFile(change, name, Buffer.from(name));
      const content = { contentType: ContentType.FILE, fileId, name, size: 7 };
      const message = { room: roomOf(TOGETHER, LIN), sender: CHEN, content, id, time: Math.floor(Date.now() / 1000) };
      addToIndex(change, store(change, message as never));
      change.announce("messagesSent", { ids: [id], session: "" });
    }
  });
  await openChat(page, TOGETHER);
  const save = async (page: Page, row: Locator) => {
    await row.click({ button: "right" });
    await choose(app, "保存到Cabora");
    await rowsOf(places(page)).first().dblclick();
    await button(places(page), "新建文件夹").waitFor();
    await button(places(page), "保存").click();
    await places(page).waitFor({ state: "detached" });
  };
  await save(page, messages(page).getByRole("button", { name: names[0] }));
  await page.keyboard.press("Alt+H");
  const bar = page.getByRole("complementary", { name: "消息记录" });
  await bar.getByRole("tab", { name: "文件" }).click();
  await save(page, rowsOf(bar).filter({ hasText: names[1] }));
  const manager = await openHistory(app);
  await manager.getByRole("combobox", { name: "搜索" }).fill(names[0]!);
  await manager.keyboard.press("Enter");
  await rowsOf(manager).filter({ hasText: names[0] }).first().click();
  await save(manager, manager.getByRole("log").getByRole("button", { name: names[0] }));
  const saved = stored.rows<{ name: string }>`
    SELECT files.name FROM drive_items JOIN files ON files.id = file WHERE parent = ${OWN} ORDER BY created, drive_items.name DESC`;
  expect(saved.map(({ name }) => name).sort()).toEqual(["一.txt", "一.txt", "二.txt"]);
});
