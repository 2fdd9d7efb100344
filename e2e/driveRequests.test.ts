/** Requests of the drive's pages that need an answer of the person, and small chats beside a document. */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { App } from "./app.ts";
import { pressLast } from "./app.ts";
import { CHEN, createGroup, field, LIN, listOf, messages, openChat, say, TOGETHER, ZHOU } from "./chatting.ts";
import { inStore, pageOf } from "./childWindows.ts";
import { askToClose, type DesktopWindow, listWindows, titlesByHeight } from "./desktop.ts";
import { ask, callsOf } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { dialogPage, signOut } from "./signIn.ts";
import { colleagueOf, signedIn } from "./situations.ts";
import { boxOf, peopleList, textIn, unsent } from "./writing.ts";

const PEOPLE_WIDTH = 602;
const CHATS_WIDTH = 300;
const TALK_WIDTH = 340;

const want = (page: Page, eventName: string, data: object) =>
  ask(page, "debug/pushEvent", { eventName, eventData: { data } });

/** The windows of one kind, which all have the same width. */
const windowsOf = async (width: number) => (await listWindows()).filter(({ bounds }) => bounds.width === width);

function windowOf(width: number): Promise<DesktopWindow> {
  return eventually(async () => {
    const [window] = await windowsOf(width);
    if (!window) throw new Error(`No window is ${width} wide`);
    return window;
  });
}

const talkWith = ({ pages }: App, name: string) =>
  eventually(async () => {
    for (const page of pages()) {
      if (await page.locator("#mini_message_context h1").getByText(name).isVisible()) return page;
    }
    throw new Error(`There is no small chat with ${name}`);
  });

const point = { positionX: 700, positionY: 500 };

test("each question of the drive gets one answer, also when its window is replaced, closed or signed out", async () => {
  const { page } = await signedIn();
  const questions: [name: string, asked: object, width: number][] = [
    ["cabora/kelvo_selectContacts", { ...point, selectedContacts: [CHEN], type: "" }, PEOPLE_WIDTH],
    ["cabora/kelvo_selectContactsForMVDrive", { ...point, disabledUserIds: [LIN], title: "共享给" }, PEOPLE_WIDTH],
    ["cabora/kelvo_forwardDocumentsToKelvo", {}, PEOPLE_WIDTH],
    ["cabora/kelvo_showForwardDialogForNotaros", { ...point, from: "headerbar", docId: "w" }, CHATS_WIDTH],
  ];
  const answersTo = async (name: string) =>
    (await callsOf(page, name)).map((answer) => {
      const { request_data, ...chosen } = answer as { request_data: { data: { requestId: string } } };
      return [request_data.data.requestId, ...Object.values(chosen).flat()];
    });
  // The engine does not answer questions about people.
  await ask(page, "debug/disturb", { command: "profile/getUserList", silent: true });

  for (const [name, asked, width] of questions) {
    for (const requestId of ["first", "second"]) await want(page, name, { ...asked, requestId });
    await askToClose((await windowOf(width)).id);
    await eventually(async () => expect((await answersTo(name)).sort()).toEqual([["first"], ["second"]]));
    await eventually(async () => expect(await windowsOf(width)).toEqual([]));
  }

  const [[name, asked]] = questions as [(typeof questions)[0]];
  await want(page, name, { ...asked, requestId: "third" });
  await windowOf(PEOPLE_WIDTH);
  await signOut(page);
  await page.locator("#accountInput").waitFor();
  await eventually(async () => expect((await answersTo(name)).sort()).toEqual([["first"], ["second"], ["third"]]));
});

test("small chat windows open at their given places and keep text that could not be sent", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const group = await createGroup(page, "<img src=x onerror=alert(1)>");
  const conversationIds = [TOGETHER, group, `S:${LIN}_${ZHOU}`];
  const data = { positionX: 100, positionY: 100, isBottomLeftPosition: false, docId: "w", conversationIds };
  await want(page, "cabora/kelvo_openDiscussWindows", data);
  await eventually(async () => {
    const places = (await windowsOf(TALK_WIDTH)).map(({ bounds: { x, y } }) => [x, y]);
    expect(places.sort()).toEqual([
      [150, 150],
      [200, 200],
      [250, 250],
    ]);
  });

  const many = await talkWith(app, "<img src=x");
  await many.getByRole("button", { name: "@", exact: true }).click();
  await peopleList(many).getByText("陈志远").click();
  await many.getByRole("button", { name: "表情", exact: true }).click();
  const faces = await eventually(async () => {
    for (const one of app.pages()) if (await one.getByRole("listbox", { name: "表情" }).isVisible()) return one;
    throw new Error("There are no faces");
  });
  await faces.getByRole("listbox", { name: "表情" }).click({ position: { x: 16, y: 16 } });
  await boxOf(many).locator("img").waitFor();
  await boxOf(many).press("Enter");
  await eventually(() => {
    const received = chen.heard("message/receiveEnd").flatMap((push) => push.messages);
    const said = received.flatMap((message) => ("richMessage" in message ? message.richMessage : []));
    expect(said).toEqual(expect.arrayContaining([{ atUserId: CHEN }, { emotion: expect.any(String) }]));
  });

  // The window is narrower than a card beside its read mark would like to be.
  const record = { title: "长".repeat(40), forwardMessages: [] };
  await ask(page, "message/sendMessage", { conversationId: group, forward: record });
  const line = messages(many).filter({ hasText: record.title }).locator("[data-card]");
  const edges = await line.evaluate((card) => [
    card.firstElementChild!.getBoundingClientRect().left,
    card.nextElementSibling!.getBoundingClientRect().right,
  ]);
  expect(edges[0]).toBeGreaterThan(edges[1]!);

  // A minimised chat can be opened again, a closed one cannot. Both work even if the engine does not answer.
  await ask(page, "debug/disturb", { command: "cabora/kelvo_onDiscussWindowClose", silent: true });
  await many.getByRole("button", { name: "最小化" }).click();
  const one = await talkWith(app, "陈志远");
  await field(one).fill("没有写完");
  await one.getByRole("button", { name: "关闭" }).click();
  await eventually(async () => expect(await windowsOf(TALK_WIDTH)).toHaveLength(1));
  expect(await callsOf(page, "cabora/kelvo_onDiscussWindowHide")).toMatchObject([
    { docId: "w", conversationId: group },
  ]);
  expect(await callsOf(page, "cabora/kelvo_onDiscussWindowClose")).toEqual([{ docId: "w", conversationId: TOGETHER }]);
  await openChat(page, TOGETHER);
  await eventually(async () => expect(await textIn(page)).toBe("没有写完"));

  await ask(page, "debug/disturb", { command: "message/sendMessage", silent: true, times: 1 });
  const last = await talkWith(app, "周若彤");
  await field(last).fill("没有回音");
  await field(last).press("Enter");
  await listOf(last).getByText("没有回音").waitFor();
  await want(page, "cabora/kelvo_closeDiscussWindow", { docId: "w" });
  await eventually(async () => expect(await windowsOf(TALK_WIDTH)).toEqual([]));
  await openChat(page, `S:${LIN}_${ZHOU}`);
  await unsent(page).getByText("没有回音").waitFor();
  expect(await messages(page).getByText("没有回音").count()).toBe(0);
});

test("chats can be chosen by keyboard alone, and a dialog above the small window does not close it", async () => {
  const { app, page } = await signedIn();
  const asked = { ...point, from: "", docId: "w", requestId: "q" };
  await want(page, "cabora/kelvo_showForwardDialogForNotaros", asked);
  const selector = await eventually(async () => {
    for (const one of app.pages()) if (await one.getByRole("heading", { name: "转发到" }).isVisible()) return one;
    throw new Error("Nobody is asked for chats");
  });
  const search = selector.getByRole("combobox");
  await search.and(selector.locator(":focus")).waitFor();
  for (const key of ["ArrowDown", "ArrowDown", "Enter"]) await search.press(key);
  await selector.getByText("已选择1个聊天：").waitFor();

  // A person who has to agree to an invitation cannot be chosen.
  await search.fill("俞清和");
  await selector.getByRole("option", { name: "俞清和" }).waitFor();
  await search.press("Enter");
  await (await dialogPage(app)).getByRole("button", { name: "取消" }).press("Enter");
  await search.and(selector.locator(":focus")).waitFor();
  expect(await search.inputValue()).toBe("");
  await pressLast(selector, "Enter");
  await eventually(async () =>
    expect(await callsOf(page, "cabora/kelvo_showForwardDialogForNotaros")).toEqual([
      { selectedConversations: [expect.stringMatching(/^[RS]:/)], request_data: { data: asked } },
    ]),
  );
});

test("a message forwarded from a small chat window arrives although the window is closed at once", async () => {
  const { app, page } = await signedIn();
  for (const text of ["甲", "乙"]) await say(page, text);
  const data = { ...point, isBottomRightPosition: false, conversationId: TOGETHER, docId: "w" };
  await want(page, "cabora/kelvo_openDiscussWindow", data);
  const talk = await talkWith(app, "陈志远");
  await messages(talk).getByText("乙").waitFor();
  await inStore(talk, "setShowMultiSelectCheckbox", true);
  for (const text of ["甲", "乙"]) {
    await messages(talk).filter({ hasText: text }).getByRole("checkbox").click();
  }
  await ask(page, "debug/disturb", { command: "message/forwardMessage", delayMs: 500 });
  await talk.getByRole("button", { name: "逐条转发" }).click();
  const selector = await pageOf(app, "选择聊天");
  await selector.getByRole("option", { name: "文件传输助手" }).click();
  await selector.getByRole("button", { name: "确认" }).click();
  await eventually(async () => expect(await callsOf(page, "message/forwardMessage")).toHaveLength(1));
  await talk.getByRole("button", { name: "关闭" }).click();
  await eventually(async () => expect(await windowsOf(TALK_WIDTH)).toEqual([]));
  await eventually(async () => expect(await callsOf(page, "message/forwardMessage")).toHaveLength(2));
});

test("a chat that did not get a document is named above the window in use", async () => {
  const { app, page } = await signedIn();
  await page.getByRole("button", { name: "收藏", exact: true }).click();
  await pageOf(app, "收藏");
  await eventually(async () => expect((await titlesByHeight()).at(-1)).toBe("收藏"));
  const missed = [{ conversationId: TOGETHER, reason: "对方已离职" }];
  await want(page, "cabora/kelvo_showToast", { message: "", missed });
  const dialog = await dialogPage(app);
  await dialog.getByText("陈志远(Zhiyuan Chen): 对方已离职").waitFor();
  await eventually(async () => expect((await titlesByHeight()).at(-2)).toBe("收藏"));
  await dialog.getByRole("button", { name: "我知道了" }).click();
  await eventually(async () => expect((await titlesByHeight()).at(-1)).toBe("收藏"));
});
