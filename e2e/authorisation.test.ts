import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { ExternalOperateType } from "../src/common/codes/user.ts";
import { clickLast } from "./app.ts";
import { callWindow } from "./calling.ts";
import { CHEN, tell } from "./chatting.ts";
import { hasKeys, open, openHistory, pageOf } from "./childWindows.ts";
import { onScreen } from "./dragTo.ts";
import { ask, callsOf, heard, listen } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { button, conversationsShow as shows, signIn } from "./signIn.ts";
import { atSignIn, colleagueOf } from "./situations.ts";
import { boxOf, textIn } from "./writing.ts";

const [TANG, WU] = ["20000009", "20000057"] as [UserId, UserId];

/** This person has not yet authorised the cloud service. */
async function asTang() {
  const { app, page } = await atSignIn();
  await signIn(page, "tangyutong");
  await shows(page);
  return { app, page };
}

const phoneAnswers = (page: Page, result: number) =>
  ask(page, "debug/disturb", { command: "profile/authSaasService", code: 0, data: { result }, times: 1 });
const guard = (page: Page) => page.evaluate(() => ipcInvoke("get_global_attribute", "permission.authing"));

test("the cloud service is authorised by phone, also after it was cancelled or refused before", async () => {
  const { page } = await asTang();
  const dialog = page.getByRole("dialog", { name: "授权" });
  const toast = (text: string) => page.getByRole("status").getByText(text, { exact: true }).waitFor();
  const start = async () => {
    await button(page, "授权以使用").click();
    await dialog.getByText("授权以使用云服务").waitFor();
  };

  await start();
  await phoneAnswers(page, 161);
  await button(page, "授权").click();
  await toast("授权已取消");
  await phoneAnswers(page, 4);
  await button(page, "授权").click();
  await dialog.getByRole("alert").waitFor();
  await button(page, "我知道了").click();
  await dialog.waitFor({ state: "detached" });
  expect(await callsOf(page, "profile/closeActiveAuthorization")).toHaveLength(1);

  await start();
  const late = { command: "profile/authSaasService", code: 1, delayMs: 500, times: 1 } as const;
  await ask(page, "debug/disturb", late);
  await button(page, "授权").click();
  await page.keyboard.press("Escape");
  await dialog.waitFor({ state: "detached" });
  await ask(page, "debug/disturb", { command: "profile/canUseVoip", delayMs: 1000, times: 1 });
  await ask(page, "profile/canUseVoip");
  expect(await page.getByText("授权失败").count()).toBe(0);

  await start();
  await phoneAnswers(page, 7);
  await button(page, "授权").click();
  await toast("授权失败");
  await dialog.waitFor({ state: "detached" });

  await start();
  await page.keyboard.press("Enter");
  await toast("已授权");
  await button(page, "授权以使用").waitFor({ state: "detached" });
  expect(await guard(page)).toBe(0);
});

test("somebody whom others try to reach is invited once to authorise, and does so in the main window", async () => {
  const { app, page } = await asTang();
  for (const operation of ["showHistoryWin", "showFavoriteWin", "showSettingWin"]) await open(page, operation);
  const qiao = await colleagueOf(app, "qiaoanna");
  await page.evaluate(() => ipcInvoke("invoke_current_window", "focus"));
  await hasKeys(page);
  await page.getByRole("option").first().click();
  await boxOf(page).click();
  await qiao.ask("profile/operateExternalUserOrApply", { operateType: ExternalOperateType.kAdd, userId: TANG });
  const invitation = await eventually(async () => {
    for (const window of app.pages()) if (await button(window, "授权").count()) return window;
    throw new Error("Nobody is invited");
  });
  expect(await guard(page)).toBe(2);
  const isShown = () => invitation.evaluate(() => ipcInvoke("invoke_current_window", "isVisible"));
  await eventually(async () => expect(await isShown()).toBe(true));
  await sleep(300);
  await press(..."goes on");
  await eventually(async () => expect(await textIn(page)).toBe("goes on"));
  await clickLast(button(invitation, "授权"));
  await page.getByRole("dialog", { name: "授权" }).getByText("授权以使用外部沟通").waitFor();
  await eventually(() => expect(invitation.isClosed()).toBe(true));
  expect(await guard(page)).toBe(1);
  await phoneAnswers(page, 4);
  await button(page, "授权").click();
  await button(page, "前往关闭云服务通知").click();
  const settings = await pageOf(app, "设置");
  await settings.getByRole("checkbox", { name: "云服务邀请使用通知" }).waitFor();
  await eventually(async () => expect(await guard(page)).toBe(0));
});

test("other windows ask for authorisation in the main one, and a killed window blocks no later question", async () => {
  const { app, page } = await asTang();
  const history = await openHistory(app);
  await listen(history, "onAuthCallback");
  const [main, asker] = await Promise.all(
    [page, history].map((page) => page.evaluate(() => ipcInvoke("get_curWinId"))),
  );
  const params = {
    type: "meeting",
    preWinId: asker,
    request: "own",
    bounds: { x: 100, y: 100, width: 300, height: 273 },
  };
  const own = await open(history, "showAuthWin", params);
  await eventually(async () => expect(await guard(page)).toBe(1));
  await history.evaluate(
    ([main, asker]) => ipcInvoke("send_msg_by_winId", main!, "showAuthDialog", asker!, {}, "late"),
    [main, asker],
  );
  await eventually(async () => expect(await heard(history, "onAuthCallback")).toEqual([[10, "late"]]));

  await page.evaluate((id) => ipcInvoke("invoke_window", id, "destroy"), own);
  await eventually(async () => expect((await heard(history, "onAuthCallback")).at(-1)).toEqual([12, "own"]));
  expect(await guard(page)).toBe(0);
  await history.evaluate(
    ([main, asker]) => ipcInvoke("send_msg_by_winId", main!, "showAuthDialog", asker!, {}, "main"),
    [main, asker],
  );
  await button(page, "授权").click();
  await eventually(async () => expect((await heard(history, "onAuthCallback")).at(-1)).toEqual([0, "main"]));
});

test("an action that needed authorisation continues by itself once it is given", async () => {
  const { page } = await asTang();
  await tell(page, "historyJumpToConversation", { userId: WU });
  await page.getByRole("dialog", { name: "授权" }).getByRole("button", { name: "授权" }).click();
  await page.getByRole("heading", { name: "武长空" }).waitFor();
});

test("words that somebody writes on answer no question that comes late: nothing is authorised, and nobody is called", async () => {
  const { app, page } = await asTang();
  await tell(page, "historyJumpToConversation", { userId: CHEN });
  await page.getByRole("heading", { name: "陈志远" }).waitFor();
  const telephone = page.getByRole("toolbar").getByRole("button", { name: "语音通话" });
  await ask(page, "debug/disturb", { command: "profile/needActiveAuthorization", delayMs: 1000, times: 1 });
  await click(await onScreen(telephone));
  await click(await onScreen(boxOf(page)));
  await press(..."hello", "Enter");
  await page.getByRole("dialog", { name: "授权" }).waitFor();
  await press(..."is now a good time");
  expect(await callsOf(page, "profile/authSaasService")).toEqual([]);
  await click(await onScreen(button(page, "授权")));
  await callWindow(app);
});
