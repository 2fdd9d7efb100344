import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { answer, call, callWindow, invitationOf } from "./calling.ts";
import { CHEN, createGroup, LIN, messages, openChat, TOGETHER, ZHOU } from "./chatting.ts";
import { listWindows } from "./desktop.ts";
import { ask } from "./engine.ts";
import { eventually } from "./eventually.ts";
import { HOSTILE, invitationIn, call as ring, withHostileName } from "./invitations.ts";
import { colleagueOf, signedIn } from "./situations.ts";

/** Whether the client's own camera is visible in this element. The drawn picture has a green background. */
const showsOwnCamera = (page: Page, canvas: string) =>
  page.locator(canvas).evaluate((element) => {
    const { width, height } = element as HTMLCanvasElement;
    const pen = (element as HTMLCanvasElement).getContext("2d")!;
    const [red = 0, green = 0, blue = 0] = pen.getImageData(width / 2, height - 8, 1, 1).data;
    return green > 100 && red < 80 && blue < 80;
  });
const cameraIs = (page: Page, canvas: string) =>
  eventually(async () => expect([canvas, await showsOwnCamera(page, canvas)]).toEqual([canvas, true]));

test("one's own picture is large until the other person joins, and again after a click", async () => {
  const { app } = await signedIn(withHostileName);
  const chen = await colleagueOf(app);
  const page = await call(app, { convId: TOGETHER, meetingType: 1 });
  await page.getByRole("heading", { name: HOSTILE }).waitFor();
  await page.getByText("正在呼叫").waitFor();
  await cameraIs(page, "#bigone");

  await answer(chen, true);
  await cameraIs(page, "#smallone");
  await eventually(async () =>
    expect((await listWindows()).map(({ bounds }) => [bounds.width, bounds.height])).toContainEqual([700, 525]),
  );

  await page.getByRole("button", { name: "切换画面" }).click();
  await cameraIs(page, "#bigone");
  expect(await page.title()).toBe("通话中");
});

test("a group call shows who has declined, and they can be called again", async () => {
  const { app, page: main } = await signedIn(withHostileName);
  const [chen, zhou] = [await colleagueOf(app), await colleagueOf(app, "zhouruotong")];
  const userIds = [LIN, CHEN, ZHOU];
  const convId = await createGroup(main, "周会", userIds);
  const page = await call(app, { convId, meetingType: 4, userIds, isMulti: true });
  const tile = (name: string) => page.getByRole("listitem").filter({ hasText: name });
  await answer(chen);
  await tile(HOSTILE).waitFor();
  await tile("我").waitFor();

  const { roomId } = await invitationOf(zhou);
  await ask(zhou, "voip/rejectEnterVoipRoom", { reason: 1, roomId });
  await tile("周若彤").getByText("对方已拒绝").waitFor();
  await tile("周若彤").getByRole("button", { name: "再次呼叫" }).click();

  await tile("周若彤").getByRole("status", { name: "呼叫中" }).waitFor();
  await eventually(() => expect(zhou.heard("voip/invite")).toHaveLength(2));
});

test("a missed call is marked until somebody calls back", async () => {
  const { app, page } = await signedIn();
  const chen = await colleagueOf(app);
  await openChat(page, TOGETHER);
  const roomId = await ring(chen);
  await invitationIn(app);
  await ask(chen, "voip/closeVoipRoom", { roomId, reason: 1 });

  const record = messages(page)
    .last()
    .getByRole("button", { name: /^对方已取消/ });
  const dot = record.getByRole("img", { name: "未接" });
  await dot.waitFor();
  await record.dblclick();
  await callWindow(app);
  expect((await invitationOf(chen)).conversationId).toBe(TOGETHER);
  await dot.waitFor({ state: "detached" });
});

test("a long name leaves picture and time of a voice call in the middle, and a third person widens it when minimised", async () => {
  const { app, page: main } = await signedIn({
    change: (organisation) =>
      organisation.commit(
        (change) => change.run`UPDATE people SET name = ${"很长的名字".repeat(12)} WHERE id = ${CHEN}`,
      ),
  });
  const [chen, zhou] = [await colleagueOf(app), await colleagueOf(app, "zhouruotong")];
  const page = await call(app, { convId: TOGETHER, meetingType: 2 });
  const roomId = await answer(chen);
  const name = page.getByRole("heading").filter({ hasText: "很长的名字" });
  await name.waitFor();
  const { x, width } = (await name.boundingBox())!;
  expect(x).toBeGreaterThanOrEqual(0);
  expect(x + width / 2).toBeCloseTo((await page.evaluate(() => innerWidth)) / 2, 0);
  const text = (await name.getByText("很长的名字").last().boundingBox())!;
  expect(text.x + text.width).toBeLessThanOrEqual(x + width + 1); // its end, with the dots, is to be seen

  const order = (what: string) => page.evaluate((name) => ipcInvoke("invoke_current_window", name as never), what);
  await order("minimize");
  await eventually(async () => expect(await order("isMinimized")).toBe(true));
  await ask(main, "voip/voipAddMember", { userIds: [ZHOU], roomId });
  await answer(zhou);
  await page.getByRole("listitem").filter({ hasText: "周若彤" }).waitFor({ state: "attached" });
  await order("restore");
  await expect.poll(() => page.evaluate(() => `${innerWidth} x ${innerHeight}`)).toBe("540 x 650");
});
