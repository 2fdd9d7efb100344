import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { divideIntoUnits } from "../scripts/makeOrganisation.ts";
import { pressLast } from "./app.ts";
import { createGroup, field, LIN, messages } from "./chatting.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { ask, callsOf, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { signedIn, signedInBeside } from "./situations.ts";
import { compose, rowOf } from "./writing.ts";

const MADE = "conversation/createConversation";

const search = (page: Page) => page.getByRole("combobox", { name: "搜索" }).and(page.locator(":focus"));
const row = (page: Page, name: string) => page.locator(".picker-frame").getByRole("treeitem", { name }).first();
const picked = (page: Page) => page.getByRole("listbox", { name: "已选择的联系人" }).getByRole("option");
const confirm = (page: Page) => page.getByRole("button", { name: "确定", exact: true });
const hasFocus = (target: ReturnType<typeof field>) => target.and(target.page().locator(":focus")).waitFor();

const paste = (page: Page, text: string) =>
  page.evaluate((text) => {
    document.activeElement!.dispatchEvent(new ClipboardEvent("paste", { bubbles: true }));
    document.execCommand("insertText", false, text);
  }, text);

test("a group can be created by keyboard; Enter during the composition of a word selects nobody", async () => {
  const { page } = await signedIn();
  await page.keyboard.press("Control+n");
  await search(page).waitFor();
  const word = await compose(page, "tang");
  await word.press("Enter");
  await word.finish("唐雨");
  await row(page, "唐雨桐").waitFor();
  expect(await picked(page).count()).toBe(0);
  await page.keyboard.press("Enter");
  await picked(page).filter({ hasText: "唐雨桐" }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "唐雨桐" }).waitFor();
  await hasFocus(field(page));
  await page.keyboard.type("午饭吃了没\n");
  await messages(page).filter({ hasText: "午饭吃了没" }).waitFor();
  expect(await callsOf(page, MADE)).toHaveLength(1);

  // The keys are faster than the search and than the check whether a person may be added.
  await ask(page, "debug/disturb", { command: "profile/filterApplyChatUserIds", delayMs: 500, times: 1 });
  await page.keyboard.press("Control+n");
  await search(page).waitFor();
  await page.keyboard.type("许文博\n\n");
  await page.getByRole("heading", { name: "许文博" }).waitFor();
  await hasFocus(field(page));
});

test("text typed into the search stays when the person's own profile changes", async () => {
  const { page } = await signedIn();
  await page.keyboard.press("Control+n");
  await search(page).waitFor();
  await page.keyboard.type("唐雨");
  await row(page, "唐雨桐").waitFor();
  await ask(page, "profile/ModifyUserInfo", { name: "林晓雨", englishName: "Yu" });
  await page.waitForFunction(() => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    return config.globalProperties.$pinia._s.get("User").currUserInfo.englishName === "Yu";
  });
  expect(await search(page).inputValue()).toBe("唐雨");
});

test.each([
  ["departments", {}, []],
  ["units", { change: divideIntoUnits }, ["青禾研究院"]],
])(
  "selecting a department without one of its people creates one group, also by a double click: %s",
  async (_, options, closed) => {
    const { app, page } = await signedIn(options);
    const colleague = await signedInBeside(app, "chenzhiyuan");
    // The new group opens among the chats, even if another tab is active.
    await tab(page, "通讯录").click();
    await page.getByRole("button", { name: "发起群聊" }).click();
    for (const name of closed) await row(page, name).click();
    await row(page, "人力资源部").locator(".tick").click();
    await page.getByRole("status").getByText("已选择了5个联系人").waitFor();
    await expect.poll(() => row(page, "人力资源部").getAttribute("aria-checked")).toBe("true");

    await picked(page).filter({ hasText: "欧阳静" }).getByRole("button", { name: "移除" }).click();
    await expect.poll(() => row(page, "人力资源部").getAttribute("aria-checked")).toBe("mixed");
    await row(page, "人力资源部").click();
    await row(page, "欧阳静").waitFor();
    expect(await row(page, "欧阳静").getAttribute("aria-checked")).toBe("false");
    expect(await row(page, "潘予白").getAttribute("aria-checked")).toBe("true");

    await page.keyboard.type("chenzhiyuan");
    await row(page, "陈志远").click();
    await page.getByRole("status").getByText("已选择了5个联系人").waitFor();
    await confirm(page).dblclick();
    const heading = page.getByRole("heading", { name: "林晓雨、" });
    await heading.waitFor();
    await hasFocus(field(page));
    expect(await callsOf(page, MADE)).toHaveLength(1);
    await page.keyboard.type("大家好\n");
    await rowOf(colleague.page, "林晓雨、.+").getByText("大家好").waitFor();
  },
);

test("a refusal keeps the selected people; pasted names are selected, and other text is searched", async () => {
  const { page } = await signedIn();
  await page.keyboard.press("Control+n");
  await search(page).waitFor();
  await paste(page, `${"没有这个人、".repeat(50)}陈志远、周若彤`);
  await expect.poll(() => picked(page).allInnerTexts()).toMatchObject([/陈志远/, /周若彤/]);
  await expect.poll(() => search(page).inputValue()).toBe("没有这个人");

  await search(page).fill("俞清和");
  await row(page, "俞清和").waitFor();
  await page.keyboard.press("Enter");
  const refusal = page.getByRole("dialog").getByText("你没有权限邀请俞清和进入群聊");
  await refusal.waitFor();
  await page.keyboard.press("Escape");
  await refusal.waitFor({ state: "detached" });
  await hasFocus(search(page));
  expect(await picked(page).count()).toBe(2);

  await ask(page, "debug/disturb", { command: MADE, code: -1, times: 1 });
  await confirm(page).click();
  await page.getByRole("dialog").getByText("操作失败").waitFor();
  await page.keyboard.press("Enter");
  expect(await picked(page).count()).toBe(2);
});

test("clearing a department removes its people, and asks no second time for those who cannot be invited", async () => {
  const { page } = await signedIn();
  await page.keyboard.press("Control+n");
  await search(page).waitFor();
  await search(page).fill("办公室");
  await row(page, "院办公室").click();
  await row(page, "宋一鸣").getByText("青禾研究院/院办公室/秘书").waitFor();
  await row(page, "院办公室").locator(".tick").click();
  const refusal = page
    .getByRole("dialog")
    .filter({ has: page.getByText("提示"), hasText: "俞清和" })
    .last();
  await refusal.getByRole("button", { name: "确定", exact: true }).last().click();
  await page.getByRole("status").getByText("已选择了4个联系人").waitFor();

  await search(page).fill("办公室");
  await row(page, "院办公室").locator(".tick").click();
  await expect.poll(() => picked(page).count()).toBe(0);
});

test("a new request for the picker cancels the open ones, and each request gets exactly one answer", async () => {
  const { app, page } = await signedIn();
  const channel = (name: string) => `ipc_callback_${name}` as const;
  for (const name of ["a", "b", "c"]) await listen(page, channel(name));
  const choose = (name: string, memberPickerOption: object, more = {}) =>
    open(page, "showContactSelector", { param: { cbChannel: channel(name), memberPickerOption, ...more } });
  await choose("a", { canSelectDepartment: true });
  await theWindow("选择联系人");
  const first = await pageOf(app, "选择联系人");
  await row(first, "人力资源部").locator(".tick").click();
  await picked(first).filter({ hasText: "人力资源部" }).waitFor();
  await first.keyboard.type("陈志远");
  await row(first, "陈志远").waitFor();
  await choose("b", { pickerType: "notaroRemindType", maxSelectCount: 4 }, { title: "提醒谁" });
  await theWindow("提醒谁");
  const window = await pageOf(app, "提醒谁");

  // Where only people can be chosen, neither a department nor the search text of the last choice is left.
  await expect.poll(() => picked(window).count()).toBe(0);
  expect(await search(window).inputValue()).toBe("");

  // Five people are more than allowed, so the department is not even loaded.
  await row(window, "人力资源部").locator(".tick").click();
  await window.getByRole("dialog").getByText("超过人数限制").waitFor();
  await window.keyboard.press("Enter");
  expect(await callsOf(page, "profile/getDepartmentUsers")).not.toContainEqual(
    expect.objectContaining({ type: "recursive" }),
  );
  // Five names are more than allowed too, but the text can still be shortened.
  const names = "陈志远、周若彤、许文博、高远航、唐雨桐";
  await paste(window, names);
  await window.getByRole("dialog").getByText("超过人数限制").waitFor();
  await window.keyboard.press("Enter");
  expect(await search(window).inputValue()).toBe(names);
  expect(await picked(window).count()).toBe(0);
  await search(window).fill("chenzhiyuan");
  await row(window, "陈志远").click();
  await picked(window).waitFor();
  await confirm(window).dblclick();
  await eventually(async () => {
    expect(await heard(page, channel("a"))).toEqual([[{ data: null }]]);
    expect(await heard(page, channel("b"))).toEqual([
      [{ data: [expect.objectContaining({ name: "陈志远" })] }],
      [{ data: null }],
    ]);
  });

  const choices = [
    { userId: "20000002" },
    { userId: "20000003" },
    { userId: "20000001", isChecked: true, disabled: true },
  ];
  await choose(
    "c",
    { pickScene: "pickMeetingHost", pickSingle: true },
    { pickerType: "staticPicker", pickerChoices: choices },
  );
  await theWindow("选择联系人");
  const hosts = await pageOf(app, "选择联系人");
  await hosts.getByRole("status").getByText("选择新主持人").waitFor();
  await row(hosts, "周若彤").click();
  await row(hosts, "陈志远").click();
  await expect.poll(() => picked(hosts).allInnerTexts()).toMatchObject([/陈志远/]);
  await pressLast(hosts, "Escape");
  await eventually(async () => expect(await heard(page, channel("c"))).toEqual([[{ data: null }]]));
});

test("the members of a group can be selected one by one or together, by keyboard; markup in names is text", async () => {
  const name = "<img src=x onerror=alert(1)>";
  const { app, page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => {
        change.run`UPDATE people SET name = ${name} WHERE account = 'zhouruotong'`;
      }),
  });
  await createGroup(page, name);
  const memberPickerOption = { pickerType: "CreateConversationType", showGroupListPicker: true, flat: [11] };
  await open(page, "showContactSelector", { param: { memberPickerOption } });
  await theWindow("选择联系人");
  const window = await pageOf(app, "选择联系人");
  await row(window, name).waitFor();
  const group = await row(window, name).getAttribute("id");
  while ((await search(window).getAttribute("aria-activedescendant")) !== group)
    await window.keyboard.press("ArrowDown");
  await window.keyboard.press("Enter");
  await window.getByRole("button", { name: "返回" }).waitFor();
  await row(window, "陈志远").click();
  await picked(window).filter({ hasText: "陈志远" }).waitFor();
  await window.getByText("全选", { exact: true }).click();
  await picked(window).filter({ hasText: name }).waitFor();
  expect(await picked(window).count()).toBe(3);
  await window.getByText("取消全选", { exact: true }).click();
  await expect.poll(() => picked(window).count()).toBe(0);
  await window.keyboard.press("ArrowLeft");
  await row(window, "从群聊中选择").waitFor();
  await row(window, name).click();
  await window.getByRole("button", { name: "返回" }).click();
  await row(window, "从群聊中选择").waitFor();
  await search(window).waitFor();
  // Enter chooses the highlighted row, also after text was typed and deleted.
  await window.keyboard.type("x");
  await window.keyboard.press("Backspace");
  await row(window, name).waitFor();
  await window.keyboard.press("Enter");
  await window.getByRole("button", { name: "返回" }).waitFor();
  expect(await window.locator("img[src=x]").count()).toBe(0);
});

test("all offered people can be selected at once, except forbidden ones; a call has room for sixteen", async () => {
  const { app, page } = await signedIn();
  const { data } = await ask(page, "conversation/findOptimumUsers", { userNames: "俞清和、陈志远、周若彤" });
  const me = { userId: LIN, isChecked: true, disabled: true };
  const choose = (pickerChoices: object[], memberPickerOption: object) =>
    open(page, "showContactSelector", { param: { pickerType: "staticPicker", pickerChoices, memberPickerOption } });
  await choose([me, ...data.matchUserIds.map((userId) => ({ userId }))], { isShowCheckAllBtn: true });
  await theWindow("选择联系人");
  const window = await pageOf(app, "选择联系人");
  await row(window, "俞清和").waitFor();
  await window.getByRole("button", { name: "全选" }).click();
  await window.getByRole("dialog").getByText("你没有权限和俞清和聊天").waitFor();
  await window.keyboard.press("Enter");
  await expect.poll(() => picked(window).count()).toBe(2);
  expect(await row(window, "俞清和").getAttribute("aria-checked")).toBe("false");
  expect(await row(window, "林晓雨").getAttribute("aria-checked")).toBe("true");

  await row(window, "陈志远").click();
  await expect.poll(() => picked(window).allInnerTexts()).toMatchObject([/周若彤/]);

  const colleagues = Array.from({ length: 17 }, (_, at) => ({ userId: String(Number(LIN) + at) }));
  await choose(colleagues, { isShowCheckAllBtn: true, isVoipType: true });
  await expect.poll(() => window.getByRole("treeitem").count()).toBeGreaterThan(5);
  await window.getByRole("button", { name: "全选" }).click();
  await window.getByText("最多支持16人").waitFor();
  expect(await picked(window).count()).toBe(0);
});
