/** The tree of departments in the contacts tab. */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { divideIntoUnits } from "../scripts/makeOrganisation.ts";
import type { UserId } from "../src/bridge/ids.ts";
import { administrator } from "../src/engine/testing/administrator.ts";
import { organisationIn } from "./app.ts";
import { CHEN, openChat, TOGETHER, tell, ZHOU } from "./chatting.ts";
import { onScreen } from "./dragTo.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { click, press } from "./input.ts";
import { signedIn } from "./situations.ts";

const [INFORMATION, DEVELOPERS, DATA_CENTRE, STAFF] = [120, 121, 130, 140];
const LUO = "20000008" as UserId;

const tree = (page: Page) => page.getByRole("tree", { name: "通讯录" }).first();
const row = (page: Page, name: string) => tree(page).getByRole("treeitem").filter({ hasText: name });
const highlighted = (page: Page) => tree(page).getByRole("treeitem", { selected: true });
const openDirectory = (page: Page) => tab(page, "通讯录").click();

/** Somebody looks at the directory while an administrator changes it. */
async function besideAdministrator() {
  const { app, page } = await signedIn();
  const admin = administrator(organisationIn(app.dataDir));
  onTestFinished(admin.close);
  await openDirectory(page);
  return { page, admin };
}

test("people who join, leave or get a remark are shown at once; highlight, open folders and ticks stay", async () => {
  const { page, admin } = await besideAdministrator();
  await row(page, "信息化部").click();
  await row(page, "人力资源部").click();
  await row(page, "欧阳静").click();

  admin.addMember(STAFF, CHEN);
  await expect.poll(() => row(page, "陈志远").count()).toBe(2);
  await ask(page, "profile/changeColleagueRemark", { userId: CHEN, remark: "老陈", description: "" });
  await expect.poll(() => row(page, "老陈").count()).toBe(2);
  admin.removeMember(STAFF, CHEN);
  await expect.poll(() => row(page, "老陈").count()).toBe(1);
  const markup = "<img src=x onerror=document.title=1>";
  admin.renameDepartment(STAFF, markup);
  await row(page, markup).waitFor();
  expect(await highlighted(page).innerText()).toContain("欧阳静");
  expect(await row(page, markup).getAttribute("aria-expanded")).toBe("true");
});

test("whoever writes a note about a person writes on when that person moves to another department", async () => {
  const { page, admin } = await besideAdministrator();
  await row(page, "数据治理中心").click();
  await row(page, "周若彤").click();
  await page.getByRole("button", { name: "添加备注和描述" }).click();
  const note = page.getByLabel("描述");
  await click(await onScreen(note));
  await press(..."will send");
  admin.addMember(STAFF, ZHOU);
  admin.removeMember(DATA_CENTRE, ZHOU);
  await row(page, "周若彤").waitFor({ state: "detached" });
  await press(..." the offer");
  await eventually(async () => expect(await note.inputValue()).toBe("will send the offer"));
  expect(await callsOf(page, "profile/changeColleagueRemark")).toEqual([]);
});

test("changes that happen while another tab is shown are read on return", async () => {
  const { page, admin } = await besideAdministrator();
  await row(page, "信息化部").waitFor();
  await tab(page, "消息").click();
  await openChat(page, TOGETHER);
  const readings = async () => (await callsOf(page, "profile/getDepartmentUsers")).length;
  const before = await readings();

  admin.renameDepartment(INFORMATION, "信息中心");
  // The head of the chat shows that the page knows of it.
  await page.getByRole("button", { name: "信息中心" }).waitFor();
  expect(await readings()).toBe(before);
  await openDirectory(page);
  await row(page, "信息中心").waitFor();
  expect(await readings()).toBe(before + 1);
});

test("the tree can be used by keyboard", async () => {
  const { page } = await signedIn();
  await openDirectory(page);
  await row(page, "院办公室").waitFor();
  await tree(page).focus();
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  const isAt = (name: string) => highlighted(page).filter({ hasText: name }).waitFor();

  // The keys skip the lines between the folders.
  await press("Home", "ArrowDown");
  await isAt("群聊");
  await press("End");
  await isAt("平台迁移专项组");
  await row(page, "信息化部").click();
  await row(page, "林晓雨").waitFor();
  await press("ArrowDown");
  await isAt("林晓雨");
  await press("ArrowLeft");
  await isAt("信息化部");
  await press("ArrowLeft");
  await expect.poll(() => row(page, "林晓雨").count()).toBe(0);
  await press("ArrowRight");
  await row(page, "林晓雨").waitFor();
  await press("Enter");
  await expect.poll(() => row(page, "林晓雨").count()).toBe(0);
  const read = await callsOf(page, "profile/getDepartmentUsers");
  expect(read.filter((args) => (args as { departmentId: number }).departmentId === INFORMATION)).toHaveLength(1);
});

test("a department that cannot be read says so, and one that is still loading appears later", async () => {
  const { page } = await signedIn();
  await openDirectory(page);
  await row(page, "信息化部").waitFor();
  await ask(page, "debug/disturb", { command: "profile/getDepartmentUsers", code: 4, times: 2 });
  await row(page, "信息化部").click();
  await tree(page).getByText("加载失败").waitFor();
  await row(page, "信息化部").click();
  await eventually(async () => expect(await callsOf(page, "profile/getDepartmentUsers")).toHaveLength(3));
  await tree(page).getByRole("button", { name: "重试" }).click();
  await row(page, "林晓雨").waitFor();

  await ask(page, "debug/awaitDepartments", { departmentIds: [STAFF] });
  await row(page, "人力资源部").click();
  await tree(page).getByText("加载中").waitFor();
  await ask(page, "debug/awaitDepartments", { departmentIds: [] });
  await row(page, "欧阳静").waitFor();
});

test.each([
  ["departments", () => {}],
  ["units", divideIntoUnits],
])("opening somebody in the directory waits until their department is loaded, among %s", async (_, change) => {
  const { page } = await signedIn({ change });
  const { data } = await ask(page, "profile/getUserList", { userIds: [LUO] });
  const [chains] = (await ask(page, "profile/getAllDepartmentChains", { userIds: [LUO] })).data;
  await ask(page, "debug/awaitDepartments", { departmentIds: [DEVELOPERS] });
  await tell(page, "goToContact", { userId: LUO, ...chains!.allDepartmentInfo[0] });
  await tree(page).getByText("加载中").waitFor();
  await ask(page, "debug/awaitDepartments", { departmentIds: [] });
  await highlighted(page).filter({ hasText: data.users[0]!.name }).waitFor();
});

test("a directory that is still loading shows its progress, and can be read again if that fails", async () => {
  const { page } = await signedIn();
  const synchronise = (percent: number, code?: number) => ask(page, "debug/synchronise", { percent, code });
  await synchronise(0);
  await openDirectory(page);
  await page.getByText("加载中...").waitFor();
  await synchronise(30);
  await page.getByText("加载中30%...").waitFor();
  await synchronise(30, 4);
  const again = page.getByRole("button", { name: "重新加载" }).first();
  // After a refused request there is no further report of progress.
  await ask(page, "debug/disturb", { command: "profile/syncAllOrganizationInfo", code: 4, times: 1 });
  await again.click();
  await expect.poll(() => page.getByText("加载中").count()).toBe(0);
  await again.click();
  await page.getByText("加载中30%...").waitFor();
  await synchronise(100);
  await row(page, "院办公室").waitFor();
  await page.getByText("加载中").waitFor({ state: "detached" });
});
