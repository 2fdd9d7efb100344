/** Several people use the organisation's applications at the same time. */

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openOrganisation } from "../src/engine/data/organisation.ts";
import { drawPicture } from "../src/engine/message/drawing.ts";
import type { Day } from "../src/engine/sites/days.ts";
import { askForLeave } from "../src/engine/sites/leave/changes.ts";
import { newPort } from "../src/engine/sites/tables.ts";
import { SampleApp } from "../src/engine/workbench/sampleApps.ts";
import { organisationIn } from "./app.ts";
import { CHEN, LIN } from "./chatting.ts";
import { eventually } from "./eventually.ts";
import { type ForeignPage, followPages } from "./foreignPages.ts";
import { tab } from "./frame.ts";
import { click, press } from "./input.ts";
import { program } from "./programs.ts";
import { signedIn, signedInBeside } from "./situations.ts";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).first();

async function atWorkbench(page: Page) {
  const pageAt = await followPages(page);
  await tab(page, "工作台").click();
  await button(page, "会议室预订").waitFor();
  return { leave: pageAt("//127.0.0.5:"), rooms: pageAt("//127.0.0.6:") };
}

/** As when the client of another account that served them does not answer. */
function moveSites(dataDir: string) {
  const stored = openOrganisation(organisationIn(dataDir));
  stored.commit((change) => {
    change.run`UPDATE policies SET value = (SELECT value FROM policies WHERE key = 'sitesPort') WHERE key = 'formerSitesPort'`;
    change.run`UPDATE policies SET value = ${String(newPort())} WHERE key = 'sitesPort'`;
  });
  stored.close();
}

const TEXT = "document.querySelector('main').innerText";

test("a form that was filled in before the sites have moved to another port is sent as it is", async () => {
  const { app, page } = await signedIn();
  const { leave } = await atWorkbench(page);
  await button(page, "请假申请").click();
  await leave.click("nav .button");
  await leave.fill("textarea", "搬家");
  const former = await leave.read("location.port");

  moveSites(app.dataDir);
  await leave.click("form button:not([type])");

  await expect.poll(() => leave.read(TEXT)).toMatch(/审批中[\s\S]*搬家/);
  expect(await leave.read("location.port")).not.toBe(former);
});

test.each<[string, string, (page: ForeignPage) => Promise<void>, string, RegExp]>([
  ["a request for leave", "请假申请", (page) => page.click("nav .button"), "textarea", /审批中[\s\S]*home/],
  ["a comment on a request", "1 待我审批", (page) => page.click("ul a"), "[name=answer]", /已批准[\s\S]*home/],
  [
    "the title of an announcement",
    "通知公告",
    async (page) => {
      await page.click("[href='/new']");
      await page.fill("textarea", "正文");
    },
    "[name=title]",
    /^home[\s\S]*正文/,
  ],
])(
  "Enter does not send %s, whoever closes its tab is asked first, and its button sends it without a question",
  async (_, entry, open, field, sent) => {
    const { page } = await signedIn({
      change: (organisation) =>
        organisation.commit((change) => {
          change.run`UPDATE people SET is_administrator = 1 WHERE id = ${LIN}`;
          const [firstDay, lastDay] = ["2030-01-01", "2030-01-02"] as [Day, Day];
          askForLeave(change, CHEN, LIN, 1, { kind: "年假", firstDay, lastDay, reason: "", deputy: "", picture: "" });
        }),
    });
    const form = (await followPages(page))("//127.0.0.");
    await tab(page, "工作台").click();
    await button(page, entry).click();
    await open(form);
    await eventually(async () => {
      const place = await form.read(`(({ x, y }) => [screenX + x + 9, screenY + outerHeight - innerHeight + y + 9])(
      document.querySelector("${field}").getBoundingClientRect())`);
      const [x, y] = place as [number, number];
      await click({ x, y });
      expect(await form.read(`document.hasFocus() && document.activeElement.matches("${field}")`)).toBe(true);
    });
    await press(..."home", "Enter", "Control+w");
    const question = page.getByRole("dialog").filter({ hasText: "网页中填写的内容可能尚未保存" });
    await question.getByRole("button", { name: "取消" }).click();
    await form.click("form button:not([type], :disabled)");
    await expect.poll(() => form.read(TEXT)).toMatch(sent);
    expect(await question.count()).toBe(0);
  },
);

test("a request for leave reaches the superior at once, and the decision comes back", async () => {
  const { app, page } = await signedIn();
  const picture = join(app.dataDir, "证明.png");
  writeFileSync(picture, drawPicture("证明", 40, 30));
  program("zenity", `echo ${picture}`);
  const superior = (await signedInBeside(app, "shenjiashu")).page;
  const decided = await atWorkbench(superior);
  await button(superior, "0 待我审批").click();
  await expect.poll(() => decided.leave.read(TEXT)).toContain("没有记录");
  await superior.getByRole("tab", { name: "工作台" }).click();

  const { leave, rooms } = await atWorkbench(page);
  await button(page, "请假申请").click();
  await leave.click("nav .button");
  await leave.fill("textarea", "搬家");
  await page.getByRole("tab", { name: "工作台" }).click();
  await button(page, "会议室预订").click();
  await rooms.read("document.querySelector('table').tagName");
  await page.getByRole("tab", { name: "请假申请" }).click();

  await leave.click("#choose-deputy");
  await page.getByRole("combobox", { name: "搜索" }).fill("czy");
  await page.locator(".picker-frame").getByRole("treeitem", { name: "陈志远" }).first().click();
  await button(page, "确定").click();
  await expect.poll(() => leave.read("document.querySelector('#deputy-name').textContent")).toBe("陈志远");
  await leave.click("#choose-picture");
  await expect.poll(() => leave.read("document.querySelector('#picture-shown').naturalWidth")).toBe(40);
  await expect.poll(() => leave.read("document.querySelector('#picture-state').textContent")).toBe("已添加");
  await leave.click("form button:not([type])");
  await expect.poll(() => leave.read(TEXT)).toMatch(/审批中[\s\S]*搬家[\s\S]*陈志远/);
  await page.getByRole("button", { name: "后退" }).locator("visible=true").click();
  await expect.poll(() => leave.read(TEXT)).toContain("申请已提交");

  await button(superior, "1 待我审批").click();
  await decided.leave.click("ul a");
  await expect.poll(() => decided.leave.read("document.querySelector('main img').naturalWidth")).toBe(40);
  await decided.leave.click("[value=approved]");
  await tab(superior, "消息").click();
  await superior.getByRole("option", { name: /请假申请/ }).click();
  await superior.getByRole("button", { name: /林晓雨申请年假/ }).waitFor();

  await tab(page, "消息").click();
  await page.getByRole("option", { name: /请假申请/ }).click();
  await page.getByRole("button", { name: /年假已批准/ }).waitFor();
});

test("if two people book a meeting room at once, one gets it; a removed application leaves the workbench", async () => {
  const { app, page } = await signedIn();
  const other = (await signedInBeside(app, "chenzhiyuan")).page;
  const both = [page, other];
  const sites = await Promise.all(
    both.map(async (one) => {
      const { rooms } = await atWorkbench(one);
      await button(one, "会议室预订").click();
      await rooms.click("nav a:nth-child(2)");
      await rooms.read("document.querySelector('[aria-current]').matches(':nth-child(2)') || missing");
      return rooms;
    }),
  );
  await Promise.all(sites.map((rooms) => rooms.click("[value='1-10']")));
  const told = () => Promise.all(sites.map((rooms) => rooms.read(TEXT)));
  await expect
    .poll(async () => (await told()).sort())
    .toEqual([expect.stringContaining("分享到聊天"), expect.stringMatching(/刚刚被(林晓雨|陈志远)预订/)]);

  const winner = String((await told())[0]).includes("分享到聊天") ? 0 : 1;
  const loser = both[1 - winner]!;
  await sites[winner]!.click("#share");
  const picker = both[winner]!.getByRole("dialog");
  await picker.getByText("平台迁移专项组").first().click();
  await picker.getByRole("button", { name: "确认" }).click();
  await tab(loser, "消息").click();
  await loser.getByRole("option", { name: /平台迁移专项组/ }).click();
  await loser
    .getByText(/10:00–11:00 松涛厅/)
    .first()
    .waitFor();
  await tab(loser, "工作台").click();

  const { commit, close } = openOrganisation(organisationIn(app.dataDir));
  commit((change) => {
    change.run`UPDATE apps SET is_for_all = 0 WHERE id = ${SampleApp.rooms}`;
    change.announce("appsChanged", {});
  });
  close();
  await expect.poll(() => loser.getByRole("tab").allInnerTexts()).toEqual(["工作台"]);
  await button(loser, "考勤打卡").waitFor();
  expect(await button(loser, "会议室预订").count()).toBe(0);
});
