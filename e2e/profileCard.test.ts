import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { clickLast } from "./app.ts";
import { CHEN, listOf, messages, openChat, TOGETHER, ZHOU } from "./chatting.ts";
import { hasKeys, open, openHistory, pageOf, theWindow, titles } from "./childWindows.ts";
import { clipboardAs } from "./clipboard.ts";
import { onScreen } from "./dragTo.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { click, doubleClick, movePointer, press } from "./input.ts";
import { listeningBrowser } from "./programs.ts";
import { signedIn } from "./situations.ts";
import { site } from "./webSite.ts";
import { rowOf } from "./writing.ts";

/** The card closes a second after the pointer has left it. */
const LEFT_MS = 1200;
const TEAM = "平台迁移专项组";

const cardOf = (page: Page, name: string | RegExp) => page.getByRole("dialog", { name });
const member = (page: Page, name: string) =>
  page.getByRole("complementary", { name: "群成员" }).getByRole("treeitem", { name });
const openTeam = (page: Page) => page.getByRole("option", { name: TEAM }).click();
const titleOf = (page: Page, name: string | RegExp) => page.getByRole("heading", { level: 1, name });

/** Waits until requests that were sent before must have been answered. */
async function outwait(page: Page, delayMs: number) {
  await ask(page, "debug/disturb", { command: "profile/getUser", delayMs, times: 1 });
  await ask(page, "profile/getUser", { userId: CHEN });
}

test("only the card of the person clicked last is shown, whole and at a fixed place", async () => {
  const { page } = await signedIn();
  await openTeam(page);
  await ask(page, "debug/disturb", { command: "profile/getUser", delayMs: 500, times: 1 });
  await member(page, "陈志远").click();
  await member(page, "周若彤").click();
  await cardOf(page, "周若彤").getByText("zhouruotong@qinghe.example").waitFor();
  await outwait(page, 500);
  expect(await page.getByRole("dialog").allInnerTexts()).toEqual([expect.not.stringMatching(/志远|8202/)]);

  // The last name of the page, with an engine that answers late.
  await ask(page, "debug/disturb", { command: "profile/getUser", delayMs: 500, times: 1 });
  await listOf(page).getByRole("button", { name: "陈志远" }).last().click();
  const card = cardOf(page, "陈志远");
  await card.getByRole("heading").waitFor();
  const before = (await card.boundingBox())!;
  await card.getByText("平台迁移专项组 技术负责人").waitFor();
  const after = (await card.boundingBox())!;
  expect([after.x, after.y]).toEqual([before.x, before.y]);
  const [width, height] = await page.evaluate(() => [innerWidth, innerHeight]);
  expect(after.x + after.width).toBeLessThan(width!);
  expect(after.y + after.height).toBeLessThan(height!);
});

test("a colleague's remark can be changed by keyboard, and then shows everywhere", async () => {
  const { app, page } = await signedIn();
  await openChat(page, TOGETHER);
  const title = titleOf(page, "陈志远").getByRole("button");
  await title.focus();
  await page.keyboard.press("Enter");
  const card = cardOf(page, "陈志远");
  await card.and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Escape");
  await title.and(page.locator(":focus")).waitFor();

  await page.keyboard.press("Enter");
  await card.and(page.locator(":focus")).waitFor();
  // The first element is the picture. It can be enlarged even if it consists of letters only.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await card.getByRole("button", { name: "关闭" }).waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await card.getByLabel("备注名").and(page.locator(":focus")).waitFor();
  await page.keyboard.type("老陈");
  // Text that is being written survives Escape, a click elsewhere and a failed request.
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "继续编辑" }).press("Enter");
  await card.getByLabel("备注名").and(page.locator(":focus")).waitFor();
  await page.mouse.click(600, 690);
  await ask(page, "debug/disturb", { command: "profile/changeColleagueRemark", code: 1, times: 1 });
  await card.getByLabel("备注名").press("Enter");
  await card.getByText("保存失败，请重试").waitFor();
  await card.getByLabel("备注名").press("Enter");
  await card.getByRole("heading", { name: "老陈" }).waitFor();
  await titleOf(page, "老陈").waitFor();
  await page.getByRole("option", { name: "老陈" }).first().waitFor();

  const history = await openHistory(app);
  await openCardWindow(history, CHEN, "陈志远");
  const window = await pageOf(app, "陈志远");
  await window.getByRole("heading", { name: "老陈" }).waitFor();
  await window.getByText("陈志远(Zhiyuan Chen)").waitFor();
});

test("an unsaved description is stored before the next card opens; if that fails, the card stays", async () => {
  const { page } = await signedIn();
  await openTeam(page);
  await member(page, "周若彤").click();
  const card = cardOf(page, "周若彤");
  const sender = listOf(page).getByRole("button", { name: "陈志远" }).last();
  await card.getByRole("button", { name: "添加备注和描述" }).click();
  await card.getByLabel("描述").fill("周五不在");
  // A pointer that stays on a person without a click requests nothing.
  await member(page, "高远航").hover();
  await page.waitForTimeout(600);
  await ask(page, "debug/disturb", { command: "profile/changeColleagueRemark", code: 1, times: 1 });
  await sender.click();
  await card.getByText("保存失败，请重试").waitFor();
  await sender.click();
  await cardOf(page, "陈志远").getByText("chenzhiyuan@qinghe.example").waitFor();
  expect((await ask(page, "profile/getUser", { userId: ZHOU })).data.description).toBe("周五不在");
});

test("Escape steps back in a card also after a click beside its fields, or outside of it", async () => {
  const { page } = await signedIn();
  await openTeam(page);
  await member(page, "周若彤").click();
  const card = cardOf(page, "周若彤");
  await card.getByRole("button", { name: "添加备注和描述" }).click();
  const name = card.getByLabel("备注名");
  await name.and(page.locator(":focus")).waitFor();
  await hasKeys(page);
  await press("x");
  await eventually(async () => expect(await name.inputValue()).toBe("x"));
  const outside = page.getByRole("complementary", { name: "群成员" }).getByText(/^群成员/);
  for (const [place, answer] of [
    [card.getByRole("heading", { name: "备注与描述" }), "继续编辑"],
    [outside, "退出"],
  ] as const) {
    await click(await onScreen(place));
    await name.and(page.locator(":not(:focus)")).waitFor();
    await press("Escape");
    await page.getByRole("dialog").getByRole("button", { name: answer }).click();
  }
  await name.waitFor({ state: "detached" });
  await press("Escape");
  await card.waitFor({ state: "detached" });
});

const openCardWindow = (by: Page, userId: string, name: string, event = { screenX: 100, screenY: 100 }) =>
  open(by, "showProfileWin", { userInfo: { userId, name }, title: name, isSelfForceSend: true, event });

test("data that arrives late is shown beside the remark that is being written", async () => {
  const { app, page } = await signedIn();
  const history = await openHistory(app);
  await openCardWindow(history, ZHOU, "周若彤");
  const window = await pageOf(app, "周若彤");
  await window.getByRole("button", { name: "添加备注和描述" }).click();
  await window.getByLabel("备注名").fill("小周");
  await ask(page, "profile/changeColleagueRemark", { userId: ZHOU, remark: "", description: "周五不在" });
  await eventually(async () => expect(await window.getByLabel("描述").inputValue()).toBe("周五不在"));
  await window.getByLabel("备注名").press("Enter");
  await window.getByRole("heading", { name: "小周" }).waitFor();
  expect((await ask(page, "profile/getUser", { userId: ZHOU })).data.description).toBe("周五不在");
});

test("other windows show cards in a separate window, which can open chats and explains refusals", async () => {
  const { app, page } = await signedIn();
  const history = await openHistory(app);
  const id = await openCardWindow(history, ZHOU, "周若彤", { screenX: 100_000, screenY: 100_000 });
  expect((await theWindow("周若彤")).bounds).toMatchObject({ width: 320 });
  const window = await pageOf(app, "周若彤");
  await window.getByText("zhouruotong@qinghe.example").waitFor();
  const { width, height } = await page.evaluate(() => ({ width: screen.width, height: screen.height }));
  await eventually(async () => {
    const { x, y, ...size } = (await theWindow("周若彤")).bounds;
    expect([x + size.width <= width, y + size.height <= height]).toEqual([true, true]);
  });

  expect(await openCardWindow(history, CHEN, "陈志远")).toBe(id);
  await window.getByText("chenzhiyuan@qinghe.example").waitFor();
  expect(await window.getByRole("dialog").innerText()).not.toContain("若彤");
  await eventually(async () => expect((await theWindow("陈志远")).bounds).toMatchObject({ x: 100, y: 100 }));

  await clickLast(window.getByRole("button", { name: "发消息" }));
  await titleOf(page, "陈志远").waitFor();
  await eventually(() => expect(window.isClosed()).toBe(true));

  // This person has to agree before they are added.
  await openCardWindow(history, "20000019", "喻清和");
  await (await pageOf(app, "喻清和")).getByRole("button", { name: "发消息" }).click();
  await history.getByRole("dialog").getByRole("button").first().waitFor();
});

test("values in a card can be copied by menu and by keyboard, and the card stays open", async () => {
  const { app, page } = await signedIn();
  const copied = (text: string) => eventually(async () => expect(await clipboardAs("UTF8_STRING")).toBe(text));
  const copyFrom = async (card: Locator) => {
    await card.getByText("8202", { exact: true }).click({ button: "right" });
    const menu = await menuOf(app);
    await menu.getByText("复制").waitFor();
    await movePointer({ x: 1, y: 1 });
    await menu.waitForTimeout(LEFT_MS);
    await choose(app, "复制");
    await copied("8202");
  };
  await openChat(page, TOGETHER);
  await titleOf(page, "陈志远").getByRole("button").click();
  await copyFrom(cardOf(page, "陈志远"));
  await cardOf(page, "陈志远")
    .getByText("Zhiyuan Chen")
    .dblclick({ position: { x: 8, y: 8 } });
  await page.keyboard.press("Control+c");
  await copied("Zhiyuan");

  const history = await openHistory(app);
  await openCardWindow(history, CHEN, "陈志远");
  await copyFrom((await pageOf(app, "陈志远")).getByRole("dialog"));
});

test("a colleague's own profile cannot run scripts, open anything but web pages or add mail recipients", async () => {
  const opened = listeningBrowser();
  const link = (url: string) => ({ value: "", urlName: "主页", url });
  const { page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => {
        const name = "<img src=x onerror='document.title=1'>";
        const email = "a@b.example?bcc=c@d.example";
        const values = JSON.stringify({ 1: { value: name }, 3: link("javascript:document.title=2") });
        change.run`UPDATE policies SET value = replace(value, 'true', 'false') WHERE key = 'customFields'`;
        change.run`UPDATE people SET name = ${name}, email = ${email}, custom_values = ${values} WHERE id = ${CHEN}`;
      }),
  });
  const title = await page.title();
  await openChat(page, TOGETHER);
  await titleOf(page, /img/).getByRole("button").click();
  const card = page.getByRole("dialog");
  await card.getByText("主页", { exact: true }).waitFor();
  expect(await card.getByRole("button", { name: "主页" }).count()).toBe(0);
  await card.getByRole("button", { name: "bcc" }).click();
  await eventually(() => expect(opened()).toBe("mailto:a@b.example%3Fbcc%3Dc%40d.example"));
  expect(await page.title()).toBe(title);
  expect(await messages(page).count()).toBeGreaterThan(0);
});

test("somebody outside who has applied can be accepted on their card", async () => {
  const link = `<a href="/more" target="_blank" style="position: fixed; inset: 0">more</a>`;
  const company = await site({ "/": `<title>云麓</title>${link}`, "/more": "<title>More</title>" });
  const { app, page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => change.run`UPDATE companies SET info_url = ${`${company.origin}/`}`),
  });
  const history = await openHistory(app);
  await openCardWindow(history, "20000056", "乔安娜");
  const window = await pageOf(app, "乔安娜");
  const accept = window.getByRole("button", { name: "通过验证" });
  await accept.waitFor();
  expect(await window.getByRole("dialog").innerText()).not.toMatch(/视觉设计师|15400001056/);
  await accept.click();
  await window.getByRole("button", { name: "发消息" }).waitFor();
  await window.getByText("视觉设计师").waitFor();
  await window.getByText("15400001056").waitFor();

  await clickLast(window.getByRole("button", { name: /云麓/ }));
  await eventually(() => expect(window.isClosed()).toBe(true));
  await expect.poll(() => company.asked).toContain("/");
  const view = page.getByRole("region", { name: "网页" });
  const { x, y, width, height } = (await view.boundingBox())!;
  const [left, top] = await page.evaluate(() => [screenX, screenY] as const);
  await eventually(async () => {
    await click({ x: left + x + width / 2, y: top + y + height / 2 }); // the page takes clicks once it has been painted
    await expect.poll(() => company.asked, { timeout: 1000 }).toContain("/more");
  });
  await pageOf(app, "More");
  await view.getByRole("button", { name: "关闭网页" }).click();
  await view.waitFor({ state: "detached" });
});

test("messages in a card's own window wait for an answer, also when the pointer has left it", async () => {
  const { app, page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => {
        change.run`UPDATE policies SET value = '0' WHERE key = 'mobilesADay'`;
      }),
  });
  const history = await openHistory(app);
  const refuse = (command: string, code: number) => ask(page, "debug/disturb", { command, code, times: 1 });
  const cases = [
    ["20000056", "乔安娜", "通过验证", "无外部沟通权限", () => refuse("profile/canChartWithOutContract", 1)],
    ["20000056", "乔安娜", "通过验证", "添加前需实名认证", () => refuse("profile/operateExternalUserOrApply", -2016)],
    [CHEN, "陈志远", "点击查看", "今日查看手机号的次数已达上限", () => {}],
  ] as const;
  for (const [userId, name, button, words, prepare] of cases) {
    await prepare();
    await openCardWindow(history, userId, name);
    const window = await pageOf(app, name);
    await hasKeys(window); // its place is certain once it is on the screen
    const { x, y, width, height } = (await window.getByRole("button", { name: button }).boundingBox())!;
    const [left, top] = await window.evaluate(() => [screenX, screenY] as const);
    await click({ x: left + x + width / 2, y: top + y + height / 2 });
    await movePointer({ x: 1900, y: 1000 });
    const explained = await eventually(async () => {
      for (const page of app.pages()) if (await page.getByText(words).isVisible()) return page;
      throw new Error(`Nobody says ${words}`);
    });
    await explained.waitForTimeout(2500); // the card would close after a second
    expect(await explained.getByText(words).isVisible()).toBe(true);
    await explained
      .getByRole("button", { name: /确定|取消/ })
      .first()
      .click();
    await hasKeys(window);
    await click({ x: 1300, y: 500 }); // into the window below the card
    await eventually(async () => expect(await titles()).not.toContain(name));
  }
});

test("a click on a member whose card is already open leaves it open, but their chat is not covered by it", async () => {
  const { page } = await signedIn();
  await openTeam(page);
  const place = await onScreen(member(page, "周若彤"));
  await movePointer(place);
  await cardOf(page, "周若彤").getByText("zhouruotong@qinghe.example").waitFor();
  await click(place);
  await outwait(page, 500);
  expect(await cardOf(page, "周若彤").isVisible()).toBe(true);

  await doubleClick(place);
  await titleOf(page, "周若彤").waitFor();
  expect(await cardOf(page, "周若彤").count()).toBe(0);
});

test("a card closes before something else asks a question, also when its menu is used quickly", async () => {
  const { app, page } = await signedIn();
  await openTeam(page);
  const faces = [member(page, "周若彤"), listOf(page).getByRole("button", { name: "陈志远" }).last()];
  for (const face of faces) {
    await click(await onScreen(face));
    await page.getByRole("dialog").getByText("@qinghe.example").waitFor();
    await click(await onScreen(rowOf(page, "午饭去哪吃")), 3);
    await choose(app, "退出群聊");
    await page.getByRole("dialog").getByText("确定退出“午饭去哪吃”？").waitFor();
    expect(await page.getByRole("dialog").count()).toBe(1);
    await press("Escape");
    await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
  }
});
