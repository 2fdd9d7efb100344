/** All ways to start or to join a call. */
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { startAgain } from "./app.ts";
import { answer, button, callWindow, hangUp } from "./calling.ts";
import { openChat, TOGETHER, ZHOU } from "./chatting.ts";
import { hasKeys, open, pageOf } from "./childWindows.ts";
import { onScreen } from "./dragTo.ts";
import { ask } from "./engine.ts";
import { tab } from "./frame.ts";
import { click, press } from "./input.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";
import { boxOf } from "./writing.ts";

const MIGRATION = "平台迁移专项组";

test("a group can be called from its chat, and other members can join by the banner", async () => {
  const { app, page } = await signedIn();
  const he = await colleagueOf(app, "hejingyi");
  const { app: chen, page: chenPage } = await signedInBeside(app, "chenzhiyuan");
  for (const who of [page, chenPage]) await who.getByRole("option").filter({ hasText: MIGRATION }).first().click();

  const callButton = chenPage.getByRole("toolbar").getByRole("button", { name: "语音通话" });
  await callButton.click();
  const picker = chenPage.getByRole("dialog");
  for (const name of ["何静怡", "孟昭阳"]) await picker.getByRole("treeitem").filter({ hasText: name }).click();
  await picker.getByRole("button", { name: "确定" }).click();
  await callWindow(chen);
  const roomId = await answer(he);
  await callButton.click();
  await chenPage.getByRole("alert").getByText("当前正在通话中").waitFor();

  const notice = page.getByRole("status").filter({ hasText: "2人正在语音通话" });
  await notice.getByRole("button", { name: "点击加入" }).click();
  const joined = await callWindow(app);
  await notice.waitFor({ state: "detached" });
  const { memberList = [] } = await ask(page, "voip/getCurrentRoom", { roomId });
  expect(memberList.filter(({ status }) => status === 2)).toHaveLength(3);

  await button(joined, "挂断").click();
  await notice.waitFor();
});

test("a link can call one person or several", async () => {
  const { app, page } = await signedIn({
    change: (organisation) =>
      organisation.commit((change) => {
        const { agent } = change.row<{ agent: number }>`SELECT agent FROM apps WHERE is_for_all LIMIT 1`!;
        for (const [code, kind, accounts] of [
          ["one", "single_voip", ["chenzhiyuan"]],
          ["several", "multi_voip", ["chenzhiyuan", "zhouruotong"]],
        ] as const)
          change.run`INSERT INTO launch_codes VALUES (${code}, ${kind}, ${agent}, ${JSON.stringify(accounts)}, unixepoch() + 1000)`;
      }),
  });
  const chen = await colleagueOf(app);
  const follow = (code: string) => startAgain(app, `dezaziduze://launch?type=openvoip&launch_code=${code}`);
  await follow("one&is_video=1");
  const video = await callWindow(app);
  await button(video, "转语音通话").waitFor();
  await hangUp(video);

  await follow("several");
  const call = await callWindow(app);
  await answer(chen);
  await follow("several");
  const dialog = page.getByRole("dialog").filter({ hasText: "当前正在通话中" });
  await dialog.getByRole("button", { name: "确定" }).click();

  // What somebody wants in one window is answered in front of them, also if they have written last in the main one.
  await openChat(page, TOGETHER);
  await boxOf(page).click();
  await press(..."ok", "Enter");
  const event = { screenX: 100, screenY: 100 };
  const userInfo = { userId: ZHOU, name: "周若彤" };
  await open(page, "showProfileWin", { userInfo, title: "周若彤", isSelfForceSend: true, event });
  const card = await pageOf(app, "周若彤");
  await hasKeys(card);
  await click(await onScreen(card.getByRole("button", { name: "语音通话" })));
  await dialog.waitFor();
  await hasKeys(page);
  await press("Enter");
  await dialog.waitFor({ state: "detached" });
  await hangUp(call);
});

test("one person can be called from the directory, a card or a chat", async () => {
  const { app, page } = await signedIn();
  await colleagueOf(app, "zhouruotong");
  await tab(page, "通讯录").click();
  await page.getByRole("treeitem").filter({ hasText: "收藏通讯录" }).first().click();
  await page.getByRole("treeitem").filter({ hasText: "周若彤" }).first().click();
  const inDirectory = async () => page.getByRole("article");
  const onCard = async () => {
    await tab(page, "消息").click();
    await page.getByRole("option").filter({ hasText: MIGRATION }).first().click();
    await page.getByRole("complementary", { name: "群成员" }).getByRole("treeitem", { name: "周若彤" }).click();
    return page.getByRole("dialog", { name: "周若彤" });
  };
  /** The call has opened the chat. */
  const inChat = async () => page.getByRole("toolbar");
  const call = (place: Locator) => place.getByRole("button", { name: "语音通话" }).click();

  for (const show of [inDirectory, onCard, inChat]) {
    await call(await show());
    await hangUp(await callWindow(app));
  }
});
