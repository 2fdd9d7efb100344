import { truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ConversationId, UserId } from "../src/bridge/ids.ts";
import type { Appointment, MeetingLaunchRecord } from "../src/bridge/meetings.ts";
import { MeetingStatus } from "../src/common/codes/meeting.ts";
import { leaveTalk } from "../src/engine/testing/callWindow.ts";
import type { Client } from "../src/engine/testing/client.ts";
import { type App, clickLast } from "./app.ts";
import { appointment, HOSTILE } from "./appointments.ts";
import { button, callWindow, hangUp, talksFor } from "./calling.ts";
import { listOf, messages, openChat, TOGETHER, tell, ZHOU } from "./chatting.ts";
import { openHistory, pageOf, titles } from "./childWindows.ts";
import { onScreen } from "./dragTo.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { choose, menuOf } from "./frame.ts";
import { click, press } from "./input.ts";
import { call, hasInvitation, invitationIn, memberIn, ringInVain } from "./invitations.ts";
import { program } from "./programs.ts";
import { signIn } from "./signIn.ts";
import { atSignIn, colleagueOf, signedIn } from "./situations.ts";

const LIN = "20000001" as UserId;
const CHEN = "20000002" as UserId;

async function openMeetings(page: Page): Promise<void> {
  await page.getByTitle("工作台").first().click();
  await page.locator("main").getByText("会议", { exact: true }).locator("visible=true").first().click();
  await page.getByRole("button", { name: "预约会议" }).waitFor();
}

/** Stands in the list while somebody is in the meeting. */
const enterInList = (page: Page, topic: string) =>
  page.locator("main li", { hasText: topic }).getByRole("button", { name: "进入会议" });

const entering = (id: string) => ({ conference_info: { meeting_info: { meeting_id: id } } }) as MeetingLaunchRecord;

const book = async (client: Client, changes?: Partial<Appointment>) =>
  (await client.ask("meeting/createAppointment", appointment(changes))).data.meetingId;

/** Goes on by two months and chooses a day there, after a long pause. Returns that day. */
const choosers: Record<string, (calendar: Locator, pause: () => Promise<unknown>) => Promise<number>> = {
  async "the pointer"(calendar, pause) {
    for (let month = 0; month < 2; month++) await click(await onScreen(calendar.getByTitle("下个月")));
    await pause();
    await click(await onScreen(calendar.getByRole("group").getByRole("button", { name: "15", exact: true })));
    return 15;
  },
  async keys(calendar, pause) {
    // From the first day in sight two weeks on, which is always a day of this month.
    await press("PageDown", "PageDown", ...Array(5).fill("ArrowUp"), "ArrowDown", "ArrowDown");
    await pause();
    await press("ArrowRight");
    const day = Number(await calendar.locator(":focus").textContent());
    await press("Enter");
    return day;
  },
};

test.each(Object.keys(choosers))(
  "a meeting in the month after next is booked by %s for the chosen day",
  async (way) => {
    const { app, page } = await atSignIn();
    await page.clock.install();
    await signIn(page, "linxiaoyu");
    await openMeetings(page);
    await page.getByRole("button", { name: "预约会议" }).press("Enter");
    const form = page.getByRole("dialog", { name: "预约会议" });
    await form.locator("input:focus").waitFor();
    await press("x");
    await form.getByRole("button", { name: "开始" }).press("Enter");
    const calendar = form.getByRole("dialog", { name: "选择日期" });
    await calendar.locator(":focus").waitFor();
    // In the last hour of a month the meeting begins in the next one.
    const [, shown] = /(\d+)月/.exec(await calendar.innerText())!;
    const month = (Number(shown) + 1) % 12;
    const day = await choosers[way]!(calendar, () => page.clock.runFor(10 * 60_000));
    await calendar.waitFor({ state: "hidden" });
    await form.getByPlaceholder("会议主题").press("Enter");
    await page.getByRole("dialog", { name: "会议详情" }).waitFor();
    const { data } = await ask(page, "meeting/list", { offset: 0, limit: 1 });
    const begins = new Date(data.meetings[0]!.beginTime * 1000);
    expect([begins.getMonth(), begins.getDate()]).toEqual([month, day]);
    await app.quit(); // its pages keep the moved clock
  },
);

test("a meeting can be booked by keyboard, answered while its details are open, and cancelled in the list", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await openMeetings(page);
  await page.getByRole("button", { name: "预约会议" }).press("Enter");
  await page.getByPlaceholder("会议主题").and(page.locator(":focus")).waitFor();
  await page.keyboard.type(HOSTILE);
  await page.getByText("选择参与人").press("Enter");
  await page.getByRole("combobox", { name: "搜索" }).and(page.locator(":focus")).waitFor();
  await page.keyboard.type("陈志远");
  await page.locator(".picker-frame").getByRole("treeitem", { name: "陈志远" }).first().waitFor();
  await page.keyboard.press("Enter");
  await page.getByRole("listbox", { name: "已选择的联系人" }).getByRole("option", { name: "陈志远" }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByPlaceholder("会议主题").press("Enter");

  const details = page.getByRole("dialog", { name: "会议详情" });
  await details.getByText(HOSTILE).waitFor();
  await eventually(() => expect(chen.heard("meeting/update")).not.toEqual([]));
  const { data } = await chen.ask("meeting/list", { offset: 0, limit: 1 });
  const { meetingId } = data.meetings[0]!;
  await chen.ask("meeting/operateAppointmentStatus", { status: 1, meetingId, isFromTovm: false });
  await details.getByRole("img", { name: "已接受" }).waitFor();

  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "查看全部会议" }).click();
  const row = page.getByRole("dialog", { name: "全部会议" }).getByRole("button", { name: HOSTILE });
  await row.click();
  await details.getByRole("button", { name: "更多" }).click();
  await (await menuOf(app)).getByText("取消会议").click();
  await page.getByRole("button", { name: "取消会议" }).click();
  await details.waitFor({ state: "detached" });
  await row.getByText("已取消").waitFor();
  await eventually(async () => {
    expect((await chen.ask("meeting/detail", { meeting_id: meetingId })).data.meetingStatus).toBe(4);
  });
});

test("a file that is still uploading is added to its meeting, although that changes meanwhile", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const { meetingId } = (await ask(page, "meeting/createAppointment", appointment({ userIds: [CHEN] }))).data;
  const filesOf = async () =>
    (await chen.ask("meeting/detail", { meeting_id: meetingId })).data.attach_list.map(({ file_name }) => file_name);
  await openMeetings(page);
  await page.locator("main").getByText(HOSTILE, { exact: true }).locator("visible=true").first().click();
  const details = page.getByRole("dialog", { name: "会议详情" });

  const [largest, tooLarge] = [join(app.dataDir, "最大.bin"), join(app.dataDir, "过大.bin")];
  for (const path of [largest, tooLarge]) writeFileSync(path, "");
  truncateSync(largest, 104_857_600);
  truncateSync(tooLarge, 104_857_601);
  program("zenity", `echo "${tooLarge}//${largest}"`);
  await ask(page, "debug/disturb", { command: "meeting/uploadAttachFile", delayMs: 2000, times: 1 });
  await details.getByRole("button", { name: "+ 添加文件/文档" }).click();
  await choose(app, "本地文件");
  await page.getByText("不可添加超过100M的文件").waitFor();
  await chen.ask("meeting/operateAppointmentStatus", { status: 1, meetingId, isFromTovm: false });
  await details.getByRole("img", { name: "已接受" }).waitFor();
  await details.getByText("最大").waitFor();

  await details.getByRole("button", { name: "更多" }).first().click();
  await choose(app, "修改会议信息");
  await page.getByRole("dialog", { name: "修改会议" }).getByPlaceholder("会议主题").fill("割接");
  await eventually(async () => expect(await filesOf()).toEqual(["最大.bin"]));
  await page.getByRole("button", { name: "保存" }).click();
  await details.getByText("割接").waitFor();
  await details.getByText("最大").waitFor();
  expect(await filesOf()).toEqual(["最大.bin"]);
});

test("a meeting rings at its time, and is over when the last window of it closes", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await book(chen);
  const otherId = await book(chen, { topic: "评审", isVideo: false });
  await openMeetings(page);
  await chen.ask("debug/moveClock", { seconds: 3601 });

  const notice = await noticeOf(app, HOSTILE);
  await noticeOf(app, "评审");
  await notice.getByRole("button", { name: "仅语音进入" }).click();
  const program = await pageOf(app, HOSTILE);
  await eventually(async () => {
    const { members } = (await chen.ask("meeting/detail", { meeting_id: id })).data;
    expect(members.find(({ userId }) => userId === LIN)).toMatchObject({ isAttend: true });
  });
  // A person who is in a meeting cannot enter another one, and is rung by it afterwards.
  await eventually(async () => expect(await hasInvitation(app)).toBe(false));
  await chen.ask("meeting/kelvo_startupmeetingapp", entering(otherId));
  await enterInList(page, "评审").click();
  await page.getByText("当前正在会议中").waitFor();

  await program.getByTitle("关闭", { exact: true }).click();
  await clickLast(program.getByRole("dialog").getByRole("button", { name: "离开会议" })); // the last person is asked nothing
  await eventually(async () => expect(await titles()).not.toContain(HOSTILE));
  expect(await page.locator("img[src=x]").count()).toBe(0);
  await noticeOf(app, "评审");
});

test("people who are rung by a meeting can call each other, and are rung by it again afterwards", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  await book(chen, { topic: "割接" });
  await chen.ask("debug/moveClock", { seconds: 3601 });
  await noticeOf(app, "割接");

  await call(chen);
  await clickLast((await noticeOf(app, "邀请你进行语音通话")).getByRole("button", { name: "接听" }));
  const talk = await callWindow(app);
  await talksFor(1, talk);
  expect(await hasInvitation(app)).toBe(false);
  await hangUp(talk);
  await noticeOf(app, "割接");
});

test("a meeting that is cancelled as it begins to ring does not go on ringing", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  const meetingId = await book(chen);
  await ringInVain(
    app,
    () => chen.ask("debug/moveClock", { seconds: 3601 }),
    () => chen.ask("meeting/cancelAppointment", { meetingId }),
  );
});

test("somebody in a call when a meeting begins is rung afterwards, and can leave and return", async () => {
  const { app, page } = await signedIn();
  const [chen, zhou] = [await colleagueOf(app), await colleagueOf(app, "zhouruotong")];
  const id = await book(chen, { topic: "割接", userIds: [LIN, ZHOU] });
  await openMeetings(page);
  await call(chen);
  await clickLast((await invitationIn(app)).getByRole("button", { name: "接听" }));
  const talk = await callWindow(app);
  await talksFor(1, talk);
  await chen.ask("debug/moveClock", { seconds: 3601 });
  const enter = enterInList(page, "割接");
  await eventually(async () => {
    expect((await chen.ask("meeting/detail", { meeting_id: id })).data.meetingStatus).toBe(
      MeetingStatus.ReadyToProgress,
    );
  });
  expect(await enter.count()).toBe(0);
  await zhou.ask("meeting/kelvo_startupmeetingapp", entering(id));
  await enter.waitFor();
  expect(await hasInvitation(app)).toBe(false);
  await hangUp(talk);
  await leaveTalk(chen);
  const notice = await noticeOf(app, "割接");
  await notice.getByRole("button", { name: "暂不进入" }).click();

  const { voipGroupid: room } = (await chen.ask("meeting/detail", { meeting_id: id })).data;
  await memberIn(room, zhou, LIN, { status: 3 });
  await enter.click();
  await memberIn(room, zhou, LIN, { status: 2 });
  const meeting = await callWindow(app);
  await Promise.all([meeting.waitForEvent("close"), clickLast(button(meeting, "离开会议"))]);
  await memberIn(room, zhou, LIN, { status: 3 });
  await page.locator("main").getByText("割接", { exact: true }).locator("visible=true").click();
  await page.getByRole("dialog", { name: "会议详情" }).getByRole("button", { name: "进入会议" }).click();
  await memberIn(room, zhou, LIN, { status: 2 });
  await chen.ask("meeting/kelvo_startupmeetingapp", entering(id));
  for (const person of [LIN, CHEN]) await memberIn(room, zhou, person, { status: 2 });
});

/** The notice for this meeting. Several may be open, and they have no titles. */
async function noticeOf({ pages }: App, topic: string): Promise<Page> {
  return eventually(async () => {
    for (const page of pages()) {
      if ((await page.locator("[role=alertdialog]", { hasText: topic }).count()) > 0) return page;
    }
    throw new Error(`no notice of ${topic}`);
  });
}

test("the card of a meeting and links to it show its current state, also to people who were not invited", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await book(chen, { userIds: [], topic: "复盘" });
  const { url_ptr } = (await chen.ask("meeting/shareUrl", { meetingid: id })).data;
  const texts = [{ type: "text" as const, content: `来吧 ${url_ptr}` }];
  await chen.ask("message/sendMessage", { conversationId: `S:${LIN}_${CHEN}` as ConversationId, texts });
  await page.getByText("来吧").first().click();
  await page
    .getByRole("link", { name: url_ptr })
    .or(page.getByText(url_ptr, { exact: true }))
    .last()
    .click();
  const details = page.getByRole("dialog", { name: "会议详情" });
  await details.getByText("复盘").waitFor();
  await page.keyboard.press("Escape");

  const history = await openHistory(app);
  await history.getByRole("option").filter({ hasText: "陈志远" }).first().click();
  await history.getByText(url_ptr, { exact: true }).last().click();
  await history.getByRole("dialog", { name: "会议详情" }).getByText("复盘").waitFor();
  await history.close();

  const invited = await book(chen, { topic: "割接" });
  await page.getByText("陈志远邀请你参加视频会议").first().click();
  const card = page.locator(".meeting", { hasText: "割接" });
  await card.waitFor();
  await chen.ask("meeting/kelvo_startupmeetingapp", {
    conference_info: { meeting_info: { meeting_id: invited } },
  } as MeetingLaunchRecord);
  await card.getByRole("button", { name: "进入会议" }).waitFor();
  await card.getByRole("button", { name: "陈志远邀请你参加视频会议" }).click();
  await details.getByText("进行中").waitFor();
  await page.keyboard.press("Escape");

  // A click beside the texts gives the focus to the list, which shows no ring then, nor after the details.
  await click(await onScreen(card.getByText("时间")));
  await details.getByText("进行中").waitFor();
  await press("Escape");
  await details.waitFor({ state: "detached" });
  await listOf(page).and(page.locator(":focus:not(:focus-visible)")).waitFor();
});

test("whoever has opened a meeting from its card in a chat can enter as soon as it begins", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  const id = await book(chen, { userIds: [], topic: "复盘" });
  await chen.ask("message/meetingcard", { meetingid: id, conid: [TOGETHER], userid: [], type: "forward" });
  await openChat(page, TOGETHER);
  const details = page.getByRole("dialog", { name: "会议详情" });
  const openCard = async () => {
    await click(await onScreen(messages(page).getByText("复盘")));
    await details.getByText("复盘").waitFor();
  };
  await openCard();
  // A link to another chat leaves them behind, so that its text box gets what is typed.
  await tell(page, "urljump", "dezaziduze://message?userid=zhouruotong");
  await details.waitFor({ state: "detached" });
  await openChat(page, TOGETHER);
  await openCard();
  await chen.ask("debug/moveClock", { seconds: 3601 });
  await details.getByText("等待发起人开始会议").waitFor();
  await chen.ask("meeting/kelvo_startupmeetingapp", {
    conference_info: { meeting_info: { meeting_id: id } },
  } as MeetingLaunchRecord);
  await click(await onScreen(details.getByRole("button", { name: "进入会议" })));
  const { voipGroupid } = (await chen.ask("meeting/detail", { meeting_id: id })).data;
  await memberIn(voipGroupid, chen, LIN, { status: 2 });
});
