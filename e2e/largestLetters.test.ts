/** Texts fit in English, whose words are longer than Chinese ones, and with the largest letters. */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import en_US from "../i18n/files/lang/en_US.json" with { type: "json" };
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { type App, organisationIn, startApp } from "./app.ts";
import { appointment } from "./appointments.ts";
import { ZHOU } from "./chatting.ts";
import { open, pageOf } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { choose, tab } from "./frame.ts";
import { invitationIn } from "./invitations.ts";
import { conversationsShow, openOwnCard } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";

/** Texts that are partly hidden without a way to scroll to the rest. */
const cutIn = (part: Locator) =>
  part.evaluate((root) =>
    [...root.querySelectorAll<HTMLElement>("*")]
      .filter((one) => [...one.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim()))
      .filter((one) => one.checkVisibility({ visibilityProperty: true }) && one.clientWidth > 0)
      .filter(
        (one) =>
          one.scrollWidth > one.clientWidth + 1 ||
          one.scrollHeight > one.clientHeight + 6 ||
          one.getBoundingClientRect().right > innerWidth,
      )
      .map((one) => one.textContent),
  );

async function withLargestLetters(language: "zh_CN" | "en_US"): Promise<{ app: App; page: Page }> {
  const { app, page } = await signedIn();
  const { data } = await ask(page, "profile/OperationGeneralSetting", { operation: "modifyFontSize", fontSize: 3 });
  await page.evaluate(
    async ([letters, language]) => {
      await ipcInvoke("change_user_setting", { of: "user", key: "OperationGeneralSetting", value: letters });
      await ipcInvoke("change_user_setting", { of: "user", key: "langSetting", value: language });
    },
    [data, language] as const,
  );
  await app.quit();
  const organisation = openOrganisation(organisationIn(app.dataDir));
  organisation.commit((change) => change.run`UPDATE people SET status = 'left' WHERE id = ${ZHOU}`);
  organisation.close();
  const next = await startApp({ dataDir: app.dataDir });
  await conversationsShow(next.mainPage());
  return { app: next, page: next.mainPage() };
}

/** Has a meeting begin, and returns the answers in the window that rings for it. */
async function answersToMeeting(app: App): Promise<Locator> {
  const chen = await colleagueOf(app);
  await chen.ask("meeting/createAppointment", appointment());
  await chen.ask("debug/moveClock", { seconds: 3601 });
  return (await invitationIn(app)).locator("footer");
}

test("the notice of a meeting shows every answer in Chinese with the largest letters", async () => {
  const { app } = await withLargestLetters("zh_CN");
  expect(await cutIn(await answersToMeeting(app))).toEqual([]);
  await app.quit(); // it keeps its letters
});

test("groups, cards and the profile show all their texts in English with the largest font size", async () => {
  const { app, page } = await withLargestLetters("en_US");
  await page.getByRole("option").filter({ hasText: "平台迁移专项组" }).click();
  const members = page.getByRole("complementary", { name: en_US.群成员 });
  await members.getByRole("heading", { name: "8 members" }).waitFor();
  expect(await cutIn(members.getByRole("heading", { name: "8 members" }).locator(".."))).toEqual([]);

  const card = await openOwnCard(page, "林晓雨");
  await card.getByText("linxiaoyu@qinghe.example").waitFor();
  expect(await cutIn(card)).toEqual([]);
  await page.keyboard.press("Escape");

  const conversationId = await page.getByRole("option", { selected: true }).getAttribute("id");
  await open(page, "showGroupManageWin", { conv: { conversationId } });
  const management = await pageOf(app, en_US.群管理);
  await management.getByRole("combobox", { name: en_US.群成员禁言 }).waitFor();
  expect(await cutIn(management.locator("main"))).toEqual([]);

  await open(page, "showNoticeWin");
  const profile = await pageOf(app, en_US.编辑个人信息);
  await profile.getByText(en_US.部门, { exact: true }).first().waitFor();
  expect(await cutIn(profile.locator("form"))).toEqual([]);

  await page.getByRole("log").getByRole("article").last().locator(".bubble").click({ button: "right" });
  await choose(app, en_US.多选);
  const bar = page.getByRole("toolbar", { name: en_US.多选 });
  for (const width of [560, 340]) {
    const overhang = await bar.evaluate((bar, width) => {
      bar.style.width = `${width}px`;
      const { left, right } = bar.getBoundingClientRect();
      const buttons = [...bar.children].map((button) => button.getBoundingClientRect());
      return Math.max(left - buttons[0]!.left, buttons.at(-1)!.right - right);
    }, width);
    expect(overhang, `in a column of ${width} px`).toBeLessThan(0);
  }

  await tab(page, en_US.通讯录).click();
  const rows = page.getByRole("treeitem").filter({ visible: true });
  await page.getByRole("treeitem", { name: en_US.收藏通讯录 }).click();
  await rows.filter({ hasText: "周若彤" }).click();
  const pastMessages = page.getByRole("button", { name: en_US.查看历史消息 });
  await pastMessages.waitFor();
  expect(await cutIn(pastMessages.locator(".."))).toEqual([]);
  const overfull = () =>
    rows.evaluateAll((rows) => rows.filter((row) => row.scrollHeight > row.clientHeight).map((row) => row.textContent));
  await page.getByPlaceholder(en_US.搜索).filter({ visible: true }).fill("信息化部");
  await page.getByRole("treeitem", { name: "信息化部 青禾研究院" }).click();
  await rows.filter({ hasText: "运行保障组" }).waitFor();
  expect(await overfull()).toEqual([]);
  await rows.filter({ hasText: "许文博" }).click();
  await page.getByText("xuwenbo@qinghe.example").waitFor();
  const labels = page.locator("dt").filter({ visible: true });
  expect(await labels.evaluateAll((all) => all.filter((one) => one.scrollWidth > one.clientWidth).length)).toBe(0);

  expect(await cutIn(await answersToMeeting(app))).toEqual([]);
});
