/** Forms ask before they close if something was changed, and only then. */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { clickLast } from "./app.ts";
import { createGroup, recordOf } from "./chatting.ts";
import { hasKeys, open, pageOf, theWindow, titles } from "./childWindows.ts";
import { askToClose } from "./desktop.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { press } from "./input.ts";
import { signedIn } from "./situations.ts";

const question = (page: Page) => page.getByRole("dialog").filter({ hasText: "退出本次编辑？" });

async function writeInto(field: Locator): Promise<void> {
  await field.click();
  await field.and(field.page().locator(":focus")).waitFor();
  await press("x", "y");
  await eventually(async () => expect(await field.inputValue()).toContain("xy"));
}

test("closing the form of a meeting asks only if something was written or chosen", async () => {
  const { page } = await signedIn();
  await tab(page, "工作台").click();
  await page.locator("main").getByText("会议", { exact: true }).locator("visible=true").first().click();
  const form = page.getByRole("dialog", { name: "预约会议" });
  const book = async () => {
    await page.getByRole("button", { name: "预约会议" }).click();
    await form.locator("input:focus").waitFor();
  };
  await book();
  await press("Escape");
  await form.waitFor({ state: "detached" });

  await book();
  await writeInto(form.getByPlaceholder("会议主题"));
  await press("Escape");
  await question(page).waitFor();
  await press("Escape");
  await question(page).waitFor({ state: "detached" });
  await form.locator("input:focus").waitFor();
  await form.getByRole("button", { name: "关闭" }).click();
  await question(page).getByRole("button", { name: "退出" }).click();
  await form.waitFor({ state: "detached" });

  // Something was chosen, but nothing written.
  await book();
  await form.getByText("视频会议").click();
  await press("Escape");
  await question(page).waitFor();
});

test("closing a window with a form by a key or by the desktop asks if something was changed", async () => {
  const { app, page: main } = await signedIn();
  const group = await createGroup(main, "割接");
  const windows: [title: string, open: () => Promise<unknown>, field: (page: Page) => Locator][] = [
    ["编辑个人信息", () => open(main, "showNoticeWin"), (page) => page.getByRole("textbox", { name: "别名" })],
    [
      "设置群昵称",
      async () => open(main, "showModifyNickName", { conversation: await recordOf(main, group), nickname: "雨" }),
      (page) => page.getByRole("textbox"),
    ],
    ["实名认证", () => open(main, "showVerifyRealNameWin"), (page) => page.getByRole("textbox")],
  ];
  for (const [title, openIt, field] of windows) {
    const opened = async () => {
      await openIt();
      await theWindow(title);
      const page = await pageOf(app, title);
      await field(page).waitFor();
      await hasKeys(page);
      return page;
    };
    const isGone = () => eventually(async () => expect(await titles()).not.toContain(title));
    await opened();
    await press("Escape");
    await isGone();

    const page = await opened();
    await writeInto(field(page));
    for (const close of [() => press("Escape"), async () => askToClose((await theWindow(title)).id)]) {
      await close();
      await question(page).getByRole("button", { name: "继续编辑" }).click();
      await question(page).waitFor({ state: "detached" });
      expect(await field(page).inputValue()).toContain("xy");
    }
    await page.getByRole("button", { name: "取消" }).click();
    await isGone();
  }
});

test("closing a picker asks if more than one person was picked, in a dialog and in a window", async () => {
  const { app, page: main } = await signedIn();
  const picked = (page: Page) => page.getByRole("listbox", { name: "已选择的联系人" }).getByRole("option");
  const search = (page: Page) => page.getByRole("combobox", { name: "搜索" }).and(page.locator(":focus"));
  const pick = async (page: Page, ...people: [account: string, name: string][]) => {
    for (const [account, name] of people) {
      await search(page).waitFor();
      await press(...account);
      await page.locator(".picker-frame").getByRole("treeitem", { name }).locator("visible=true").waitFor();
      await press("Enter");
      await picked(page).filter({ hasText: name }).waitFor();
    }
  };
  const zhou: [string, string] = ["zhouruotong", "周若彤"];
  const chen: [string, string] = ["chenzhiyuan", "陈志远"];
  const dialog = main.getByRole("dialog", { name: "发起群聊" });
  const isGone = () => dialog.waitFor({ state: "detached" });

  await press("Control+n");
  await pick(main, zhou);
  await press("Escape"); // one is picked again in a moment
  await isGone();
  await press("Control+n");
  await pick(main, zhou, chen);
  await press("Escape");
  await question(main).getByRole("button", { name: "继续编辑" }).click();
  await question(main).waitFor({ state: "detached" });
  expect(await picked(main).count()).toBe(2);
  await dialog.getByRole("button", { name: "取消" }).click();
  await isGone();

  await open(main, "showContactSelector", { param: { memberPickerOption: { pickerType: "DefaultType" } } });
  const title = "选择联系人";
  const { id } = await theWindow(title);
  const page = await pageOf(app, title);
  await hasKeys(page);
  await pick(page, zhou, chen);
  await press("a", "Backspace"); // who writes last, and closes the window from outside of it, awaits the question
  await askToClose(id);
  await question(page).waitFor();
  await press("Enter");
  await question(page).waitFor({ state: "detached" });
  await clickLast(page.getByRole("button", { name: "确定" }));
  await eventually(async () => expect(await titles()).not.toContain(title));
});

test("closing the picture editor asks if the picture was moved or enlarged", async () => {
  const { app, page: main } = await signedIn();
  await open(main, "showNoticeWin");
  const page = await pageOf(app, "编辑个人信息");
  const editor = page.getByRole("dialog", { name: "头像" });
  const begin = async () => {
    await page.getByRole("button", { name: "头像" }).click();
    await editor.waitFor();
    await hasKeys(page);
  };
  await begin();
  await press("Escape");
  await editor.waitFor({ state: "detached" });

  await begin();
  await editor.getByRole("button", { name: "放大" }).click();
  await press("Escape");
  await question(page).getByRole("button", { name: "退出" }).click();
  await editor.waitFor({ state: "detached" });

  // One answer is enough for all forms of a window.
  await writeInto(page.getByRole("textbox", { name: "别名" }));
  await begin();
  await editor.getByRole("button", { name: "放大" }).click();
  await askToClose((await theWindow("编辑个人信息")).id);
  await clickLast(question(page).getByRole("button", { name: "退出" }));
  await eventually(async () => expect(await titles()).not.toContain("编辑个人信息"));
});
