import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationRecord } from "../src/bridge/conversation.ts";
import { type Organisation, openOrganisation } from "../src/engine/data/organisation.ts";
import { organisationIn } from "./app.ts";
import { listWindows } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf, tab } from "./frame.ts";
import { press } from "./input.ts";
import { listeningBrowser } from "./programs.ts";
import { frameOf, signIn, signOut } from "./signIn.ts";
import { atSignIn, colleagueOf, signedIn } from "./situations.ts";

const current = (page: Page, name: string) =>
  eventually(async () => expect(await tab(page, name).getAttribute("aria-current")).toBe("page"));
const focused = (page: Page) => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));

test("a tab that was left stays as it was, and the focus stays in the window", async () => {
  const { page } = await signedIn();
  const row = page.getByRole("option").first();
  const top = async () => (await row.boundingBox())?.y;
  const before = await top();
  await row.hover();
  await page.mouse.wheel(0, 100);
  await eventually(async () => expect(await top()).toBe(before! - 100));
  await tab(page, "通讯录").click();
  await current(page, "通讯录");
  expect(await row.isVisible()).toBe(false);

  for (const name of ["工作台", "消息"]) {
    await press("Control+Tab");
    await current(page, name);
  }
  await eventually(async () => expect(await top()).toBe(before! - 100));

  await tab(page, "消息").focus();
  for (const name of ["通讯录", "工作台", "Notaro", "Cabora", "收藏"]) {
    await press("ArrowDown");
    expect(await focused(page)).toBe(name);
  }
  await press("ArrowUp", "ArrowUp", "ArrowUp", "Enter");
  await current(page, "工作台");
  await press("Tab");
  expect(await tab(page, "收藏").evaluate((button) => button.closest("nav")!.contains(document.activeElement))).toBe(
    false,
  );

  await page.evaluate(
    () =>
      new Promise((left) => {
        addEventListener("popstate", left, { once: true });
        history.back();
      }),
  );
  await eventually(() => expect(page.url()).toContain("#/home/workbench"));
  await current(page, "工作台");
});

test("the buttons and the menu below the tabs open their windows; a break and a lost network are shown", async () => {
  const { app, page } = await signedIn();
  const titles = async () => (await listWindows()).map(({ title }) => title).sort();
  await tab(page, "收藏").click();
  await tab(page, "消息管理器").click();
  await eventually(async () => expect(await titles()).toEqual(["Kelvo", "收藏", "消息管理器"]));

  const me = frameOf(page, "林晓雨");
  const presence = (word: string) =>
    eventually(async () => expect(await me.getAttribute("title")).toBe(`林晓雨 · ${word}`));
  await tab(page, "更多").click();
  await choose(app, "休息一下", "小休");
  await presence("离开");
  await tab(page, "更多").click();
  await choose(app, "结束休息");
  await presence("在线");

  const setNetwork = (isNetworkReachable: boolean) =>
    ask(page, "debug/pushEvent", { eventName: "network/change", eventData: { isNetworkReachable } });
  const notice = page.getByText("网络不可用，请稍后再试");
  await setNetwork(false);
  await notice.waitFor();
  await setNetwork(true);
  await notice.waitFor({ state: "detached" });
});

test("only administrators see the console, and each mark of an update disappears after its click", async () => {
  const opened = listeningBrowser();
  const { app, page } = await atSignIn();
  await signIn(page, "gaoyuanhang");
  const dot = tab(page, "更多").getByRole("img", { name: "有新版本" });
  await tab(page, "更多").waitFor();
  await page.evaluate(async () =>
    ipcInvoke("send_msg_by_winId", await ipcInvoke("get_curWinId"), "showAllRedPoint", true),
  );
  await dot.waitFor();
  await tab(page, "更多").click();
  await dot.waitFor({ state: "detached" });
  await choose(app, "登录管理后台");
  await eventually(() => expect(opened()).toMatch(/^http:.*\/admin\?/));

  await signOut(page);
  await signIn(page, "linxiaoyu");
  await tab(page, "更多").click();
  const menu = await menuOf(app);
  await menu.getByRole("menuitem", { name: "关于 有新版本" }).waitFor();
  expect(await menu.getByRole("menu").first().getByRole("menuitem").allInnerTexts()).toEqual([
    "休息一下",
    "设置",
    "网络设置",
    "帮助与反馈",
    "关于",
  ]);
  expect(await dot.count()).toBe(0);
  expect((await ask(page, "message/getAdminUrl", { messageType: 1011, url: "", loginType: "" })).code).not.toBe(0);
  await choose(app, "关于");
  const isShown = async (redPointType: 0 | 1 | 2) =>
    (await ask(page, "features/redPointConfig", { mode: 1, redPointType })).data.show;
  await eventually(async () =>
    expect([await isShown(0), await isShown(1), await isShown(2)]).toEqual([false, false, true]),
  );
});

test("the organisation's web applications get tabs, which follow its changes", async () => {
  const setPolicy = (organisation: Organisation, key: string, value: object) =>
    organisation.commit(
      (change) => change.run`UPDATE policies SET value = ${JSON.stringify(value)} WHERE key = ${key}`,
    );
  const change = (organisation: Organisation) => {
    setPolicy(organisation, "tabApp", {
      show: true,
      appId: "10049",
      content_url: "https://a.example/",
      tab_title: "<i>门户",
    });
    organisation.commit((change) => change.run`UPDATE switches SET value = '4' WHERE key = 'qz256_pc_focus_tab'`);
  };
  const opened = listeningBrowser();
  const { app, page } = await atSignIn({ change });
  await signIn(page, "linxiaoyu");
  await current(page, "<i>门户");
  await page.keyboard.press("Control+Tab");
  await current(page, "消息");

  const organisation = openOrganisation(organisationIn(app.dataDir));
  setPolicy(organisation, "tabApp", { show: true, appId: "10049", content_url: "https://a.example/?target=out" });
  setPolicy(organisation, "webWorkbench", { appId: "10085", content_url: "https://b.example/" });
  organisation.close();
  for (let push = 0; push < 5; push++)
    await ask(page, "debug/pushEvent", { eventName: "workbench/appChange", eventData: {} });
  await tab(page, "日程助手").click();
  await eventually(() => expect(opened()).toBe("https://a.example/?target=out"));
  await current(page, "消息");
  // Both workbenches have the same name, so only their content shows which one is open.
  await eventually(async () => {
    await tab(page, "工作台").click();
    expect(page.url()).toContain("#/home/h5WorkbenchInline");
  });
  await current(page, "工作台");
});

test("a web page that asks for the assistant opens the help conversation, from whichever tab", async () => {
  const { page } = await signedIn();
  await page.getByRole("option").first().click();
  await tab(page, "工作台").click();
  await page.evaluate(() => ipcSend("jsOpenEnterpriseApp", { agentid: 1999000 }));
  await current(page, "消息");
  const { data } = await ask(page, "conversation/openFeedback");
  await eventually(async () =>
    expect(await page.getByRole("option", { selected: true }).getAttribute("id")).toBe(data.conversationId),
  );
});

test("a colleague's changed name is shown at once", async () => {
  const { app, page } = await signedIn();
  const row = (name: string) => page.getByRole("option").filter({ hasText: name });
  await row("陈志远(Zhiyuan Chen)").waitFor();
  await ask(await colleagueOf(app), "profile/ModifyUserInfo", { name: "陈志远", englishName: "Ted Chen" });
  await row("陈志远(Ted Chen)").waitFor();
});

test("a thousand pushes reach the store once and in order, and tabs can be changed meanwhile", async () => {
  const { page } = await signedIn();
  const { conversations } = (await ask(page, "conversation/getConversations", { filterType: "allActive" })).data;
  const counted = conversations.filter(({ isBlocked, unreadCount }) => !isBlocked && unreadCount > 0);
  await eventually(async () => expect(await tab(page, "消息").textContent()).toMatch(/^\d+$/));
  const before = Number(await tab(page, "消息").textContent());

  await page.evaluate(() => {
    const { config } = Reflect.get(document.getElementById("app")!, "__vue_app__");
    const taken: number[] = [];
    Reflect.set(globalThis, "taken", taken);
    const message = config.globalProperties.$pinia._s.get("Message");
    message.$onAction(({ name, args }: { name: string; args: [{ eventName: string; eventData: unknown }] }) => {
      if (name !== "handlePush" || args[0].eventName !== "conversation/update") return;
      const { conversations } = args[0].eventData as { conversations: ConversationRecord[] };
      taken.push(conversations[0]!.unreadCount);
    });
  });
  const taken = () => page.evaluate((): number[] => Reflect.get(globalThis, "taken"));

  const [first] = counted;
  const pushed = page.evaluate(async (record) => {
    for (let unreadCount = 1000; unreadCount > 0; unreadCount--) {
      const eventData = { conversations: [{ ...record, unreadCount }] };
      const order = { eventName: "conversation/update", eventData };
      const reply = `ipc-channel-main-2-renderer_pushed${unreadCount}` as const;
      ipcSend("ipc-channel-renderer-2-main", reply, "debug/pushEvent", order, 0);
      if (unreadCount % 5 === 0) await new Promise((resolve) => setTimeout(resolve, 10));
    }
  }, first!);
  await tab(page, "通讯录").click();
  await current(page, "通讯录");
  await tab(page, "消息").click();
  await current(page, "消息");
  expect((await taken()).length).toBeLessThan(1000);

  await pushed;
  await eventually(async () => expect(await taken()).toHaveLength(1000));
  expect(await taken()).toEqual(Array.from({ length: 1000 }, (_, at) => 1000 - at));
  await eventually(async () =>
    expect(Number(await tab(page, "消息").textContent())).toBe(before - first!.unreadCount + 1),
  );
});

test("somebody who is writing keeps the focus when the organisation adds its first tab", async () => {
  const change = (organisation: Organisation) =>
    organisation.commit((change) => change.run`UPDATE switches SET value = '4' WHERE key = 'qz256_pc_focus_tab'`);
  const { app, page } = await atSignIn({ change });
  await signIn(page, "linxiaoyu");
  await page.getByRole("option").first().click();
  await page.keyboard.type("in the middle of a w");
  const organisation = openOrganisation(organisationIn(app.dataDir));
  const value = JSON.stringify({ show: true, appId: "10049", content_url: "https://a.example/", tab_title: "门户" });
  organisation.commit((change) => change.run`UPDATE policies SET value = ${value} WHERE key = 'tabApp'`);
  organisation.close();
  await ask(page, "debug/pushEvent", { eventName: "workbench/appChange", eventData: {} });
  await tab(page, "门户").waitFor();
  await page.keyboard.type("ord");
  await page.getByText("in the middle of a word").first().waitFor();
  await current(page, "消息");
});
