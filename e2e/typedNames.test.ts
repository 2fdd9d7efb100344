/** Names typed one after the other, faster than the engine answers. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { addCrowd } from "../scripts/makeOrganisation.ts";
import { field, LIN, messages, openChat, say, TOGETHER, ZHOU } from "./chatting.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose } from "./frame.ts";
import { colleagueOf, type Situation, signedIn } from "./situations.ts";

const LATE_MS = 300;
/** By their accounts. */
const PEOPLE = {
  hejingyi: "何静怡",
  zhouruotong: "周若彤",
  xuwenbo: "许文博",
  tangyutong: "唐雨桐",
  chenzhiyuan: "陈志远",
  gaoyuanhang: "高远航",
};
const NOBODY = "zhouruotang";

const picked = (page: Page) => page.getByRole("listbox", { name: /^已选择的/ }).getByRole("option");
const focusedSearch = (page: Page) => page.getByRole("combobox", { name: "搜索" }).and(page.locator(":focus"));

async function amongMany(): Promise<Situation> {
  const situation = await signedIn({ change: (organisation) => addCrowd(organisation, 2000) });
  await ask(situation.page, "debug/answerLate", { upToMs: LATE_MS });
  return situation;
}

/** Never waits for the picker. */
async function typeNames(page: Page, names: string[]): Promise<void> {
  for (const [at, name] of names.entries()) {
    await page.keyboard.type(name, { delay: 60 + 30 * (at % 5) });
    await page.keyboard.press("Enter");
  }
}

const chatSelector = async ({ app, page }: Situation) => {
  await open(page, "showChatSelector", { param: {} });
  await theWindow("选择聊天");
  return pageOf(app, "选择聊天");
};

test.each<[string, (situation: Situation) => Promise<Page>]>([
  [
    "a new group",
    async ({ page }) => {
      await page.keyboard.press("Control+n");
      return page;
    },
  ],
  ["chats", chatSelector],
  [
    "given people",
    async ({ app, page }) => {
      const { data } = await ask(page, "conversation/findOptimumUsers", {
        userNames: Object.values(PEOPLE).join("、"),
      });
      const pickerChoices = data.matchUserIds.map((userId) => ({ userId }));
      await open(page, "showContactSelector", {
        param: { pickerType: "staticPicker", pickerChoices, memberPickerOption: {} },
      });
      await theWindow("选择联系人");
      return pageOf(app, "选择联系人");
    },
  ],
])(
  "each typed name selects its person, also when it is typed twice, or is reported as unknown: %s",
  async (_, begin) => {
    const page = await begin(await amongMany());
    await focusedSearch(page).waitFor();
    const accounts = Object.keys(PEOPLE);
    await typeNames(page, [...accounts.slice(0, 3), accounts[0]!, NOBODY, ...accounts.slice(3)]);
    await expect
      .poll(() => picked(page).allInnerTexts())
      .toEqual(Object.values(PEOPLE).map((name) => expect.stringContaining(name)));
    await page.getByRole("alert").getByRole("button", { name: NOBODY }).waitFor();
    // Nobody is forgotten by a quick Enter: the unknown name comes back first.
    await page.keyboard.press("Enter");
    await expect.poll(() => focusedSearch(page).inputValue()).toBe(NOBODY);
  },
);

const SEARCH = "conversation/searchUserAndConver";
const FOUND_AFTER_MS = 600;

/** From among people with nearly the same name, one is highlighted by arrows while the list is about to change. */
async function highlightWhileSearching(page: Page, by: Page): Promise<string> {
  await focusedSearch(page).waitFor();
  await page.keyboard.type("zhangwe");
  const active = () => focusedSearch(page).getAttribute("aria-activedescendant");
  await eventually(async () => expect(await active()).toMatch(/\d{8}$/));
  await ask(by, "debug/disturb", { command: SEARCH, delayMs: FOUND_AFTER_MS });
  await page.keyboard.type("i");
  for (const _ of [1, 2]) await page.keyboard.press("ArrowDown");
  const id = (await active())!.slice(-8);
  await page.keyboard.press("Enter");
  return id;
}

const withManyNamesakes = () => signedIn({ change: (organisation) => addCrowd(organisation, 2000) });

test("Enter opens the chat with the person who was highlighted, although the search goes on", async () => {
  const { page } = await withManyNamesakes();
  await page.keyboard.press("Control+f");
  const id = await highlightWhileSearching(page, page);
  await eventually(async () =>
    expect(await callsOf(page, "conversation/createConversation")).toEqual([
      expect.objectContaining({ userIds: expect.arrayContaining([id]) }),
    ]),
  );
});

test("Enter picks the person who was highlighted for a new group, although the search goes on", async () => {
  const { page } = await withManyNamesakes();
  await page.keyboard.press("Control+n");
  const id = await highlightWhileSearching(page, page);
  await page.keyboard.press("Enter");
  await eventually(async () =>
    expect(await callsOf(page, "conversation/createConversation")).toEqual([
      expect.objectContaining({ userIds: expect.arrayContaining([id]) }),
    ]),
  );
});

test("Enter picks the person who was highlighted to send something to, although the search goes on", async () => {
  const situation = await withManyNamesakes();
  const { page } = situation;
  const selector = await chatSelector(situation);
  const id = await highlightWhileSearching(selector, page);
  await selector.keyboard.press("Enter");
  await eventually(async () =>
    expect(await callsOf(page, "conversation/createConversation")).toEqual([
      expect.objectContaining({ userIds: expect.arrayContaining([id]) }),
    ]),
  );
});

test("a message is forwarded by a name and two quick Enters", async () => {
  const { app, page } = await signedIn();
  await say(await colleagueOf(app), "评审改到三点");
  await openChat(page, TOGETHER);
  await messages(page).getByText("评审改到三点").click({ button: "right" });
  await choose(app, "转发");
  await focusedSearch(page).waitFor();
  await page.getByText("请选择需要转发的聊天").click(); // where a double click may end
  await ask(page, "debug/answerLate", { upToMs: LATE_MS });
  await page.keyboard.type("zhouruotong\n\n");
  await page.getByText("已转发").waitFor();
  expect(await callsOf(page, "message/forwardMessage")).toMatchObject([{ targetConversationId: `S:${LIN}_${ZHOU}` }]);
});

test("text goes to the second chosen person if the first one's chat has not opened yet", async () => {
  const { page } = await signedIn();
  await ask(page, "debug/answerLate", { upToMs: LATE_MS });
  for (const account of ["tangyutong", "hejingyi"]) {
    await page.keyboard.press("Control+f");
    await page.keyboard.type(`${account}\n`);
  }
  await page.getByRole("heading", { name: "何静怡" }).waitFor();
  await field(page).and(page.locator(":focus")).waitFor();
  await page.keyboard.type("到了吗\n");
  await messages(page).filter({ hasText: "到了吗" }).waitFor();
  expect(await page.getByRole("heading", { name: "何静怡" }).count()).toBe(1);
});

test("a double click on a found person selects nobody else", async () => {
  const { page } = await signedIn();
  await page.keyboard.press("Control+n");
  await focusedSearch(page).waitFor();
  await page.keyboard.type("zhouruotong");
  await page.locator(".picker-frame").getByRole("treeitem", { name: "周若彤" }).dblclick();
  await expect.poll(() => picked(page).allInnerTexts()).toEqual([expect.stringContaining("周若彤")]);
  await expect.poll(() => focusedSearch(page).inputValue()).toBe("");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "周若彤" }).waitFor();
});
