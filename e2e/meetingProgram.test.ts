/** Meetings between several clients: picture, sound, and the settings of the meeting. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, inject, onTestFinished, test, vi } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import { MeetingStatus } from "../src/common/codes/meeting.ts";
import { makeSpeech } from "../src/engine/message/speaking.ts";
import { leaveTalk } from "../src/engine/testing/callWindow.ts";
import { type App, clickLast, killProcesses } from "./app.ts";
import { button, callWindow } from "./calling.ts";
import { CHEN, LIN } from "./chatting.ts";
import { hasKeys, pageOf, theWindow, titles } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { menuOf } from "./frame.ts";
import { hears, levelsHeard, moves } from "./hearing.ts";
import { press } from "./input.ts";
import { invitationIn, memberIn } from "./invitations.ts";
import { colleagueOf, signedIn, signedInBeside } from "./situations.ts";

const TOPIC = "林晓雨的会议";
const pictureOf = (person: string) => `#voipVideoCanvas${person}`;
const tileOf = (meeting: Page, name: string) => meeting.getByRole("listitem").filter({ hasText: name });

let env: NodeJS.ProcessEnv;
beforeAll(() => {
  env = { KELVO_VOICE: join(inject("runFolder"), "voice.wav") };
  writeFileSync(env.KELVO_VOICE!, makeSpeech("春江潮水连海平").sound);
});

async function startAtOnce(app: App): Promise<Page> {
  const page = app.mainPage();
  await page.getByTitle("工作台").first().click();
  await page.locator("main").getByText("会议", { exact: true }).locator("visible=true").first().click();
  await page.getByRole("button", { name: "立即开会" }).click();
  await (await menuOf(app)).getByText("视频会议").click();
  return callWindow(app);
}

async function invite(app: App, meeting: Page, name: string): Promise<void> {
  await button(meeting, "邀请成员").click();
  const people = await pageOf(app, "选择联系人");
  await people.getByRole("combobox", { name: "搜索" }).fill(name);
  await people.getByRole("treeitem", { name }).first().click();
  await people.getByRole("button", { name: "确定" }).click();
}

test("somebody who joins by voice is heard and not seen; when the host leaves, the other becomes host", async () => {
  const { app: lin } = await signedIn({ env });
  const byLin = await startAtOnce(lin);
  await moves(byLin, pictureOf(LIN));

  // Neither leaving nor ending a meeting is possible by an accidental key.
  await hasKeys(byLin);
  await press("Escape");
  // The key that closes something above a large window does not make that small too.
  await byLin.getByRole("button", { name: "最大化" }).click();
  const smaller = byLin.getByRole("button", { name: "还原" });
  await smaller.waitFor();
  const question = byLin.getByRole("dialog");
  await byLin.getByTitle("关闭", { exact: true }).click();
  await question.waitFor();
  await press("Escape");
  await question.waitFor({ state: "detached" });
  await button(byLin, "邀请成员").click();
  await hasKeys(await pageOf(lin, "选择联系人"));
  await press("Escape");
  await hasKeys(byLin);
  await byLin.getByTitle("关闭", { exact: true }).click();
  await question.getByRole("button", { name: "取消" }).click();
  expect(await smaller.isVisible()).toBe(true);
  await press("Escape");
  await smaller.waitFor({ state: "detached" });

  const { app: chen } = await signedInBeside(lin, "chenzhiyuan", { env });
  await invite(lin, byLin, "陈志远");
  await (await invitationIn(chen)).getByRole("button", { name: "仅语音进入" }).click();
  const byChen = await callWindow(chen);
  for (const meeting of [byLin, byChen]) {
    await hears(meeting);
    await moves(meeting, pictureOf(LIN));
    expect(await meeting.locator(pictureOf(CHEN)).isVisible()).toBe(false);
  }
  await button(byChen, "打开视频").click();
  await moves(byLin, pictureOf(CHEN));
  // After presenting, a maximised window is maximised again and still knows its normal size.
  await byChen.getByRole("button", { name: "最大化" }).click();
  await byChen.getByRole("button", { name: "还原" }).waitFor();
  await button(byChen, "屏幕演示").click();
  await byLin.getByRole("img", { name: "屏幕演示" }).waitFor();
  await byChen.getByRole("button", { name: "停止演示" }).click();
  await byChen.getByRole("button", { name: "还原" }).click();
  await expect.poll(() => byChen.evaluate(() => [innerWidth, innerHeight])).toEqual([900, 640]);

  await button(byLin, "关闭麦克风").click();
  await expect.poll(async () => Math.max(...(await levelsHeard(byChen)))).toBeLessThan(0.0001);

  await tileOf(byChen, "林晓雨").getByText("主持人").waitFor();
  // Nobody could be invited once the meeting is left.
  await button(byLin, "邀请成员").click();
  const people = await pageOf(lin, "选择联系人");
  await clickLast(byLin.getByTitle("关闭", { exact: true }));
  await eventually(async () => expect(people.isClosed()).toBe(true));
  await tileOf(byChen, "我").getByText("主持人").waitFor();
  await eventually(async () => expect((await titles()).filter((title) => title === TOPIC)).toHaveLength(1));
  await button(byChen, "离开会议").click();
  await clickLast(byChen.getByRole("dialog").getByRole("button", { name: "离开会议" }));
  await eventually(async () => expect(await titles()).not.toContain(TOPIC));
});

test("people invited from a meeting join it, and it continues when the host's client is killed", async () => {
  const display = await startVirtualDisplay("2880x1800");
  onTestFinished(display.stop);
  vi.stubEnv("DISPLAY", display.name);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { app } = await signedIn({ env: { DISPLAY: display.name, GDK_SCALE: "2" } });
  const chen = await colleagueOf(app);
  const meeting = await startAtOnce(app);

  await button(meeting, "邀请成员").click();
  const dismissed = await pageOf(app, "选择联系人");
  await hasKeys(dismissed);
  await press("Escape");
  await eventually(async () => expect(dismissed.isClosed()).toBe(true));
  await invite(app, meeting, "陈志远");
  await eventually(async () => expect(chen.heard("voip/invite")).toHaveLength(1));
  await tileOf(meeting, "陈志远").getByRole("status", { name: "呼叫中" }).waitFor();
  const { meetingId } = (await chen.ask("meeting/list", { offset: 0, limit: 1 })).data.meetings[0]!;
  const entering = { conference_info: { meeting_info: { meeting_id: meetingId } } } as never;
  expect((await ask(chen, "meeting/kelvo_startupmeetingapp", entering)).code).toBe(0);
  await tileOf(meeting, "陈志远").waitFor();

  await button(meeting, "分享到聊天").click();
  const chats = await pageOf(app, "选择聊天");
  const [over, below] = [await theWindow("选择聊天"), await theWindow(TOPIC)].map(({ bounds }) => ({
    x: bounds.x + bounds.width / 2,
    y: bounds.y + bounds.height / 2,
  }));
  expect(Math.abs(over!.x - below!.x)).toBeLessThan(10);
  expect(Math.abs(over!.y - below!.y)).toBeLessThan(10);
  await chats.getByText("陈志远").first().click();
  await chats.getByRole("button", { name: "确认" }).click();
  await eventually(async () => {
    const messages = chen.heard("message/receiveEnd").flatMap(({ messages }) => messages);
    expect(messages).toContainEqual(expect.objectContaining({ contentType: 533, meetingId, msg: TOPIC }));
  });

  await button(meeting, "转让主持人").click();
  const hosts = await pageOf(app, "转让主持人");
  await hosts.getByText("陈志远").first().click();
  await hosts.getByRole("button", { name: "确定" }).click();
  await tileOf(meeting, "陈志远").getByText("主持人").waitFor();

  await app.kill();
  const detail = async () => (await chen.ask("meeting/detail", { meeting_id: meetingId })).data;
  const IN_ROOM = 2;
  await eventually(async () => {
    const { members } = await detail();
    expect(members.find(({ userId }) => userId === LIN)!.memberFlag & IN_ROOM).toBe(0);
  });
  expect((await detail()).meetingStatus).toBe(MeetingStatus.InProgress);
  await leaveTalk(chen);
  await eventually(async () => expect((await detail()).meetingStatus).toBe(MeetingStatus.Finished));
});

test("after the computer has slept, the person is told of the lost meeting and can join again", async () => {
  const { app, page } = await signedIn({ env });
  const chen = await colleagueOf(app);
  const before = await startAtOnce(app);
  await invite(app, before, "陈志远");
  await eventually(() => expect(chen.heard("voip/invite")).toHaveLength(1));
  const { meetingId } = (await chen.ask("meeting/list", { offset: 0, limit: 1 })).data.meetings[0]!;
  const entering = { conference_info: { meeting_info: { meeting_id: meetingId } } } as never;
  const { roomId } = (await chen.ask("meeting/kelvo_startupmeetingapp", entering)).data;

  killProcesses(app, () => true, "STOP");
  await memberIn(roomId, chen, LIN, { status: 3 }).finally(() => killProcesses(app, () => true, "CONT"));

  await page.getByText("其他人仍在会议中").waitFor();
  await eventually(async () => expect(before.isClosed()).toBe(true));
  await page.getByRole("button", { name: "重新加入" }).click();
  await memberIn(roomId, chen, LIN, { status: 2 });
  await tileOf(await callWindow(app), "陈志远")
    .getByText("主持人")
    .waitFor();
});
