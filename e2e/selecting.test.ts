/** Selecting several messages of the open chat. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import {
  distanceToEnd,
  field,
  listOf,
  messages,
  openChat,
  recordOf,
  say,
  sayMany,
  staysAtEnd,
  TOGETHER,
} from "./chatting.ts";
import { inStore } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { onScreen } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { click, drag, movePointer, press } from "./input.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { read, text } from "./written.ts";

const COUNT = 2000;

/** Presses the button beside a message and begins to drag. */
async function drawFrom(page: Page, words: string) {
  const [row, view] = await Promise.all([
    listOf(page).getByText(words, { exact: true }).boundingBox(),
    listOf(page).boundingBox(),
  ]);
  await page.mouse.move(view!.x + view!.width - 60, row!.y + row!.height / 2);
  await page.mouse.down();
  return view!;
}

/** Drags upwards and turns the wheel, across everything in between. */
async function drawUp(page: Page, from: string, to: string) {
  const view = await drawFrom(page, from);
  await page.mouse.move(view.x + view.width - 60, view.y + 40);
  const first = listOf(page).getByText(to, { exact: true });
  while (!(await first.isVisible())) await page.mouse.wheel(0, -3000);
  await first.scrollIntoViewIfNeeded();
  const box = await first.boundingBox();
  await page.mouse.move(view.x + view.width - 60, box!.y + box!.height / 2);
  await page.mouse.up();
}

const selected = async (page: Page) =>
  ((await inStore(page, "multiSelectedMessages")) as { originalStr: string }[]).map(({ originalStr }) => originalStr);

test("a selection frame that scrolls the list contains all messages on its way, also when some are added", async () => {
  const all = Array.from({ length: COUNT }, (_, at) => `第 ${at} 句`);
  const { app, page, ids } = await read(all.map((words) => text({ text: words })));
  const chen = await colleagueOf(app);
  await drawUp(page, all.at(-2)!, all[5]!);
  expect(await messages(page).count()).toBeLessThan(COUNT);

  await inStore(page, "setShowMultiSelectCheckbox", true);
  await eventually(async () => expect(await selected(page)).toEqual(all.slice(5, -1)));
  await say(chen, "后来的");
  await ask(chen, "message/revokeMessage", { messageId: ids[7]! });
  await eventually(async () => expect(await selected(page)).toEqual(all.slice(5, -1).toSpliced(2, 1)));
  await openChat(page, "FILEASSIST");
  await eventually(async () => expect(await selected(page)).toEqual([]));
});

test("the client stays usable while a thousand messages are deleted, and failures are named", async () => {
  const all = Array.from({ length: 1001 }, (_, at) => `第 ${at} 句`);
  const { page } = await read(all.map((words) => text({ text: words })));
  await drawUp(page, all.at(-1)!, all[1]!);
  await inStore(page, "setShowMultiSelectCheckbox", true);
  await eventually(async () => expect(await selected(page)).toHaveLength(1000));
  await ask(page, "debug/disturb", { command: "message/deleteMessages", code: -1, times: 2 });
  await page.getByRole("toolbar", { name: "多选" }).getByRole("button", { name: "删除" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await openChat(page, "FILEASSIST");
  await field(page).click();
  await page.keyboard.type("记一下");
  await page.keyboard.press("Enter");
  await messages(page).getByText("记一下").waitFor();
  expect((await callsOf(page, "message/deleteMessages")).length).toBeLessThan(1000);
  await page.getByText("2条消息未能删除").waitFor();
  await openChat(page, TOGETHER);
  for (const words of all.slice(0, 3)) await listOf(page).getByText(words, { exact: true }).waitFor();
  expect(await listOf(page).getByText(all[3]!, { exact: true }).count()).toBe(0);
});

test("a click selects a message, Shift+click a range, and a frame those beside it", async () => {
  const all = Array.from({ length: 8 }, (_, at) => `第 ${at} 句`);
  const { page } = await read(all.map((words) => text({ text: words })));
  const at = (number: number) => listOf(page).getByText(all[number]!, { exact: true });
  const click = (number: number) => at(number).click({ force: true });
  await inStore(page, "setShowMultiSelectCheckbox", true);
  await click(1);
  await messages(page)
    .filter({ hasText: all[3]! })
    .getByRole("checkbox")
    .click({ modifiers: ["Shift"] });
  await eventually(async () => expect(await selected(page)).toEqual(all.slice(1, 4)));
  expect(await messages(page).getByRole("checkbox", { checked: true }).count()).toBe(3);
  await press("Control+c");
  await eventually(async () =>
    expect(await clipboardAs("UTF8_STRING")).toMatch(/第 1 句\n\n.+\n第 2 句\n\n.+\n第 3 句/),
  );
  await click(2);
  const view = await drawFrom(page, all[6]!);
  await page.mouse.move(view.x + view.width - 90, (await at(7).boundingBox())!.y + 5);
  await page.mouse.up();
  await eventually(async () => expect(await selected(page)).toEqual([1, 3, 6, 7].map((number) => all[number])));
  if (process.env.LOOK) await page.screenshot({ path: `${process.env.LOOK}/ticking.png` });
});

test("selected messages can be kept, forwarded as one record and deleted; those that fail stay selected", async () => {
  const all = ["第一句", "第二句", "第三句"];
  const { page, ids } = await read(all.map((words) => text({ text: words })));
  const bar = page.getByRole("toolbar", { name: "多选" });
  const does = async (name: string) => {
    await inStore(page, "setShowMultiSelectCheckbox", true);
    for (const words of all.slice(0, 2)) await listOf(page).getByText(words).click({ force: true });
    await bar.getByRole("button", { name }).click();
  };
  await does("收藏");
  await page.getByText("已收藏").waitFor();
  await bar.waitFor({ state: "detached" });
  expect(await callsOf(page, "conversation/collectMessages")).toMatchObject([
    { messageIds: ids.slice(0, 2), isCombinMessage: true },
  ]);

  await does("合并转发");
  const picker = page.getByRole("dialog", { name: "选择聊天" });
  await picker.getByRole("option", { name: "平台迁移专项组" }).first().click();
  await picker.getByRole("button", { name: "确认" }).click();
  await page.getByText("已转发").waitFor();
  await bar.waitFor({ state: "detached" });
  await page.locator("[role=option]").filter({ hasText: "平台迁移专项组" }).getByText("[聊天记录]").waitFor();

  await ask(page, "debug/disturb", { command: "message/deleteMessages", code: -1, times: 1 });
  await does("删除");
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await page.getByText("1条消息未能删除").waitFor();
  await listOf(page).getByText("第二句").waitFor({ state: "detached" });
  expect(await selected(page)).toEqual(["第一句"]);
  await bar.press("Escape");
  await bar.waitFor({ state: "detached" });
  await page.locator("[contenteditable]:focus").waitFor();
});

test("messages that are still being added to the favourites end no choice in the chat that was opened since", async () => {
  const { page } = await read([text({ text: "第一句" })]);
  const tick = async (words: string) => {
    await inStore(page, "setShowMultiSelectCheckbox", true);
    await listOf(page).getByText(words).last().click({ force: true });
    await eventually(async () => expect(await selected(page)).toHaveLength(1));
  };
  await tick("第一句");
  await ask(page, "debug/disturb", { command: "conversation/collectMessages", delayMs: 3000, times: 1 });
  await page.getByRole("toolbar", { name: "多选" }).getByRole("button", { name: "收藏" }).click();
  await page.getByRole("option", { name: "平台迁移专项组" }).first().click();
  await tick("已改");
  await page.getByText("已收藏").waitFor();
  expect(await selected(page)).toHaveLength(1);
});

test("several messages can be copied by menu and keys, and recalled ones are in no copy or quotation", async () => {
  const all = ["工资表密码", "第二句", "第三句", "第四句"];
  const { app, page, ids } = await read(all.map((words) => text({ text: words })));
  const chen = await colleagueOf(app);
  const recall = (at: number) => ask(chen, "message/revokeMessage", { messageId: ids[at]! });
  const at = (words: string) => listOf(page).getByText(words);
  await recall(0);
  const note = (await at("撤回了一条消息").boundingBox())!;
  const view = await drawFrom(page, all[3]!);
  await page.mouse.move(view.x + view.width - 90, note.y + 5);
  await page.mouse.up();
  await page.locator("[contenteditable]:focus").waitFor();

  const isCopied = () =>
    eventually(async () =>
      expect(await clipboardAs("UTF8_STRING")).toMatch(/^[^句]+第二句[^句]+第三句[^句]+第四句\s+$/),
    );
  await click(await onScreen(at(all[2]!)), 3);
  await choose(app, "复制");
  await isCopied();
  await click(await onScreen(at(all[2]!)), 3);
  await (await menuOf(app)).getByRole("menuitem").first().waitFor();
  await press("Escape", "Control+c");
  await isCopied();

  await recall(3);
  await at(all[3]!).waitFor({ state: "detached" });
  await press("Control+v");
  await field(page).getByText("第二句").waitFor();
  await press("Enter");
  const last = { conversationId: TOGETHER, firstMessageId: "0", isNew: false, count: 1 } as const;
  const newest = async () => (await ask(page, "message/getConversationMessages", last)).data.messages;
  const messages = all.slice(1, 3).map((words) => ({ richMessage: [{ text: words }] }));
  await eventually(async () => expect(await newest()).toMatchObject([{ forwardMessage: { messages } }]));

  const single = await onScreen(at(all[2]!).first());
  await click(single);
  await click(single, 3);
  await (await menuOf(app)).getByRole("menuitem").first().waitFor();
  await recall(2);
  await choose(app, "引用");
  await page.getByRole("dialog").getByText("此消息已被撤回").waitFor();
  expect((await field(page).innerText()).trim()).toBe("");
});

test("ticking a message that is cut off by the edge of the list does not scroll", async () => {
  const long = Array.from({ length: 12 }, (_, at) => `第 ${at} 行`).join("\n");
  const { page } = await read([long, ...Array(20).fill("短的")].map((words) => text({ text: words })));
  await inStore(page, "setShowMultiSelectCheckbox", true);
  const bubble = listOf(page).getByText("第 0 行");
  await bubble.scrollIntoViewIfNeeded();
  const view = (await listOf(page).boundingBox())!;
  const place = async () => Math.round((await bubble.boundingBox())!.y);
  await listOf(page).hover();
  await page.mouse.wheel(0, -1);
  const { y, height } = (await bubble.boundingBox())!;
  await listOf(page).evaluate((list, by) => list.scrollBy(0, by), y + height - view.y - 20);
  const before = await place();
  await page.mouse.click(view.x + view.width / 2, view.y + 10);
  await eventually(async () => expect(await selected(page)).toEqual([long]));
  expect(await place()).toBe(before);
});

test("messages that are selected or ticked stay under the pointer while others come, and the view follows then", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await openChat(page, TOGETHER);
  await sayMany(chen, "这是一句比较长的话", 12);
  const last = messages(page).filter({ hasText: "这是一句比较长的话 12" }).locator(".bubble");
  await last.waitFor();
  await staysAtEnd(page);
  const { x, y, height } = (await last.boundingBox())!;
  await page.mouse.move(x + 14, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + 80, y + height / 2, { steps: 4 });
  const words = () => page.evaluate(() => String(getSelection()));
  const before = await words();
  expect(before).not.toBe("");
  const comes = (text: string) => messages(page).getByText(text, { exact: true }).waitFor({ state: "attached" });
  await sayMany(chen, "新来的", 6);
  await comes("新来的 6");
  await page.mouse.move(x + 81, y + height / 2);
  expect(await words()).toBe(before);
  await page.mouse.up();
  await staysAtEnd(page);
  expect(await words()).toBe(before);

  await inStore(page, "setShowMultiSelectCheckbox", true);
  await staysAtEnd(page);
  const place = async () => (await messages(page).getByText("新来的 6").boundingBox())!.y;
  const from = await place();
  await page.mouse.click(x + 80, from + 5);
  await eventually(async () => expect(await selected(page)).toEqual(["新来的 6"]));
  await sayMany(chen, "后来的", 3);
  await comes("后来的 3");
  expect(await place()).toBe(from);
  await page.getByRole("button", { name: "3条新信息" }).click();
  await messages(page).getByText("后来的 3").waitFor();
  expect(await selected(page)).toEqual(["新来的 6"]);
  await inStore(page, "setShowMultiSelectCheckbox", false);
  await staysAtEnd(page);
  const unread = async () => (await recordOf(page, TOGETHER)).unreadCount;
  await eventually(async () => expect(await unread()).toBe(0));
});

test("the view also follows when the window was put away with a mouse button held in the messages", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await openChat(page, TOGETHER);
  await sayMany(chen, "第", 12);
  const last = messages(page).getByText("第 12", { exact: true });
  await last.waitFor();
  await staysAtEnd(page);
  const from = await onScreen(last);
  const order = (name: "minimize" | "focus") => page.evaluate((name) => ipcInvoke("invoke_main_window", name), name);
  await drag(from, { ...from, x: from.x + 20 }, async () => {
    await sayMany(chen, "新来的", 3);
    await page.getByRole("button", { name: "3条新信息" }).waitFor();
    await order("minimize");
    await eventually(async () =>
      expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"))).toBe(true),
    );
  });
  await order("focus");
  await eventually(async () => {
    await movePointer(from);
    await movePointer({ ...from, x: from.x + 1 });
    expect(await distanceToEnd(page)).toBeLessThanOrEqual(1);
  });
});
