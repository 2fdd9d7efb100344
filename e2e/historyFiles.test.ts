/** The lists of a chat's files and pictures: beside the chat, and in the message manager. */
import { randomBytes } from "node:crypto";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId, MessageId } from "../src/bridge/ids.ts";
import { ContentType } from "../src/common/codes/message.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { addFile } from "../src/engine/message/files.ts";
import { post as postMessage } from "../src/engine/message/posting.ts";
import { contentWritten } from "../src/engine/message/written.ts";
import { type App, organisationIn } from "./app.ts";
import { CHEN, createGroup, LIN, openChat, TOGETHER } from "./chatting.ts";
import { openHistory, pageOf, theWindow } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { askToClose } from "./desktop.ts";
import { dragTo } from "./dragTo.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { listeningBrowser, program } from "./programs.ts";
import { openSettings, signOut } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { boxOf, textIn } from "./writing.ts";
import { draw, picture, read, shows, type Written } from "./written.ts";

const bar = (page: Page) => page.getByRole("complementary", { name: "消息记录" });

async function openBar(page: Page, id: ConversationId, tab: string): Promise<Locator> {
  await openChat(page, id);
  await page.keyboard.press("Alt+H");
  await bar(page).getByRole("tab", { name: tab }).click();
  return bar(page).getByRole("tabpanel", { name: tab });
}

function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "kelvo-history-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

async function send(
  by: Asker,
  conversationId: ConversationId,
  name: string,
  size: number,
  folder: string,
): Promise<MessageId> {
  const path = join(folder, name);
  writeFileSync(path, randomBytes(size));
  return (await ask(by, "message/sendMessage", { conversationId, file: { name, path, size } })).data.messageId;
}

/** Opens the same chat in the message manager. */
async function openManager(app: App, name: string, tab: string): Promise<Locator> {
  const page = await openHistory(app);
  await page.getByRole("combobox", { name: "搜索" }).fill(name);
  await page.keyboard.press("Enter");
  await page.getByRole("listbox", { name: "搜索结果" }).getByRole("option").filter({ hasText: name }).first().click();
  await page.getByRole("tab", { name: tab }).click();
  return page.getByRole("tabpanel", { name: tab });
}

/** All names from first to last. The list is scrolled, because only visible rows exist. */
const namesIn = (list: Locator): Promise<string[]> =>
  list.getByRole("listbox").evaluate(async (view) => {
    const scroller = view.querySelector(".scroller")!;
    const names = new Set<string>();
    scroller.scrollTop = 0;
    for (let rest = 0; rest < 5; rest++) {
      await new Promise((drawn) => setTimeout(drawn, 50));
      const before = names.size;
      for (const row of view.querySelectorAll("[role=option] [title$='.txt']")) names.add(row.getAttribute("title")!);
      if (names.size > before) rest = 0;
      scroller.scrollTop += 300;
    }
    return [...names];
  });

test("files can be sorted in both directions, and a colleague's new and recalled files change the list", async () => {
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const group = await createGroup(colleague, "很多文件");
  const folder = makeFolder();
  const ids: MessageId[] = [];
  // The order by size differs from the order by name.
  for (let at = 0; at < 40; at++) {
    const number = ((at * 7) % 40) + 1;
    ids[number] = await send(colleague, group, `${number}.txt`, number * 1000, folder);
  }
  const list = await openBar(page, group, "文件");
  const ordered = Array.from({ length: 40 }, (_, at) => `${at + 1}.txt`);
  const places = [list, await openManager(app, "很多文件", "文件")];
  const lists = async (names: string[]) => {
    for (const place of places) await eventually(async () => expect(await namesIn(place)).toEqual(names));
  };
  for (const names of [ordered.toReversed(), ordered]) {
    for (const place of places) await place.getByRole("button", { name: "大小", exact: true }).click();
    await lists(names);
  }

  await send(colleague, group, "新.txt", 20_500, folder);
  await lists(ordered.toSpliced(20, 0, "新.txt"));
  await ask(colleague, "message/revokeMessage", { messageId: ids[5]! });
  await lists(ordered.toSpliced(20, 0, "新.txt").toSpliced(4, 1));
});

test("files that a colleague sends together leave those in sight under the pointer", async () => {
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const group = await createGroup(colleague, "还有文件");
  const folder = makeFolder();
  for (let at = 0; at < 30; at++) await send(colleague, group, `${at}.txt`, 10, folder);
  const list = await openBar(page, group, "文件");
  const places = [list, await openManager(app, "还有文件", "文件")];
  const topsIn = (place: Locator) =>
    place
      .getByRole("option")
      .evaluateAll((rows) => Object.fromEntries(rows.map((row) => [row.id, row.getBoundingClientRect().top])));

  for (const place of places) {
    await place.getByRole("listbox").hover();
    const scroller = place.locator(".scroller");
    await eventually(async () => {
      const offset = await scroller.evaluate(({ scrollTop }) => scrollTop);
      await place.page().mouse.wheel(0, 600 - offset); // the next page is loaded near the end of the last one
      expect(offset).toBe(600);
    });
  }
  const before = await Promise.all(places.map(topsIn));
  const heights = await Promise.all(places.map((place) => place.getByRole("option").last().boundingBox()));
  const names = Array.from({ length: 12 }, (_, at) => `新${at}.txt`);
  await Promise.all(names.map((name) => send(colleague, group, name, 10, folder)));
  for (const [at, place] of places.entries()) {
    await eventually(async () => {
      const offset = await place.locator(".scroller").evaluate(({ scrollTop }) => scrollTop);
      expect(offset).toBe(600 + names.length * heights[at]!.height);
      const now = await topsIn(place);
      const stayed = Object.entries(before[at]!).filter(([id]) => id in now);
      expect(stayed.length).toBeGreaterThan(5);
      for (const [id, top] of stayed) expect(now[id]).toBe(top);
    });
  }
});

test("pictures and videos are grouped by day, and can be opened by keyboard", async () => {
  const film = readFileSync(join(import.meta.dirname, "../src/engine/message/videos/sunrise.webm"));
  const still = await draw(320, 180, "gold").png().toBuffer();
  const video: Written = (change) => {
    const videoId = addFile(change, "日出.webm", film);
    const previewImgUrl = addFile(change, "日出.png", still);
    return {
      contentType: ContentType.VIDEO,
      videoId,
      url: videoId,
      previewImgUrl,
      name: "日出.webm",
      path: "",
      videoDuration: 5,
      videoWidth: 320,
      videoHeight: 180,
      size: film.length,
    };
  };
  const tiff = picture("扫描.tiff", await draw(300, 200, "red").tiff().toBuffer());
  const old = picture("去年.png", await draw(150, 100).png().toBuffer());
  const year = 366 * 24 * 60 * 60;
  const { app, page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => {
        const post = (write: Written) =>
          postMessage(change, {
            room: roomOf(TOGETHER, LIN),
            sender: CHEN,
            content: write(change),
            session: undefined,
          });
        change.run`UPDATE messages SET time = time - ${year} WHERE id = ${post(old)}`;
        for (const write of [tiff, video]) post(write);
      }),
  });
  const list = await openBar(page, TOGETHER, "图片/视频");
  const [newest, second] = [list.getByRole("option").first(), list.getByRole("option").nth(1)];
  await shows(newest, 320);
  await shows(second, 300);
  const day = list.getByRole("group", { name: new RegExp(`^${new Date(Date.now() - year * 1000).getFullYear()}-`) });
  await shows(day.getByRole("option"), 150);

  const colleague = await colleagueOf(app);
  const path = join(makeFolder(), "新.png");
  writeFileSync(path, await draw(120, 80).png().toBuffer());
  const image = { path, width: 120, height: 80 };
  const { data } = await ask(colleague, "message/sendMessage", { conversationId: TOGETHER, image });
  await shows(newest, 120);
  await ask(colleague, "message/revokeMessage", { messageId: data.messageId });
  await shows(newest, 320);

  const opened = listeningBrowser();
  await list.getByRole("listbox").focus();
  await page.keyboard.press("Home");
  await page.keyboard.press("Enter");
  await eventually(() => expect(opened()).toMatch(/日出\.webm$/));
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  await theWindow("图片预览");
  const viewer = await pageOf(app, "图片预览");
  await viewer.getByRole("img", { name: "扫描.tiff" }).waitFor();
});

test("a file in the list can be kept as a favourite, copied, dragged and found in its chat", async () => {
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const group = await createGroup(colleague, "一个文件");
  const id = await send(colleague, group, "方案.txt", 2000, makeFolder());
  for (let number = 0; number < 40; number++) {
    const texts = [{ type: "text" as const, content: `${number}` }];
    await ask(colleague, "message/sendMessage", { conversationId: group, texts });
  }
  const list = await openBar(page, group, "文件");
  const row = list.getByRole("option", { name: "方案.txt" });
  await row.click({ button: "right" });
  await choose(app, "收藏");
  await page.getByText("已收藏").waitFor();

  await list.getByRole("listbox").press("Control+c");
  await eventually(async () => expect(await clipboardAs("x-special/gnome-copied-files")).toMatch(/\.txt$/));
  await boxOf(page).press("Control+v");
  await eventually(async () => expect(await textIn(page)).toContain("方案.txt"));
  await boxOf(page).fill("");
  await dragTo(row, boxOf(page));
  await eventually(async () => expect(await textIn(page)).toContain("方案.txt"));

  await row.getByRole("button", { name: "定位到聊天位置" }).click();
  await eventually(() => expect(page.locator(`article[id="Message:${id}"]`).isVisible()).resolves.toBe(true));
});

test("a list that cannot be read says so, and appears after trying again", async () => {
  const { page } = await signedIn();
  await ask(page, "debug/disturb", { command: "message/getConversationFilesByMatchConditions", code: 1, times: 1 });
  const list = await openBar(page, TOGETHER, "文件");
  await list.getByText("加载失败").waitFor();
  await list.getByRole("button", { name: "重试" }).click();
  await list.getByRole("option").first().waitFor();
});

test("a download shows its progress in chat, file list and message manager, and can be cancelled in each", async () => {
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const group = await createGroup(colleague, "大文件");
  const id = await send(colleague, group, "录像.bin", 300 * 1024 * 1024, makeFolder());
  const list = await openBar(page, group, "文件");
  const manager = await openManager(app, "大文件", "文件");
  const rows = [
    page.locator(`article[id="Message:${id}"]`),
    ...[list, manager].map((place) => place.getByRole("option")),
  ];
  const button = (row: Locator, name: string) => row.getByRole("button", { name, exact: true });
  for (const [at, row] of rows.entries()) {
    await button(row, "下载").click();
    for (const other of rows) await button(other, "取消").waitFor();
    for (const other of rows) await other.getByRole("progressbar").waitFor();
    await button(rows[(at + 1) % rows.length]!, "取消").click();
    for (const other of rows) await button(other, "下载").waitFor();
  }
  await button(rows[2]!, "下载").click();
  for (const row of rows) await button(row, "取消").waitFor();
  for (const row of rows) await row.getByRole("button", { name: /下载|取消/ }).waitFor({ state: "detached" });
});

test("a finding of the safety check is shown everywhere, and asks only in the window of the download", async () => {
  const { app, page } = await signedIn();
  const colleague = await colleagueOf(app);
  const group = await createGroup(colleague, "预算讨论");
  // Large enough not to be downloaded automatically.
  await send(colleague, group, "预算.txt", 4 * 1024 * 1024, makeFolder());
  const list = await openBar(page, group, "文件");
  await list.getByRole("button", { name: "下载" }).waitFor();
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => {
    change.run`INSERT OR REPLACE INTO switches VALUES ('isOpenFileCheck', 'true')`;
    change.run`INSERT INTO file_rules VALUES ('word', '预算', 3, '')`;
  });
  organisation.close();
  const manager = await openManager(app, "预算讨论", "文件");
  await manager.getByRole("button", { name: "下载" }).click();
  const dialog = manager.page().getByRole("dialog", { name: "提示" });
  await dialog.getByText("文件可能包含敏感信息，是否继续下载？").waitFor();
  await list.getByText("下载已停止").waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
  await dialog.getByRole("button", { name: "继续下载" }).click();
  for (const place of [list, manager]) {
    await place.getByText("下载已停止").waitFor({ state: "detached" });
    await place.getByRole("button", { name: /下载|取消/ }).waitFor({ state: "detached" });
  }
});

test.each<[string, leave: (settings: Page) => unknown, next: string]>([
  ["that is closed before a place is chosen", async () => askToClose((await theWindow("消息管理器")).id), "[role=log]"],
  ["somebody signs out meanwhile", (settings) => signOut(settings, settings), "#accountInput"],
])("a file that is saved from the message manager arrives also if %s", async (_, leave, next) => {
  const large: Written = (change) => contentWritten(change, "!file 录像.bin 4000000", []); // does not come unasked
  const { app, page } = await read([large]);
  const settings = await openSettings(page);
  const manager = await openHistory(app);
  await manager.getByRole("option", { name: "陈志远" }).first().click();
  await ask(page, "debug/disturb", { command: "message/downloadFile", delayMs: 500 });
  const at = (name: string) => join(app.dataDir, name);
  const [saved, asked, left] = [at("saved"), at("asked"), at("left")];
  program("zenity", `touch '${asked}'; while [ ! -e '${left}' ]; do sleep 0.1; done; echo '${saved}'`);
  await manager.getByRole("log").getByText("录像.bin").click({ button: "right" });
  await choose(app, "另存为...");
  await eventually(() => expect(existsSync(asked)).toBe(true));
  await leave(settings);
  writeFileSync(left, "");
  await eventually(() => expect(existsSync(saved)).toBe(true));
  await page.locator(next).waitFor();
});
