import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { ConversationId } from "../src/bridge/ids.ts";
import { startBus, type TestBus } from "./bus.ts";
import { createGroup, field, listOf, messages, openChat, say, sayMany, staysAtEnd, TOGETHER } from "./chatting.ts";
import { theWindow } from "./childWindows.ts";
import { currentWorkspace, goToWorkspace, isUrgent } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { tab } from "./frame.ts";
import { press } from "./input.ts";
import { startNoticeService } from "./noticeService.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { show } from "./tabPages.ts";
import { talkingSite } from "./talkingSite.ts";
import { startTrayHost } from "./trayHost.ts";

const CHEN = "陈志远(Zhiyuan Chen)";

async function ownBus(): Promise<TestBus> {
  const bus = await startBus();
  onTestFinished(bus.stop);
  return bus;
}

const isFocused = (page: Page) => page.evaluate(() => ipcInvoke("invoke_main_window", "isFocused"));

async function minimise(page: Page): Promise<void> {
  await page.evaluate(() => ipcInvoke("invoke_main_window", "minimize"));
  await eventually(async () =>
    expect(await page.evaluate(() => ipcInvoke("invoke_main_window", "isMinimized"))).toBe(true),
  );
}

test("a new message shows a notification wherever the window is, and a click on it opens the chat", async () => {
  const bus = await ownBus();
  const notices = await startNoticeService(bus);
  const { app, page } = await signedIn({ env: bus.env });
  const chen = await colleagueOf(app);
  onTestFinished(() => goToWorkspace(0));
  const ways: Record<string, () => Promise<unknown>> = {
    minimised: () => minimise(page),
    hidden: () => page.evaluate(() => ipcInvoke("invoke_main_window", "hide")),
    "on another workspace": () => goToWorkspace(1),
  };
  for (const [way, putAway] of Object.entries(ways)) {
    await page.getByRole("navigation").getByRole("button", { name: "通讯录" }).click();
    await putAway();
    await eventually(async () => expect([way, await isFocused(page)]).toEqual([way, false]));
    await say(chen, `<b>${way}</b> & "more"`);
    const text = `&lt;b>${way}&lt;/b> &amp; "more"`;
    await eventually(() => expect(notices.standing()).toEqual([[CHEN, text]]));
    notices.click(CHEN);
    await field(page).and(page.locator(":focus")).waitFor();
    await eventually(async () => expect([way, await isFocused(page)]).toEqual([way, true]));
    await messages(page).filter({ hasText: way }).waitFor();
    await eventually(async () => expect(await currentWorkspace()).toBe(0));
  }
});

test("notifications and the shortcut show what is new in the open chat to somebody who has scrolled up", async () => {
  const bus = await ownBus();
  const notices = await startNoticeService(bus);
  const { app, page } = await signedIn({ env: bus.env });
  const chen = await colleagueOf(app);
  for (const row of await page.locator("[role=option][id]").all()) {
    const conversationId = (await row.getAttribute("id")) as ConversationId;
    await ask(page, "conversation/clearConversationUnreadCount", { conversationId }); // the shortcut leads there first
  }
  const other = await createGroup(chen, "项目");
  await openChat(page, TOGETHER);
  await sayMany(chen, "earlier", 40);
  const last = messages(page).last();
  const present = async () => {
    await page.evaluate(() => ipcInvoke("invoke_main_window", "present"));
    await eventually(async () => expect(await isFocused(page)).toBe(true));
  };
  const ways: Record<string, () => unknown> = {
    notification: () => notices.click(CHEN),
    shortcut: async () => {
      await present();
      await press("Shift+Alt+s");
    },
    "notification from another chat": async () => {
      await present();
      await tab(page, "消息").click();
      await openChat(page, other);
      notices.click(CHEN);
    },
  };
  for (const [way, follow] of Object.entries(ways)) {
    await staysAtEnd(page);
    await listOf(page).evaluate((list) => {
      list.scrollBy(0, -1000);
      return new Promise(requestAnimationFrame); // the client has heard of it then
    });
    await page.getByRole("navigation").getByRole("button", { name: "通讯录" }).click();
    await minimise(page);
    await say(chen, way);
    await eventually(() => expect(notices.standing()).toEqual([[CHEN, way]]));
    await follow();
    await last.filter({ hasText: way }).waitFor();
    await staysAtEnd(page);
  }
});

test("many messages show one notification for each chat, which goes when the chat is read or left", async () => {
  const bus = await ownBus();
  const notices = await startNoticeService(bus);
  const { app, page } = await signedIn({ env: bus.env });
  const chen = await colleagueOf(app);
  const group = await createGroup(chen, "项目");
  await minimise(page);
  for (let number = 1; number <= 500; number++) {
    await say(chen, `chat ${number}`);
    const texts = [{ type: "text" as const, content: `group ${number}` }];
    await ask(chen, "message/sendMessage", { conversationId: group, texts });
  }
  const latest = [
    [CHEN, "chat 500"],
    ["项目", `${CHEN}：group 500`],
  ];
  await eventually(() => expect(notices.standing().sort()).toEqual(latest.sort()));
  expect(notices.count()).toBeLessThan(100);
  await ask(page, "conversation/clearConversationUnreadCount", { conversationId: group });
  await eventually(() => expect(notices.standing()).toEqual([latest[0]]));
  await ask(page, "profile/logout");
  await eventually(() => expect(notices.standing()).toEqual([]));
});

test("the notification of a recalled message is replaced by the newest remaining one", async () => {
  const bus = await ownBus();
  const notices = await startNoticeService(bus);
  const { app, page } = await signedIn({ env: bus.env });
  const chen = await colleagueOf(app);
  await minimise(page);
  await say(chen, "first");
  await eventually(() => expect(notices.standing()).toEqual([[CHEN, "first"]]));
  const last = await say(chen, "last");
  await eventually(() => expect(notices.standing()).toEqual([[CHEN, "last"]]));
  await ask(chen, "message/revokeMessage", { messageId: last });
  await eventually(() => expect(notices.standing()).toEqual([[CHEN, "first"]]));
});

test.each<[string, (bus: TestBus) => unknown]>([
  ["without a service for notices", () => {}],
  [
    "with a service that never answers",
    (bus) => {
      const name = "org.freedesktop.Notifications";
      return bus.serve(name, { [`${name}.GetCapabilities`]: () => undefined });
    },
  ],
])("%s a new message marks the window in the task bar, blinks in the tray and plays the sound", async (_, prepare) => {
  const bus = await ownBus();
  await prepare(bus);
  const tray = await startTrayHost(bus);
  const { app, page } = await signedIn({ env: bus.env });
  const chen = await colleagueOf(app);
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function (this: HTMLMediaElement) {
      this.addEventListener("playing", () => document.body.setAttribute("data-heard", this.src));
      return play.call(this);
    };
  });
  const { id } = await theWindow("Kelvo");
  await minimise(page);
  expect(await isUrgent(id)).toBe(false);
  await eventually(() => expect(tray.hasIcon()).toBe(true));
  const before = tray.changes();
  await say(chen, "hello");
  await eventually(async () => expect(await isUrgent(id)).toBe(true));
  await eventually(() => expect(tray.changes() - before).toBeGreaterThan(2));
  await page.locator("body[data-heard$='/newMsgComeIn.wav']").waitFor();
  await page.evaluate(() => ipcInvoke("invoke_main_window", "show"));
  await page.evaluate(() => ipcInvoke("invoke_main_window", "focus"));
  await eventually(async () => expect(await isUrgent(id)).toBe(false));
});

test("a click on an application's notification opens its page", async () => {
  const bus = await ownBus();
  const notices = await startNoticeService(bus);
  const apps = await talkingSite();
  const home = `${apps.origin}/a`;
  const { page } = await signedIn({
    env: bus.env,
    change: (organisation) => organisation.commit((change) => change.run`UPDATE apps SET home_url = ${home}`),
  });
  await show(page, home);
  const notify = `new Notification("Task").onclick = () => window.focus()`;
  expect(await apps.run("/a", `Notification.requestPermission((is) => { ${notify} })`)).toBe("granted");
  await eventually(() => expect(notices.standing().map(([title]) => title)).toEqual(["Task"]));
  await page.getByRole("navigation").getByRole("button", { name: "消息", exact: true }).click();
  await minimise(page);
  notices.click("Task");
  await expect.poll(() => apps.run("/a", "document.visibilityState")).toBe("visible");
  await eventually(async () => expect(await isFocused(page)).toBe(true));
});
