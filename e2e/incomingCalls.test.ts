import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { UserId } from "../src/bridge/ids.ts";
import { clickLast, WITH_RESERVE } from "./app.ts";
import { CHEN, createGroup, field, LIN, openChat, TOGETHER, ZHOU } from "./chatting.ts";
import { hasKeys } from "./childWindows.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { press } from "./input.ts";
import { call, hasInvitation, invitationIn, memberIn, ringInVain, withHostileName } from "./invitations.ts";
import { colleagueOf, signedIn } from "./situations.ts";

const [IN_CALL, LEFT] = [2, 3] as const;
const REFUSED = 1;

const choose = (page: Page, name: string) => clickLast(page.getByRole("button", { name, exact: true }));
const answers = (page: Page) =>
  page.getByRole("button").evaluateAll((buttons) => buttons.map((button) => button.getAttribute("title")));
const isGone = (app: Parameters<typeof hasInvitation>[0]) =>
  eventually(async () => expect(await hasInvitation(app)).toBe(false));

test("an incoming call does not take the focus from somebody who types", async () => {
  const { app, page } = await signedIn(WITH_RESERVE);
  const chen = await colleagueOf(app);
  await openChat(page, TOGETHER);
  await field(page).click();
  await press("a");

  const room = await call(chen, { isVideo: true });
  const invitation = await invitationIn(app);
  await press("b", "Enter");

  await page.getByRole("article").filter({ hasText: "ab" }).waitFor();
  await invitation.getByRole("alertdialog", { name: "陈志远 邀请你进行视频通话", exact: true }).waitFor();
  expect(await answers(invitation)).toEqual(["语音接听", "拒绝", "接听"]);

  const directory = page.getByRole("tree", { name: "通讯录" });
  await page.getByTitle("通讯录", { exact: true }).first().click();
  await directory.waitFor();
  await press("F6");
  await hasKeys(invitation);
  await press("Tab", "Tab", "Enter");

  await isGone(app);
  expect(await directory.isVisible()).toBe(true);
  await memberIn(room, chen, LIN, { status: LEFT, exitReason: REFUSED });
});

test("a video call can be accepted, or answered by voice", async () => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  for (const [answer, isOpenVideo] of [
    ["接听", true],
    ["语音接听", false],
  ] as const) {
    const room = await call(chen, { isVideo: true });
    await choose(await invitationIn(app), answer);
    await isGone(app);
    await memberIn(room, chen, LIN, { status: IN_CALL, isOpenVideo });
    await ask(app.mainPage(), "voip/closeVoipRoom", { roomId: room, reason: 1 });
    await chen.ask("voip/closeVoipRoom", { roomId: room, reason: 1 });
  }
});

test("the first of two calls keeps ringing until its caller hangs up", async () => {
  const { app } = await signedIn();
  const [chen, zhou] = [await colleagueOf(app), await colleagueOf(app, "zhouruotong")];
  const first = await call(chen);
  const invitation = await invitationIn(app);
  expect(await answers(invitation)).toEqual(["拒绝", "接听"]);

  const second = await call(zhou, { userIds: [LIN, ZHOU] });
  await zhou.ask("voip/closeVoipRoom", { roomId: second, reason: 1 });
  await memberIn(first, chen, LIN, { status: 1 });
  expect(await invitation.getByRole("alertdialog").innerText()).toContain("陈志远");

  await chen.ask("voip/closeVoipRoom", { roomId: first, reason: 1 });
  await isGone(app);
});

test("an incoming group call shows caller and members, and markup in their names as text", async () => {
  const { app } = await signedIn(withHostileName);
  const chen = await colleagueOf(app);
  const userIds = [LIN, CHEN, ZHOU, ...[4, 5, 6, 7, 8, 9].map((number) => `2000000${number}` as UserId)];
  const conversationId = await createGroup(chen, "周会", userIds);

  await call(chen, { userIds, conversationId });

  const invitation = await invitationIn(app);
  await invitation.getByText("<img src=x onerr…邀请你加入语音通话", { exact: true }).waitFor();
  await invitation.getByText("...").waitFor();
  expect(await invitation.title()).toBe("Kelvo");
});

test.each([
  ["a call", 0],
  ["a request for remote help", 2],
] as const)("%s that is withdrawn at once does not stand there for a minute", async (_, voipType) => {
  const { app } = await signedIn();
  const chen = await colleagueOf(app);
  await ringInVain(
    app,
    () => chen.ask("voip/createVoipRoom", { conversationId: TOGETHER, userIds: [LIN, CHEN], voipType, roomId: 0 }),
    (roomId) => chen.ask("voip/closeVoipRoom", { roomId, reason: 1 }),
  );
});
