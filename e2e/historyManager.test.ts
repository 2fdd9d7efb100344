/** The message manager, in which past messages are searched. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { PlaceSearch } from "../src/bridge/commands/conversation.ts";
import type { UserId } from "../src/bridge/ids.ts";
import { ContentType } from "../src/common/codes/message.ts";
import type { RoomId } from "../src/engine/conversation/rooms.ts";
import { seatPeople } from "../src/engine/conversation/seats.ts";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import { organisationIn } from "./app.ts";
import { messages, say, TOGETHER } from "./chatting.ts";
import { openHistory, pageOf, theWindow } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { press } from "./input.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { compose } from "./writing.ts";

const LIN = "20000001" as UserId;
const SEARCH = "conversation/searchUserAndConver";

const field = (page: Page) => page.getByRole("combobox", { name: "搜索" });
const rows = (page: Page) => page.getByRole("listbox", { name: "搜索结果" }).getByRole("option");
const chosen = (page: Page) => page.getByRole("listbox", { name: "搜索结果" }).getByRole("option", { selected: true });
/** The conditions in the search field. */
const tags = (page: Page) => page.getByRole("search").locator("button.tag").allInnerTexts();

/** The conditions of the engine's last search, such as "participant:陈志远 message:割接". */
async function searched(page: Page): Promise<string> {
  const asked = (await callsOf(page, SEARCH)).map((search) => search as PlaceSearch);
  const last = asked.findLast(({ searchType }) => searchType === "messageManager");
  const words = (last?.keywords ?? []).flatMap(({ type, words }) => words.map((word) => `${type}:${word}`));
  return [...words, ...(last?.startTime ? ["time"] : [])].join(" ");
}

/** Checks that the search field and the last search have the same conditions. */
async function isSearchedFor(page: Page, shown: string[], asked: string) {
  await eventually(async () => expect([await tags(page), await searched(page)]).toEqual([shown, asked]));
}

test("the search words of the main window are used in the message manager, also if it is open already", async () => {
  const { app, page: main } = await signedIn();
  const colleague = await colleagueOf(app);
  await say(colleague, "<img src=x onerror=\"document.title='run'\"> 暗号一");
  await say(colleague, "暗号二在这里");

  await main.keyboard.press("Control+f");
  await main.keyboard.type("暗号一\n");
  await theWindow("消息管理器");
  const page = await pageOf(app, "消息管理器");
  await eventually(async () => expect(await tags(page)).toEqual(["聊天记录: 暗号一"]));
  await rows(page).locator("mark", { hasText: "暗号一" }).click();
  await messages(page).filter({ hasText: "onerror" }).getByText("暗号一").waitFor();

  // The words of an earlier search are replaced, other conditions stay.
  await field(page).fill("报表,");
  await page.getByRole("button", { name: "更多条件" }).click();
  await page.getByLabel("时间：").selectOption("最近三个月");
  await eventually(async () => expect(await tags(page)).toHaveLength(3));
  await field(main).fill("暗号二");
  await main.getByRole("option", { name: "查看相关聊天记录" }).click();
  await eventually(async () => expect(await tags(page)).toEqual(["时间: 最近三个月", "聊天记录: 暗号二"]));
  await rows(page).getByText("在这里").click();
  await messages(page).filter({ hasText: "暗号二在这里" }).locator("mark, .search_key_tag").waitFor();
  expect(await page.title()).toBe("消息管理器");
});

test("while another window has the keys, the suggestions stay: the next click meets what can be seen", async () => {
  const { app, page: main } = await signedIn();
  const page = await openHistory(app);
  // The test library makes pages believe that they always have the focus, so this is turned off.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  const offered = page.getByRole("option", { name: "文件名：lin" });
  await press(..."lin");
  await offered.waitFor();
  await main.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
  await page.waitForFunction(() => !document.hasFocus());
  expect(await offered.isVisible()).toBe(true);
  await app.quit();
});

test("the search uses exactly the conditions that are shown as tags", async () => {
  const { app } = await signedIn();
  const page = await openHistory(app);
  await rows(page).first().waitFor();
  await page.keyboard.type("割接");
  for (let step = 0; step < 3; step++) await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await isSearchedFor(page, ["聊天记录: 割接"], "message:割接");

  const word = await compose(page, "fang'an");
  for (const key of ["Enter", ",", " ", "Tab"]) await word.press(key);
  await word.finish("方案");
  expect(await tags(page)).toEqual(["聊天记录: 割接"]);
  await page.keyboard.type("，"); // the comma of a Chinese keyboard
  await isSearchedFor(page, ["聊天记录: 割接", "全部: 方案"], "message:割接 all:方案");

  await page.getByRole("button", { name: "更多条件" }).click();
  const said = page.getByLabel("聊天记录：");
  expect(await said.inputValue()).toBe("割接");
  await page.getByLabel("文件名：").fill("v3,docx 平台");
  await said.fill("割接 第三版");
  await isSearchedFor(
    page,
    ["聊天记录: 割接", "全部: 方案", "文件名: v3,docx", "文件名: 平台", "聊天记录: 第三版"],
    "message:割接 message:第三版 file:v3,docx file:平台 all:方案",
  );
  await page.getByLabel("文件名：").fill("");
  await page.getByLabel("参与人：").fill("陈志");
  await page.getByRole("option", { name: "陈志远", exact: true }).click();
  await page.keyboard.type("方案 ");
  await page.getByLabel("时间：").selectOption("最近三个月");
  await isSearchedFor(
    page,
    ["聊天记录: 割接", "全部: 方案", "聊天记录: 第三版", "参与人: 陈志远", "参与人: 方案", "时间: 最近三个月"],
    "participant:陈志远 participant:方案 message:割接 message:第三版 all:方案 time",
  );

  // Two conditions have the same word but different kinds. Only the chosen one is removed.
  await page.getByRole("button", { name: "参与人: 方案" }).click();
  await page.keyboard.press("Delete");
  await page.keyboard.press("Backspace");
  await page.getByRole("button", { name: "聊天记录: 第三版" }).click();
  await page.keyboard.press("Delete");
  await isSearchedFor(
    page,
    ["聊天记录: 割接", "全部: 方案", "参与人: 陈志远"],
    "participant:陈志远 message:割接 all:方案",
  );
  expect([await said.inputValue(), await page.getByLabel("时间：").inputValue()]).toEqual(["割接", "不限"]);
  await page.getByRole("button", { name: "清空" }).click();
  await rows(page).filter({ hasText: "文件传输助手" }).waitFor();
  expect([await tags(page), await said.inputValue(), await messages(page).count()]).toEqual([[], "", 0]);
});

test("arrow keys move through the results without their headings, and Enter opens one in the main window", async () => {
  const { app, page: main } = await signedIn();
  const page = await openHistory(app);
  await rows(page).first().waitFor();
  await page.keyboard.type("平台\n");
  await chosen(page).filter({ hasText: "数据开放平台试点" }).waitFor();
  const kind = async () => (await chosen(page).getAttribute("id"))?.replace(/-.*/, "");
  const walk = async (key: string, steps: number) => {
    const kinds: unknown[] = [];
    for (let step = 0; step < steps; step++) {
      await page.keyboard.press(key);
      kinds.push(await kind());
    }
    return kinds.join(" ");
  };
  // First two groups that match by name, then one with seven results and one with a single result.
  await page.keyboard.press("ArrowDown");
  expect(await walk("ArrowDown", 10)).toBe("conversation hits hit hit hit hit hit hit hit hit");
  expect(await walk("ArrowUp", 10)).toBe("hit hit hit hit hit hit hit hits conversation conversation");

  await walk("ArrowDown", 3);
  await messages(page).and(page.locator(".chosen")).filter({ hasText: "平台" }).waitFor();
  await page.keyboard.press("ArrowLeft");
  await page.locator("[aria-description=展开]").waitFor();
  expect(await walk("ArrowDown", 1)).toBe("hit");
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("ArrowRight");
  await page.locator("[aria-description=展开]").waitFor({ state: "detached" });
  await page.keyboard.press("Enter");
  await main.getByRole("heading", { name: "平台迁移专项组" }).waitFor();

  await rows(page).filter({ hasText: "数据开放平台试点" }).first().click();
  await messages(page).last().click();
  await page.keyboard.press("Enter");
  await main.getByRole("heading", { name: "数据开放平台试点" }).waitFor();
});

test("a late answer does not replace a newer one, and a failed search can be repeated", async () => {
  const { app } = await signedIn();
  const page = await openHistory(app);
  await rows(page).first().waitFor();
  await ask(page, "debug/disturb", { command: SEARCH, delayMs: 1500, times: 1 });
  await page.keyboard.type("割接\n");
  await page.getByText("搜索中...").waitFor();
  await page.keyboard.press("Backspace");
  await page.keyboard.type("压测\n");
  await rows(page).locator("mark", { hasText: "压测" }).first().waitFor();
  await ask(page, SEARCH, { searchType: "messageManager" }); // answered after the delayed search
  expect(await rows(page).locator("mark", { hasText: "割接" }).count()).toBe(0);

  await ask(page, "debug/disturb", { command: SEARCH, code: -1, times: 1 });
  await page.keyboard.type("报告\n");
  await page.getByRole("alert").getByText("搜索失败").waitFor();
  await page.keyboard.press("Backspace");
  await rows(page).locator("mark", { hasText: "压测" }).first().waitFor();
  await ask(page, "debug/disturb", { command: SEARCH, code: -1, times: 1 });
  await page.keyboard.type("压\n");
  await page.getByRole("button", { name: "重试" }).click();
  await rows(page).locator("mark", { hasText: "压" }).first().waitFor();
  await messages(page).first().waitFor();
  await field(page).click();
  await page.keyboard.type("这里没有\n");
  await page.getByText("没有找到相关的结果").waitFor();
});

test("all hits are counted and can be reached by scrolling, also after a failure", async () => {
  const { app } = await signedIn();
  const stored = openOrganisation(organisationIn(app.dataDir));
  stored.commit((change) => {
    const rooms = change.rows<{ room: RoomId }>`
      SELECT room FROM seats WHERE person = ${LIN} AND is_member AND room GLOB 'R:*' ORDER BY room LIMIT 3`;
    for (const [at, { room }] of rooms.entries()) {
      for (let count = 1; count <= (at === 0 ? 1 : 210); count++) {
        const content = { contentType: ContentType.TEXT, richMessage: [{ text: `询价第 ${count} 轮` }] };
        post(change, { room, sender: LIN, session: undefined, content });
      }
    }
  });
  stored.close();
  const page = await openHistory(app);
  await rows(page).first().waitFor();
  await page.keyboard.type("询价\n");
  await rows(page).filter({ hasText: "210" }).first().waitFor();

  await ask(page, "debug/disturb", { command: SEARCH, code: -1, times: 1 });
  const [hits, counts] = [new Set<string>(), new Map<string, string>()];
  await rows(page).first().hover();
  let turn = 300;
  while (hits.size < 421) {
    const shown = await rows(page).evaluateAll((all) => all.map(({ id, textContent }) => [id, textContent] as const));
    for (const [id, text] of shown) {
      if (id.startsWith("hit-")) hits.add(id);
      if (id.startsWith("hits-")) counts.set(id, /\d+$/.exec(text.trim())?.[0] ?? "");
    }
    const again = page.getByRole("button", { name: "重试" });
    if (await again.isVisible()) await again.click();
    const hasScrolled = page.evaluate(
      () =>
        new Promise<boolean>((resolve) => {
          addEventListener("scrollend", () => resolve(true), { capture: true, once: true });
          setTimeout(resolve, 500, false);
        }),
    );
    await page.mouse.wheel(0, turn);
    // Back again from the end, because on a busy machine rows pass unseen.
    if (!(await hasScrolled)) turn = -turn;
  }
  expect([...counts.values()]).toEqual(["210", "210", "1"]);
});

test("all of many found chats can be reached by scrolling", async () => {
  const { app } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => {
        for (let number = 1; number <= 620; number++) {
          const room = `R:${12_000_000_000_000_000_000n + BigInt(number)}` as RoomId;
          change.run`INSERT INTO rooms (id, name, owner) VALUES (${room}, ${`周例会 ${number}`}, ${LIN})`;
          seatPeople(change, room, [LIN]);
        }
      }),
  });
  const page = await openHistory(app);
  await rows(page).first().waitFor();
  await page.keyboard.type("周例会\n");
  await rows(page).filter({ hasText: "周例会" }).first().waitFor();
  const seen = new Set<string>();
  await rows(page).first().hover();
  await eventually(async () => {
    await page.mouse.wheel(0, 350);
    const shown = await rows(page).evaluateAll((all) => all.map(({ id }) => id));
    for (const id of shown) if (id.startsWith("conversation-")) seen.add(id);
    expect(seen.size).toBe(620);
  });
});

test("the found word is visible in its row, wherever it is in the text", async () => {
  const { app } = await signedIn();
  const colleague = await colleagueOf(app);
  const much = "先说说上午在机房里看到的，";
  for (const text of [`暗号${much}`, `${much}暗号`, `${much}${much}暗号${much}${much}暗号`]) await say(colleague, text);
  const page = await openHistory(app);
  await rows(page).first().waitFor();
  await page.keyboard.type("暗号\n");
  const marks = rows(page).locator(".found mark");
  await eventually(async () => expect(await marks.count()).toBe(3));
  const isSeen = (mark: Element) => {
    const { left, right, top, height } = mark.getBoundingClientRect();
    return [left + 1, right - 1].every((x) => document.elementFromPoint(x, top + height / 2) === mark);
  };
  for (const mark of await marks.all()) expect(await mark.evaluate(isSeen)).toBe(true);
});

test("a colleague's new and recalled messages change the results, and a result can be forwarded", async () => {
  const { app, page: main } = await signedIn();
  const colleague = await colleagueOf(app);
  await say(colleague, "暗号甲");
  const second = await say(colleague, "暗号乙");
  const page = await openHistory(app);
  await rows(page).first().waitFor();
  await page.keyboard.type("暗号\n");
  await rows(page).getByText("暗号甲").waitFor();
  await messages(page).getByText("暗号乙").waitFor();
  await say(colleague, "刚说的话");
  await messages(page).getByText("刚说的话").waitFor();
  await ask(colleague, "message/revokeMessage", { messageId: second });
  await rows(page).getByText("暗号乙").waitFor({ state: "detached" });
  await messages(page).getByText("暗号乙").waitFor({ state: "detached" });
  await rows(page).getByText("暗号甲").waitFor();

  await messages(page).getByText("暗号甲").click({ button: "right" });
  await choose(app, "转发");
  const picker = await pageOf(app, "选择聊天");
  await picker.getByRole("option", { name: "午饭去哪吃" }).click();
  await picker.getByRole("button", { name: "确认" }).click();
  await page.getByText("已转发").waitFor();
  await main.getByRole("option", { name: "午饭去哪吃" }).click();
  await messages(main).getByText("暗号甲").waitFor();

  await ask(page, "message/deleteConversationMessages", { conversationId: TOGETHER });
  await expect.poll(() => rows(page).filter({ hasText: "陈志远" }).count()).toBe(0);
});
