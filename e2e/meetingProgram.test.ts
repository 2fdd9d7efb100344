/** The meeting in which somebody is, and what it has them choose by way of the client. */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { startVirtualDisplay } from "../scripts/virtualDisplay.ts";
import type { UserId } from "../src/bridge/ids.ts";
import type { MeetingLaunchRecord } from "../src/bridge/meetings.ts";
import { MeetingStatus } from "../src/common/codes/meeting.ts";
import type { Client } from "../src/engine/testing/client.ts";
import type { App } from "./app.ts";
import { pageOf, theWindow, titles } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { onlyPageIn } from "./foreignPages.ts";
import { menuOf } from "./frame.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const LIN = "20000001" as UserId;
const TOPIC = "林晓雨的会议";

const enter = (client: Client, meeting_id: string) =>
  client.ask("meeting/kelvo_startupmeetingapp", {
    conference_info: { meeting_info: { meeting_id } },
  } as MeetingLaunchRecord);

async function startAtOnce(app: App, page: Page): Promise<void> {
  await page.getByRole("button", { name: "立即开会" }).click();
  await (await menuOf(app)).getByText("视频会议").click();
}

test("the next meeting shows in the window that a lost one has left behind", async () => {
  const { app, page } = await signedIn();
  await page.getByTitle("工作台").first().click();
  await page.locator("main").getByText("会议", { exact: true }).locator("visible=true").first().click();
  await startAtOnce(app, page);
  const program = onlyPageIn(await pageOf(app, TOPIC));
  const shows = (text: string) =>
    eventually(async () => expect(await program.read("document.body.innerText")).toContain(text));
  await shows("参会人（1）");

  await ask(page, "meeting/leave"); // as for a computer that has slept
  await shows("会议已结束");
  await startAtOnce(app, page);
  await shows("参会人（1）");
});

test("what somebody chooses for a meeting takes effect in it, and when their client is killed it goes on without them", async () => {
  const display = await startVirtualDisplay("2880x1800");
  onTestFinished(display.stop);
  vi.stubEnv("DISPLAY", display.name);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { app, page } = await signedIn({ env: { DISPLAY: display.name, GDK_SCALE: "2" } });
  const chen = await colleagueOf(app);

  await page.getByTitle("工作台").first().click();
  await page.locator("main").getByText("会议", { exact: true }).locator("visible=true").first().click();
  await startAtOnce(app, page);
  const program = onlyPageIn(await pageOf(app, TOPIC));
  const shows = (text: string) =>
    eventually(async () => expect(await program.read("document.body.innerText")).toContain(text));

  await program.click("[data-do=invite]");
  await (await pageOf(app, "选择联系人")).keyboard.press("Escape");
  await eventually(async () => expect(await titles()).not.toContain("选择联系人"));
  await program.click("[data-do=invite]");
  const people = await pageOf(app, "选择联系人");
  await people.getByRole("combobox", { name: "搜索" }).fill("陈志远");
  await people.getByRole("treeitem", { name: "陈志远" }).first().click();
  await people.getByRole("button", { name: "确定" }).click();
  await eventually(async () => expect(chen.heard("voip/invite")).toHaveLength(1));
  const { meetingId } = (await chen.ask("meeting/list", { offset: 0, limit: 1 })).data.meetings[0]!;
  expect((await enter(chen, meetingId)).code).toBe(0);
  await shows("参会人（2）");

  await program.click("[data-do=share]");
  const chats = await pageOf(app, "选择聊天");
  const [over, below] = [await theWindow("选择聊天"), await theWindow(TOPIC)].map(({ bounds }) => ({
    x: bounds.x + bounds.width / 2,
    y: bounds.y + bounds.height / 2,
  }));
  // The page does not know of the title bar above it.
  expect(Math.abs(over!.x - below!.x)).toBeLessThan(10);
  expect(Math.abs(over!.y - below!.y)).toBeLessThan(100);
  await chats.getByText("陈志远").first().click();
  await chats.getByRole("button", { name: "确认" }).click();
  await eventually(async () => {
    const messages = chen.heard("message/receiveEnd").flatMap(({ messages }) => messages);
    expect(messages).toContainEqual(expect.objectContaining({ contentType: 533, meetingId, msg: TOPIC }));
  });

  await program.click("[data-do=screen]");
  const screens = await pageOf(app, "屏幕共享选择");
  await screens.getByRole("option").first().click();
  await screens.getByRole("button", { name: "确定" }).click();
  await shows("林晓雨正在共享：屏幕 1");

  await program.click("[data-do=host]");
  const hosts = await pageOf(app, "转让主持人");
  await hosts.getByText("陈志远").first().click();
  await hosts.getByRole("button", { name: "确定" }).click();
  await eventually(async () =>
    expect(await program.read("document.querySelector('li:has(.state)').innerText")).toContain("陈志远"),
  );

  await app.kill();
  const detail = async () => (await chen.ask("meeting/detail", { meeting_id: meetingId })).data;
  const IN_ROOM = 2;
  await eventually(async () => {
    const { members } = await detail();
    expect(members.find(({ userId }) => userId === LIN)!.memberFlag & IN_ROOM).toBe(0);
  });
  expect((await detail()).meetingStatus).toBe(MeetingStatus.InProgress);
  await chen.ask("meeting/leave");
  await eventually(async () => expect((await detail()).meetingStatus).toBe(MeetingStatus.Finished));
});
