import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ConversationId, UserId } from "../../bridge/ids.ts";
import { openOrganisation } from "../data/organisation.ts";
import { drawPicture } from "../message/drawing.ts";
import { type Client, createOrganisation } from "../testing/client.ts";
import { openSignedIn } from "../testing/webBrowser.ts";
import { SampleApp } from "../workbench/sampleApps.ts";
import { addDays, today } from "./days.ts";

const [LIN, CHEN, SHEN, LUO] = ["20000001", "20000002", "20000006", "20000008"] as UserId[] as [
  UserId,
  UserId,
  UserId,
  UserId,
];

const organisation = createOrganisation();
let lin: Client;
let chen: Client;
let shen: Client;

beforeAll(async () => {
  lin = await organisation.signedIn("linxiaoyu");
  chen = await organisation.signedIn("chenzhiyuan");
  shen = await organisation.signedIn("shenjiashu");
});
afterAll(() => organisation.close());

const LEAVE = "http://leave.server.invalid/";
const ROOMS = "http://rooms.server.invalid/";

async function lastWord(client: Client, app: number) {
  const { data } = await client.ask("message/getConversationMessages", {
    conversationId: `O:${app}` as ConversationId,
    count: 1,
    firstMessageId: "0",
    isNew: false,
  });
  return data.messages[0];
}

async function figures(client: Client): Promise<Record<string, string>> {
  const { data } = await client.ask("workbench/getCorpAppInfo", { appid: SampleApp.leave });
  return Object.fromEntries(data.customStyleInfo.keyWord.map(({ key, value }) => [key, value]));
}

test("only the superior can decide on a request for leave, and both see those that are open", async () => {
  const picture = join(organisation.folder, "证明.png");
  writeFileSync(picture, drawPicture("证明", 40, 40));
  const { data: media } = await lin.ask("workbench/jsApiUploadMedia", { path: picture });

  const form = await openSignedIn(lin, LIN, `${LEAVE}new`);
  expect(form.text).toContain("由沈嘉树审批");
  const filled = {
    kind: "事假",
    firstDay: "2026-05-04",
    lastDay: "2026-05-06",
    reason: "搬家 <b>急</b>",
    deputy: "chenzhiyuan",
    picture: media.mediaId,
  };
  const wrong = await form.browser.open(form.at, { ...filled, lastDay: "2026-05-01" });
  expect(wrong.text).toContain("结束日期不能早于开始日期");
  expect(wrong.text).toContain("陈志远</output>");
  expect(wrong.text).toContain("搬家 &#60;b&#62;急&#60;/b&#62;");

  const asked = await form.browser.open(form.at, filled);
  expect(asked.text).toMatch(/审批中.*2026年5月4日 周一至2026年5月6日 周三，共 3 天.*陈志远/s);
  expect((await form.browser.open(form.at, filled)).at).toBe(asked.at); // a double click
  expect((await form.browser.open(form.at)).text).toContain("申请已提交"); // by "Back"

  const path = new URL(asked.at).pathname;
  const card = { title: "林晓雨申请事假", url: `http://leave.server.invalid${path}`, btnText: "去审批" };
  expect(await lastWord(shen, SampleApp.leave)).toMatchObject(card);
  expect(await figures(shen)).toEqual({ 待我审批: "1", 审批中: "0" });
  expect(await figures(lin)).toEqual({ 待我审批: "0", 审批中: "1" });

  const decision = { state: "approved", answer: "注意安全" };
  expect((await form.browser.open(asked.at, decision)).status).toBe(403);
  const deputys = await openSignedIn(chen, CHEN, card.url);
  expect(deputys.text).not.toContain("不批准");
  expect((await openSignedIn(await organisation.signedIn("luozimo"), LUO, card.url)).status).toBe(404);

  const superiors = await openSignedIn(shen, SHEN, card.url);
  expect((await superiors.browser.open(superiors.at, decision, "http://evil.example")).status).toBe(403);
  expect((await superiors.browser.open(`${superiors.at}/picture`)).status).toBe(200);
  expect((await superiors.browser.open(superiors.at, decision)).text).toContain("已批准");
  expect((await superiors.browser.open(superiors.at, { state: "refused" })).text).toContain("已批准");
  expect(await lastWord(lin, SampleApp.leave)).toMatchObject({ title: "事假已批准" });
  expect(await lastWord(chen, SampleApp.leave)).toMatchObject({ title: "林晓雨请假期间，工作交接给你" });
  expect(await figures(shen)).toEqual({ 待我审批: "0", 审批中: "0" });
});

test("a request for leave cannot show files of chats as its pictures", async () => {
  const form = await openSignedIn(lin, LIN, `${LEAVE}new`);
  const filled = { kind: "年假", firstDay: "2026-05-04", lastDay: "2026-05-04", reason: "休息" };
  const asked = await form.browser.open(form.at, { ...filled, picture: "announcement-101" });
  expect((await form.browser.open(`${asked.at}/picture`)).status).toBe(404);
});

test("when two people book a room at once, one gets it and the other is told who has it", async () => {
  const day = addDays(today(), 1);
  const [own, other] = await Promise.all([
    openSignedIn(lin, LIN, `${ROOMS}?day=${day}`),
    openSignedIn(chen, CHEN, `${ROOMS}?day=${day}`),
  ]);
  const booked = await Promise.all([own, other].map(({ browser, at }) => browser.open(at, { slot: "1-10" })));
  const [winner, loser] = booked.toSorted((one, another) => one.status - another.status);
  expect(winner).toMatchObject({ status: 200, text: expect.stringContaining("分享到聊天") });
  expect(loser!.status).toBe(409);
  expect(loser!.text).toMatch(/刚刚被(林晓雨|陈志远)预订，请另选时间/);

  const [has, has_not] = booked[0] === winner ? [own, other] : [other, own];
  expect((await has_not.browser.open(winner!.at, {})).status).toBe(403);
  expect((await has.browser.open(winner!.at, {})).text).not.toContain("分享到聊天");
  expect((await has.browser.open(winner!.at)).text).toContain("预订已取消");
  expect((await has_not.browser.open(has_not.at, { slot: "1-10" })).status).toBe(200);
  const late = await own.browser.open(`${new URL(own.at).origin}/?day=2026-01-05`, { slot: "1-10" });
  expect(late).toMatchObject({ status: 409, text: expect.stringContaining('aria-current="page"') }); // a day to choose from
});

test("somebody who loses access to an application can no longer open its pages", async () => {
  const rooms = await openSignedIn(chen, CHEN, ROOMS);
  expect(rooms.text).toContain("会议室预订");
  const { commit, close } = openOrganisation(organisation.file);
  commit((change) => change.run`UPDATE apps SET is_for_all = 0 WHERE id = ${SampleApp.rooms}`);
  close();
  expect(await rooms.browser.open(rooms.at)).toMatchObject({ status: 403, text: expect.stringContaining("无权访问") });
  expect((await rooms.browser.open(rooms.at, { slot: "1-17" })).status).toBe(403);
});

test("the attendance application answers with the person's real times", async () => {
  const press = async (key: string) => {
    expect(await lin.ask("workbench/reportAppEvent", { appId: SampleApp.attendance, eventType: 1, key })).toMatchObject(
      {
        code: 0,
      },
    );
    const word = await lastWord(lin, SampleApp.attendance);
    return word && "richMessage" in word ? word.richMessage : undefined;
  };
  expect(await press("month")).toEqual([{ text: "本月还没有打卡记录。" }]);
  expect(await press("clock")).toEqual([{ text: expect.stringContaining("上班打卡成功") }]);
  expect(await press("clock")).toEqual([{ text: expect.stringContaining("下班打卡成功") }]);
  expect(await press("week")).toEqual([{ text: expect.stringContaining("本周出勤 1 天") }]);
});
