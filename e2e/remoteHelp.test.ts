import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import type { Client } from "../src/engine/testing/client.ts";
import { type App, organisationIn } from "./app.ts";
import { answer, invitationOf } from "./calling.ts";
import { CHEN, LIN, openChat, recordOf, TOGETHER, ZHOU } from "./chatting.ts";
import { open, pageOf, theWindow } from "./childWindows.ts";
import { askToClose, listWindows, titlesByHeight } from "./desktop.ts";
import { onScreen } from "./dragTo.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { click, press } from "./input.ts";
import { pageWith } from "./invitations.ts";
import { openSettings, startAs } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { open as openText, textIn } from "./writing.ts";

const CONTROLS = "远程协助-正在控制 陈志远(Zhiyuan Chen)的电脑";
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/** Starts a session. Type 2 asks to control, type 3 to be controlled. */
async function begin(page: Page, type: 2 | 3, me: UserId): Promise<void> {
  const [currentConversation, { data: currUserInfo }] = await Promise.all([
    recordOf(page, TOGETHER),
    ask(page, "profile/getUser", { userId: me }),
  ]);
  await open(page, "showRemoteCallingWin", { params: { type, currUserInfo, currentConversation } });
}

/** Checks that only the main windows are open and that nobody is in a room. */
async function isOver(...clients: App[]): Promise<void> {
  for (const app of clients) {
    await eventually(async () => {
      const titles = await Promise.all(app.pages().map((page) => page.title()));
      expect(titles.filter(Boolean)).toEqual(["Kelvo"]);
      expect(await button(app.mainPage(), "断开").count()).toBe(0);
      expect(await ask(app.mainPage(), "voip/getCurrentRoom")).toMatchObject({ code: 1 });
    });
  }
}

test("somebody who offers their computer is seen by the other person, and can end that in the bar", async () => {
  const { app: lin, page } = await signedIn();
  const display = await startVirtualDisplay();
  onTestFinished(display.stop);
  const there = { organisation: organisationIn(lin.dataDir), env: { DISPLAY: display.name } };
  const { app: chen, page: other } = await startAs("chenzhiyuan", there);
  await Promise.all([openChat(page, TOGETHER), openChat(other, TOGETHER)]);

  await begin(other, 3, CHEN);
  await button(await pageWith(lin, "text=正在邀请你控制他的电脑"), "接 受").click();
  const [bar, controller] = await Promise.all([pageWith(chen, "text=正在远程控制你的电脑"), pageOf(lin, CONTROLS)]);
  await controller.locator("canvas:not(.empty)").waitFor();
  await page.getByText("正在控制对方的电脑，按下“Shift+ESC”键可以结束控制").waitFor();
  await other.getByText("林晓雨正在控制你的电脑，按下“Shift+ESC”键可以停止受控").waitFor();

  // The controls can be moved away from what they cover.
  const { x, y } = (await controller.locator(".grip").boundingBox())!;
  await controller.mouse.move(x + 8, y + 8);
  await controller.mouse.down();
  await controller.mouse.move(x + 108, y - 192, { steps: 3 });
  await controller.mouse.up();
  expect(await controller.locator(".grip").boundingBox()).toMatchObject({ x: x + 100, y: y - 200 });

  await button(bar, "结束").click();
  await isOver(lin, chen);
});

test("people who have switched remote help off are not asked, and a refusal ends the request", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const askLin = () =>
    ask(chen, "voip/createVoipRoom", { conversationId: TOGETHER, userIds: [LIN, CHEN], voipType: 2, roomId: 0 });
  const isFree = () =>
    eventually(async () => expect(await ask(chen, "voip/getCurrentRoom")).toMatchObject({ code: 1 }));

  await openChat(page, TOGETHER);
  const helpButton = page.getByRole("toolbar").getByRole("button", { name: "远程协助" });
  await helpButton.waitFor();
  const settings = await openSettings(page);
  await settings.getByRole("tab", { name: "通用" }).click();
  const wantsHelp = settings.getByRole("checkbox", { name: "远程协助" });
  await wantsHelp.uncheck();
  await helpButton.waitFor({ state: "detached" });
  await askLin();
  await ask(chen, "debug/moveClock", { seconds: 61 });
  await isFree();
  expect(await listWindows()).toHaveLength(2);

  await wantsHelp.check();
  await helpButton.waitFor();
  await settings.close();
  await askLin();
  const request = await pageWith(app, "text=正在请求远程控制你的电脑");
  if (process.env.LOOK) await request.screenshot({ path: `${process.env.LOOK}/request.png` });
  await button(request, "拒 绝").click();
  await isFree();
  await isOver(app);
});

test("somebody who waits for an answer is told when none will come, and the next request works", async () => {
  const { app, page } = await signedIn();
  const waits = async () => {
    await begin(page, 2, LIN);
    return pageOf(app, "远程协助");
  };
  await waits();
  await isOver(app); // Chen is not signed in
  const chen = await colleagueOf(app);
  const reject = async () =>
    ask(chen, "voip/rejectEnterVoipRoom", { reason: 1, roomId: (await invitationOf(chen)).roomId });
  const conversationId = `S:${CHEN}_${ZHOU}` as ConversationId;

  const ends: ((dialog: Page) => Promise<unknown>)[] = [
    reject,
    () => ask(chen, "debug/moveClock", { seconds: 61 }),
    (dialog) => button(dialog, "取消").click(),
    async () => askToClose((await theWindow("远程协助")).id),
  ];
  for (const end of ends) {
    const rung = chen.heard("voip/invite").length;
    const dialog = await waits();
    await eventually(() => expect(chen.heard("voip/invite")).toHaveLength(rung + 1));
    await end(dialog);
    await isOver(app);
  }
  await ask(chen, "voip/createVoipRoom", { conversationId, userIds: [CHEN, ZHOU], voipType: 0, roomId: 0 });
  await waits();
  await isOver(app);
});

test("a session ends on both sides, whichever side ends it", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await openChat(page, TOGETHER);
  const leave = async (colleague: Client) =>
    ask(colleague, "voip/closeVoipRoom", { roomId: (await invitationOf(colleague)).roomId, reason: 1 });
  const ends: ((controller: Page) => Promise<unknown>)[] = [
    () => button(page, "断开").click(),
    (controller) => button(controller, "结束").click(),
    (controller) => button(controller, "关闭").click(),
    async () => askToClose((await theWindow(CONTROLS)).id),
    () => leave(chen),
    async () => ask(chen, "profile/logout"),
  ];
  for (const end of ends) {
    const rung = chen.heard("voip/invite").length;
    await begin(page, 2, LIN);
    await eventually(() => expect(chen.heard("voip/invite")).toHaveLength(rung + 1));
    await answer(chen);
    await end(await pageOf(app, CONTROLS));
    await isOver(app);
    expect(await listWindows()).toHaveLength(1);
    if (end !== ends.at(-1)) expect(await ask(chen, "voip/getCurrentRoom")).toMatchObject({ code: 1 });
  }
});

test.each([
  ["does not cover the text of somebody who writes meanwhile", 0, "Kelvo"],
  ["comes in front of somebody who only waits", 3000, CONTROLS],
])("the other computer, which is seen once its owner agrees, %s", async (_, pauseMs, front) => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const box = await openText(page, "周若彤");
  await begin(page, 2, LIN);
  await pageOf(app, "远程协助");
  await click(await onScreen(box));
  await press(..."first");
  await eventually(() => expect(chen.heard("voip/invite")).toHaveLength(1));
  await sleep(pauseMs);
  await answer(chen);
  await theWindow(CONTROLS);
  await eventually(async () => expect((await titlesByHeight()).at(-1)).toBe(front));
  await press(..."second"); // it takes no keys, or they would go to the other computer
  expect(await textIn(page)).toBe("firstsecond");
});
