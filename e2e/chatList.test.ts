import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { addChats } from "../scripts/makeChats.ts";
import { addCrowd } from "../scripts/makeOrganisation.ts";
import type { ConversationRecord } from "../src/bridge/conversation.ts";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import { RoomFlag } from "../src/common/codes/conversation.ts";
import { roomOf } from "../src/engine/conversation/rooms.ts";
import { tellRoom } from "../src/engine/conversation/seats.ts";
import type { Organisation } from "../src/engine/data/organisation.ts";
import { post } from "../src/engine/message/posting.ts";
import { CHEN, createGroup, LIN, recordOf } from "./chatting.ts";
import { pageOf } from "./childWindows.ts";
import { onScreen } from "./dragTo.ts";
import { type Asker, ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, tab } from "./frame.ts";
import { click, drag, press } from "./input.ts";
import { signIn } from "./signIn.ts";
import { atSignIn, colleagueOf, signedIn } from "./situations.ts";
import { rowOf as chatWith } from "./writing.ts";

const OUTSIDERS = ["20000055", "20000056"] as UserId[];

const rows = (page: Page) => page.getByRole("option");
const rowOf = (page: Page, name: string) => rows(page).filter({ has: page.getByText(name, { exact: true }) });
const listed = (page: Page) => rows(page).evaluateAll((all) => all.map(({ id }) => id));

async function startTwo(change?: (organisation: Organisation) => unknown) {
  const lin = await signedIn({ change });
  return { lin, chen: await colleagueOf(lin.app) };
}

const say = (by: Asker, conversationId: ConversationId, content: string, mentioned: UserId) =>
  ask(by, "message/sendMessage", {
    conversationId,
    texts: [
      { type: "text", content },
      { type: "atUser", content: mentioned },
    ],
  });

/** Counts from now on how often each conversation's row is drawn. */
async function countDraws(page: Page): Promise<() => Promise<Record<string, number>>> {
  await page.evaluate(() => {
    interface Instance {
      render?: (...args: unknown[]) => unknown;
      subTree: Node;
      props: { entry?: { conversationId: string } };
    }
    interface Node {
      component?: Instance | null;
      children?: unknown;
      suspense?: { activeBranch: Node } | null;
    }
    const draws: Record<string, number> = {};
    const visit = (node: Node) => {
      const { component, children } = node;
      if (component) {
        const { render, props } = component;
        const id = props.entry?.conversationId;
        if (id && render) {
          component.render = function (...args) {
            draws[id] = (draws[id] ?? 0) + 1;
            return render.apply(this, args);
          };
        }
        visit(component.subTree);
      }
      if (Array.isArray(children)) for (const child of children) if (child && typeof child === "object") visit(child);
    };
    visit(Reflect.get(document.getElementById("app")!, "_vnode"));
    Reflect.set(globalThis, "draws", draws);
  });
  return () => page.evaluate(() => Reflect.get(globalThis, "draws"));
}

test("a row shows the last message, its sender, time and the unread count; one push redraws only one row", async () => {
  const { lin, chen } = await startTwo();
  const id = await createGroup(chen, "<img src=x onerror=alert(1)>");
  const row = rowOf(lin.page, "<img src=x onerror=alert(1)>");
  await row.getByText("陈志远邀请周若彤和你加入了群聊").waitFor();
  // The next message has to move the row above another one, so there must be one.
  await createGroup(chen, "更新的");
  await rowOf(lin.page, "更新的").getByText("陈志远邀请周若彤和你加入了群聊").waitFor();

  const draws = await countDraws(lin.page);
  await say(chen, id, "<b>方案</b>发我一下 ", LIN);
  await row.getByText("[有人@我]").waitFor();
  await row.getByText("陈志远：<b>方案</b>发我一下 @林晓雨").waitFor();
  await row.getByText("刚刚").waitFor();
  await row.getByText("1", { exact: true }).waitFor();
  expect(Object.keys(await draws())).toEqual([id]);
  expect(await row.locator("b:text('方案'), img[src=x]").count()).toBe(0);

  await row.click();
  await row.getByText("[有人@我]").waitFor({ state: "hidden" });
  await row.getByText("1", { exact: true }).waitFor({ state: "hidden" });

  await lin.page.locator("[contenteditable=true]").fill("<i>还没写完");
  await rowOf(lin.page, "更新的").click();
  await row.getByText("[草稿] <i>还没写完").waitFor();

  await lin.page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() + 5 * 60_000;
  });
  await row.getByText(/^[5-9]分钟前$/).waitFor();
});

test("a renamed person has the new name in messages about them, in the list and in the chat", async () => {
  const withFreeNames = (organisation: Organisation) =>
    organisation.commit((change) => change.run`UPDATE policies SET value = '[]' WHERE key = 'noEditDefaultFields'`);
  const { lin, chen } = await startTwo(withFreeNames);
  const invited = await createGroup(chen, "新群");
  const conversationId = await createGroup(lin.page, "交接");
  await ask(lin.page, "conversation/changeConversationMaster", { conversationId, newAdminId: CHEN });
  await rowOf(lin.page, "交接").click();
  const told = (name: string) =>
    Promise.all([
      lin.page.locator(`[id="${invited}"]`).getByText(`${name}邀请周若彤和你加入了群聊`).waitFor(),
      rowOf(lin.page, "交接")
        .getByText(new RegExp(`^${name}.*已成为新的群主`))
        .waitFor(),
      lin.page
        .getByRole("log")
        .getByText(new RegExp(`^${name}.*已成为新的群主`))
        .waitFor(),
      lin.page
        .getByRole("log")
        .getByText(new RegExp(`^你邀请${name}`))
        .waitFor(),
    ]);
  await told("陈志远");
  await ask(chen, "profile/ModifyUserInfo", { name: "<u>陈远", englishName: "" });
  await told("<u>陈远");
});

test("ids of 20 digits that differ in the last are two rows; group pictures show one to nine members", async () => {
  const { page } = await signedIn();
  const { data } = await ask(page, "conversation/getConversations", { filterType: "allActive" });
  const group = data.conversations.find(({ memberList }) => memberList.length >= 9)!;
  const conversations = Array.from({ length: 9 }, (_, at) => ({
    ...group,
    conversationId: `R:1844674407370955160${at}` as ConversationId,
    isStickied: true,
    memberList: group.memberList.slice(0, at + 1),
  }));
  await ask(page, "debug/pushEvent", { eventName: "conversation/update", eventData: { conversations } });
  for (const { conversationId, memberList } of conversations) {
    const tiles = page.locator(`[id="${conversationId}"] .avatar :is(img, b)`);
    await eventually(async () => expect(await tiles.count()).toBe(memberList.length));
  }
});

test("a click opens the pressed row although it moves away, but not if the pointer leaves it", async () => {
  const { lin, chen } = await startTwo();
  const ids = { 甲: await createGroup(chen, "甲"), 乙: await createGroup(chen, "乙") };
  const [first, second] = [rowOf(lin.page, "甲"), rowOf(lin.page, "乙")];
  const heightOf = async (row: Locator) => (await row.boundingBox())!.y;
  /** Rows are in the order of whole seconds, so that one message may not be enough. */
  const raise = (name: keyof typeof ids, above: Locator) =>
    eventually(async () => {
      await say(chen, ids[name], "在吗", LIN);
      expect(await heightOf(rowOf(lin.page, name))).toBeLessThan(await heightOf(above));
    });
  const pressWhile = async (row: Locator, moves: () => Promise<unknown>) => {
    const at = await onScreen(row);
    await drag(at, at, moves);
  };
  const isOpen = (row: Locator) => row.and(lin.page.getByRole("option", { selected: true })).waitFor();

  await raise("乙", first);
  await pressWhile(first, () => raise("甲", second));
  await isOpen(first);
  await raise("乙", first);
  await pressWhile(second, () => raise("甲", second));
  await isOpen(second);

  await drag(await onScreen(first), await onScreen(second));
  await first.hover();
  await pressWhile(first, async () => {
    const before = await heightOf(first);
    await lin.page.mouse.wheel(0, 100);
    await eventually(async () => expect(await heightOf(first)).toBeLessThan(before));
  });
  await lin.page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
  expect(await second.getAttribute("aria-selected")).toBe("true");
});

test("a click where another chat was clicked just before opens the chat that is there now", async () => {
  const { page } = await signedIn();
  const heading = (name: string) => page.getByRole("heading", { level: 1, name });
  const place = await onScreen(chatWith(page, "陈志远"));
  await click(place);
  await heading("陈志远").waitFor();
  await press("a", "Enter"); // moves the chat up
  await eventually(async () => expect(await onScreen(chatWith(page, "周若彤"))).toEqual(place));
  await click(place);
  await heading("周若彤").waitFor();
});

test("a click right after the list was scrolled opens the row under the pointer", async () => {
  const { page } = await signedIn();
  const { x, y, width } = (await rows(page).nth(3).boundingBox())!;
  const at = { x: x + width / 2, y: y + 30 };
  await page.mouse.move(at.x, at.y);
  const scrolled = page.evaluate(
    () =>
      new Promise((heard) =>
        addEventListener("scroll", () => requestAnimationFrame(heard), { capture: true, once: true }),
      ),
  );
  await page.mouse.wheel(0, 130);
  await scrolled;
  await page.mouse.down();
  await page.mouse.up();
  await page.getByRole("option", { selected: true }).waitFor();
});

test("the scroll bar is dragged to the end of the list, a click above it leads back, and the wheel turns over it", async () => {
  const { page } = await signedIn({
    change: (organisation) => addChats(organisation, "linxiaoyu", { conversations: 300, messages: 300 }),
  });
  const first = await rows(page).first().getAttribute("id");
  const [track, thumb] = [page.locator(".track").first(), page.locator(".thumb").first()];
  const endsOf = async (bar: Locator) => {
    const { y, height } = (await bar.boundingBox())!;
    return { top: Math.round(y), bottom: Math.round(y + height) };
  };
  const { top, bottom } = await endsOf(track);
  const [held, middle] = [await onScreen(thumb), await onScreen(track)];

  await drag(held, { x: held.x + 50, y: middle.y + (bottom - top) });
  await eventually(async () => expect((await endsOf(thumb)).bottom).toBe(bottom));
  const isAtEnd = () =>
    page
      .locator(".scroller")
      .first()
      .evaluate((view) => view.scrollTop + view.clientHeight >= view.scrollHeight - 1);
  await eventually(async () => expect(await isAtEnd()).toBe(true));

  await click({ x: middle.x, y: middle.y - (bottom - top) / 2 + 2 });
  await eventually(async () => expect((await endsOf(thumb)).top).toBe(top));
  expect(await rows(page).first().getAttribute("id")).toBe(first);
  expect(await page.getByRole("option", { selected: true }).count()).toBe(0);

  await track.hover();
  await page.mouse.wheel(0, 300);
  await eventually(async () => expect((await endsOf(thumb)).top).toBeGreaterThan(top));
});

test("a click on the open tab scrolls to the next unread conversation without opening it", async () => {
  const { page } = await signedIn();
  const { data } = await ask(page, "conversation/getConversations", { filterType: "allActive" });
  const unread = data.conversations.filter(({ unreadCount, isBlocked }) => unreadCount > 0 && !isBlocked);
  const [first, second] = (await listed(page)).filter((id) =>
    unread.some(({ conversationId }) => conversationId === id),
  );
  const top = (await page.getByRole("listbox").boundingBox())!.y;
  for (const id of [first, second]) {
    // Held so long that this click does not count as the second half of a double click.
    await tab(page, "消息").click({ delay: 450 });
    await eventually(async () => expect((await page.locator(`[id="${id}"]`).boundingBox())?.y).toBe(top));
  }
  expect(await page.getByRole("option", { selected: true }).count()).toBe(0);
});

test("each entry of a row's menu takes effect in the list and in the engine", async () => {
  const { app, page } = await signedIn();
  const row = rowOf(page, "午饭去哪吃");
  const state = async (): Promise<Partial<ConversationRecord> | undefined> => {
    const { data } = await ask(page, "conversation/getConversations", { filterType: "allActive" });
    return data.conversations.find(({ name }) => name === "午饭去哪吃");
  };
  const menu = async (...labels: string[]) => {
    await row.click({ button: "right" });
    await choose(app, ...labels);
  };
  await menu("置顶");
  await eventually(async () => expect((await listed(page)).indexOf((await row.getAttribute("id"))!)).toBeLessThan(2));
  await menu("消息免打扰");
  await row.getByRole("img", { name: "消息免打扰" }).waitFor();
  await menu("标为已读");
  await eventually(async () =>
    expect(await state()).toMatchObject({ isStickied: true, isBlocked: true, unreadCount: 0 }),
  );
  await menu("标为未读");
  await eventually(async () => expect(await state()).toMatchObject({ markUnRead: true, unreadCount: 1 }));
  // Another conversation is open now, so the dialogs have to name the one that is meant.
  await rowOf(page, "平台迁移专项组").click();
  await menu("清空聊天记录");
  await page.getByRole("dialog").getByText("是否清空“午饭去哪吃”的所有聊天记录？").waitFor();
  await page.keyboard.press("Enter");
  await eventually(async () => expect(await state()).toMatchObject({ lastMessageId: "0" }));
  await menu("退出群聊");
  await page.getByRole("dialog").getByText("确定退出“午饭去哪吃”？").waitFor();
  await page.getByRole("button", { name: "退出", exact: true }).click();
  await eventually(async () => expect(await state()).toMatchObject({ isNotInConversation: true }));
  await menu("移除");
  await row.waitFor({ state: "detached" });
});

test("an owner can hand the group over to somebody and leave it", async () => {
  const lin = await signedIn();
  const id = await createGroup(lin.page, "交接");
  const dialog = lin.page.getByRole("dialog", { name: "转让群主" });
  const begin = async () => {
    await rowOf(lin.page, "交接").click({ button: "right" });
    await choose(lin.app, "退出群聊", "转让群主后退出");
  };
  await begin();
  await dialog.locator("input:focus").press("Escape");
  await dialog.waitFor({ state: "detached" });
  await begin();
  await dialog.getByRole("treeitem", { name: "周若彤" }).click();
  // The person is chosen by the sound of the name, faster than the search answers. Only one person can be the owner.
  await lin.page.keyboard.type("chenzhi\n");
  await dialog.getByRole("listbox").getByText("陈志远").waitFor();
  expect(await dialog.getByRole("listbox").getByRole("option").count()).toBe(1);
  await lin.page.keyboard.press("Enter");
  await lin.page.getByRole("dialog", { name: "提示" }).getByRole("button", { name: "确定" }).click();
  await dialog.waitFor({ state: "detached" });
  const chen = await colleagueOf(lin.app);
  const { data } = await ask(chen, "conversation/getConversations", { filterType: "ids", conversationIds: [id] });
  expect(data.conversations).toMatchObject([{ creatorId: CHEN, count: 2 }]);
});

test("an owner leaves a group of outsiders to them, and an owner who is alone dissolves the group", async () => {
  const { app, page } = await signedIn({
    change: (organisation) =>
      organisation.commit(
        (change) =>
          change.run`INSERT OR IGNORE INTO outside_contacts SELECT value, ${LIN} FROM json_each(${JSON.stringify(OUTSIDERS)})`,
      ),
  });
  const outside = await createGroup(page, "客户群", OUTSIDERS);
  const alone = await createGroup(page, "散伙");
  await rowOf(page, "外部聊天").click();
  await rowOf(page, "客户群").click({ button: "right" });
  await choose(app, "退出群聊", "转让群主后退出");
  await page.getByRole("dialog").getByText("群里没有你的同事，你退出后会由外部成员担任群主").waitFor();
  await page.getByRole("button", { name: "退出", exact: true }).click();
  await eventually(async () =>
    expect(await recordOf(page, outside)).toMatchObject({ isNotInConversation: true, creatorId: OUTSIDERS[0] }),
  );
  await page.getByRole("button", { name: "外部聊天" }).click();

  for (const account of ["chenzhiyuan", "zhouruotong"]) {
    const colleague = await colleagueOf(app, account);
    await ask(colleague, "conversation/exitGroupConversation", { conversationId: alone });
  }
  await eventually(async () => expect(await recordOf(page, alone)).toMatchObject({ count: 1 }));
  await rowOf(page, "散伙").click({ button: "right" });
  await choose(app, "群管理");
  const management = await pageOf(app, "群管理");
  await management.getByRole("button", { name: "解散" }).click();
  await management.getByRole("dialog").getByRole("button", { name: "解散" }).click();
  await eventually(async () =>
    expect((await recordOf(page, alone)).flag & RoomFlag.fMaskDismiss).toBe(RoomFlag.fMaskDismiss),
  );
});

test("arrow keys change the chat, Enter goes to the text box or into a folder, Escape leaves the folder", async () => {
  const { app, page } = await signedIn();
  const current = () => page.getByRole("option", { selected: true }).evaluateAll((all) => all.map(({ id }) => id));
  await rowOf(page, "外部聊天").waitFor(); // folders are loaded later than the first rows
  const [first, second] = await listed(page);
  await page.getByRole("listbox").focus();
  await page.keyboard.press("ArrowDown");
  await eventually(async () => expect(await current()).toEqual([first]));
  await page.keyboard.press("ArrowDown");
  await eventually(async () => expect(await current()).toEqual([second]));
  await page.keyboard.press("Enter");
  await page.waitForFunction(() => document.activeElement?.matches("[contenteditable=true]"));
  // the text box has the focus already and must not take this key as a line break
  await page.getByRole("listbox").press("Enter");
  await eventually(async () => expect(await page.locator("[contenteditable=true]:focus p").count()).toBe(1));
  await page.getByRole("listbox").focus();
  while ((await page.getByRole("listbox").getAttribute("aria-activedescendant")) !== "Y:11002") {
    await page.keyboard.press("ArrowDown");
  }
  await page.keyboard.press("Enter");
  await rowOf(page, "年报视觉设计").waitFor();
  await expect.poll(current).toEqual([]);
  await page.keyboard.press("ArrowDown");
  // Which chat is the first one there depends on the weekday.
  await page
    .getByRole("option")
    .first()
    .and(page.getByRole("option", { selected: true }))
    .waitFor();
  await page.keyboard.press("ArrowLeft");
  await rowOf(page, "外部聊天").waitFor();
  await page.locator(':focus[aria-activedescendant="Y:11002"]').waitFor();
  await page.keyboard.press("Home");
  await eventually(async () => expect(await current()).toEqual([first]));

  await page.keyboard.press("ContextMenu");
  await page.locator(`[id="${first}"].marked`).waitFor();
  await choose(app, "取消置顶");
  await page.locator(".marked").waitFor({ state: "detached" });

  await page.keyboard.press("End");
  await rowOf(page, "旧系统下线")
    .and(page.getByRole("option", { selected: true }))
    .waitFor();
  await rowOf(page, "外部聊天").click();
  await page.getByRole("button", { name: "外部聊天" }).click();
  await rowOf(page, "外部聊天").waitFor();
});

test("the folder of applications keeps its number after a wrong click, and loses it once it was looked at", async () => {
  const change = (organisation: Organisation) =>
    organisation.commit((change) => {
      const room = roomOf("O:3003" as ConversationId, LIN);
      const content = { contentType: 0 as const, richMessage: [{ text: "今日推荐：番茄牛腩" }] };
      post(change, { room, sender: "3003" as UserId, content, session: undefined });
      tellRoom(change, room);
    });
  const { page } = await signedIn({ change });
  const unread = async () => (await recordOf(page, "HIDDEN_APP_CONVERGE" as ConversationId)).unreadCount;
  const before = await unread();
  expect(before).toBeGreaterThan(0);
  const folder = rowOf(page, "应用提醒");
  const other = await rowOf(page, "公告").elementHandle();
  // both in the page, because a busy machine could make the second click late
  await folder.evaluate(async (row: HTMLElement, other) => {
    row.click();
    await new Promise((passed) => setTimeout(passed, 100));
    (other as HTMLElement).click();
  }, other);
  await page.getByRole("log", { name: "消息" }).waitFor();
  await page.waitForTimeout(1000);
  expect(await unread()).toBe(before);

  await folder.click();
  await page.getByRole("listbox", { name: "应用提醒" }).waitFor();
  await expect.poll(unread).toBe(0);
});

test("a click on a chat without a text box focuses its messages, without a focus ring", async () => {
  const { page } = await signedIn();
  const hasKeys = (role: "log" | "listbox", name: string) =>
    page.getByRole(role, { name }).and(page.locator(":focus:not(:focus-visible)")).waitFor();
  await tab(page, "消息").focus();
  await rowOf(page, "公告").click();
  await hasKeys("log", "消息");

  // The folder of applications, whose chats have a menu in place of the text box.
  await rowOf(page, "应用提醒").click();
  await hasKeys("listbox", "应用提醒");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await hasKeys("log", "消息");
  await page.getByRole("button", { name: "返回" }).click();
  await hasKeys("listbox", "应用提醒");

  await rowOf(page, "外部聊天").click();
  await hasKeys("listbox", "外部聊天");
  await page.keyboard.press("ArrowDown");
  await page.getByRole("option", { selected: true }).waitFor();
  await page.getByRole("button", { name: "外部聊天" }).click();
  await hasKeys("listbox", "会话列表");
});

test("when the open chat is removed, the list gets the focus", async () => {
  const { page } = await signedIn();
  await rowOf(page, "许文博").click();
  await page.locator("[contenteditable=true]:focus").press("Alt+d");
  await rowOf(page, "许文博").waitFor({ state: "detached" });
  await page.getByRole("listbox", { name: "会话列表" }).and(page.locator(":focus")).waitFor();
});

test("Enter leads to the text box even if it is pressed before the text box has loaded", async () => {
  const { page } = await signedIn();
  const holding = await page.context().newCDPSession(page);
  await holding.send("Network.clearBrowserCache"); // an earlier test may have put it into the cache
  await holding.send("Fetch.enable", { patterns: [{ urlPattern: "*/assets/box-*" }] });
  await page.getByRole("listbox").press("ArrowDown");
  await page.getByRole("article").first().waitFor();
  await page.keyboard.press("Enter");
  expect(await page.locator("[contenteditable=true]").count()).toBe(0);
  await holding.send("Fetch.disable");
  await page.locator("[contenteditable=true]:focus").waitFor();
});

test("a message in the open chat stays unread while another tab is shown", async () => {
  const { lin, chen } = await startTwo();
  const id = await createGroup(chen, "值班");
  await rowOf(lin.page, "值班").click();
  const before = Number(await tab(lin.page, "消息").textContent());
  await tab(lin.page, "通讯录").click();
  await say(chen, id, "在吗", LIN);
  await eventually(async () => expect(Number(await tab(lin.page, "消息").textContent())).toBe(before + 1));
  await tab(lin.page, "消息").click();
  await eventually(async () => expect(Number(await tab(lin.page, "消息").textContent())).toBe(before));
});

test("each of 5,000 rows shows its own data while scrolling fast, also with late answers", async () => {
  const change = async (organisation: Organisation) => {
    await addCrowd(organisation, 500);
    addChats(organisation, "linxiaoyu", { conversations: 5000, messages: 10 });
  };
  const { page } = await atSignIn({ change });
  await ask(page, "debug/disturb", { command: "message/getMessages", delayMs: 150 });
  await ask(page, "debug/disturb", { command: "profile/getUserList", delayMs: 100 });
  await ask(page, "debug/disturb", { command: "conversation/getConversations", code: 1 });
  await signIn(page, "linxiaoyu");
  await rows(page).first().waitFor();
  // The first rows are there, but the list must still say that the others are missing.
  await page.getByText("会话加载失败").waitFor();
  await ask(page, "debug/disturb", { command: "conversation/getConversations" });
  await page.getByRole("button", { name: "重试" }).click();
  await page.waitForFunction(() => document.querySelector("[role=listbox] .scroller")!.scrollHeight > 5000 * 60);
  // Checks every frame, not only the last one.
  const seen = await page.evaluateHandle(() => {
    const seen = new Map<string, { id: string; name: string; said: string; letters: string }>();
    const look = () => {
      for (const row of document.querySelectorAll("[role=option]")) {
        const text = (part: string) => row.querySelector(part)?.textContent?.trim() ?? "";
        const shown = {
          id: row.id,
          name: text(".name"),
          said: text(".said > :last-child"),
          letters: text(".avatar:not(.group)"),
        };
        seen.set(JSON.stringify(shown), shown);
      }
      requestAnimationFrame(look);
    };
    look();
    return seen;
  });
  await rows(page).first().hover();
  for (let turn = 0; turn < 60; turn++) await page.mouse.wheel(0, [6000, 150, 150, -2500, 150, 6000][turn % 6]!);
  await page.waitForFunction(() =>
    [...document.querySelectorAll("[role=option]")].every((row) =>
      [".name", ".said > :last-child"].every((part) => row.querySelector(part)?.textContent?.trim()),
    ),
  );

  const { data } = await ask(page, "conversation/getConversations", { filterType: "allActive" });
  const records = new Map(data.conversations.map((record) => [record.conversationId as string, record]));
  const generated = (await seen.evaluate((seen) => [...seen.values()])).filter(({ id }) => /^R:11|_201/.test(id));
  const shown = generated.map((row) => ({ ...row, record: records.get(row.id)! }));
  const peerOf = ({ memberList }: ConversationRecord) => memberList.find(({ userId }) => userId !== LIN)?.userId ?? LIN;
  const messageIds = [...new Set(shown.map(({ record }) => record.lastMessageId))];
  const userIds = [...new Set(shown.map(({ record }) => peerOf(record)))];
  const { messages } = (await ask(page, "message/getMessages", { messageIds })).data;
  const { users } = (await ask(page, "profile/getUserList", { userIds })).data;
  expect(shown.filter(({ name, said }) => name && said).length).toBeGreaterThan(20);
  for (const { record, name, said, letters } of shown) {
    const ownName = record.name || users.find(({ userId }) => userId === peerOf(record))!.name;
    const message = messages.find(({ messageId }) => messageId === record.lastMessageId)!;
    const [first] = "richMessage" in message ? message.richMessage : [];
    if (name) expect(name).toContain(ownName);
    if (letters) expect(ownName).toContain(letters);
    if (said && first && "text" in first) expect(said).toContain(first.text.split("\n")[0]!.trim());
  }
});
