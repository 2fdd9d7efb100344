/*
 * Checks how a meeting's form gets its times and becomes a request, with the current time handed
 * in, so that no result depends on when the tests run. All cases but the last begin with
 * `newDraft`, change the draft and read `param` or `tips` from `checkAppointInfo`. The last begins
 * with an existing meeting through `draftOf`.
 */
import { expect, test } from "vitest";
import type { UserId } from "../../../bridge/ids.ts";
import type { Meeting } from "../../../bridge/meetings.ts";
import { DateFormat } from "../../lib/times.ts";
import {
  CUSTOM_END,
  checkAppointInfo,
  draftOf,
  newDraft,
  setCustomEnd,
  setStart,
  suggestStart,
} from "./appointment.ts";

/**
 * Without a zone the text is read as local time, which matches the local days and hours that
 * drafts are built from.
 */
const at = (text: string) => new Date(`2026-03-09T${text}:00`).getTime();
const seconds = (text: string) => at(text) / 1000;

// A minute is added before rounding up: 14:21 becomes 14:22 and then 14:25, but 14:25 becomes
// 14:26 and so moves on to 14:30. From 23:56 the start is midnight, hence day 10.
test.each([
  ["14:21", "14:25", "15:25", 9],
  ["14:25", "14:30", "15:30", 9],
  ["23:56", "00:00", "01:00", 10],
])("a form opened at %s proposes the next full five minutes on their own day", (now, start, end, day) => {
  const draft = newDraft(at(now));
  expect([draft.startTime, draft.startDay.getDate()]).toEqual([start, day]);
  draft.topic = "周会";
  const checked = checkAppointInfo(draft, at(now));
  expect(checked).toMatchObject({ param: { reminderType: 1, reminderTime: 900 } });
  setCustomEnd(draft);
  expect(draft.endTime).toBe(end);
});

test.each<[string, Partial<ReturnType<typeof newDraft>>, object]>([
  ["blanks for a topic", { topic: "  " }, { tips: "请输入会议主题" }],
  ["a topic with blanks around it", { topic: " a " }, { param: { topic: " a " } }],
  ["a beginning that has passed", { startTime: "10:00" }, { tips: "开始时间不可早于当前时间" }],
  ["an end at the beginning", { duration: CUSTOM_END, endTime: "14:25" }, { tips: "开始时间不能大于结束时间" }],
  ["half an hour", { duration: 30 }, { param: { beginTime: seconds("14:25"), endTime: seconds("14:55") } }],
  ["no reminder", { reminderTime: 0 }, { param: { reminderType: 0, reminderTime: 0 } }],
  [
    "people from elsewhere",
    {
      people: [
        { userId: "1" as UserId, name: "a" },
        { userId: "2" as UserId, name: "b", userType: 4 },
      ],
    },
    { param: { userIds: ["1"], mv_idlist: ["2"] } },
  ],
  [
    "a file on its way",
    { files: [{ file_name: "a", size: 1, file_id_tempt: "/a", fileStatus: "uploading" }] },
    { param: { attach_list: [] } },
  ],
])("the check of a meeting's form: %s", (_, changes, outcome) => {
  const now = at("14:21");
  // `changes` comes last, so that a row can replace the valid topic. Otherwise the start is 14:25
  // and the duration 60 minutes.
  const draft = Object.assign(newDraft(now), { topic: "周会" }, changes);
  expect(checkAppointInfo(draft, now)).toMatchObject(outcome);
});

test.each([
  ["another day", "23:30", new Date(at("23:30") + 5 * 86_400_000), 60],
  ["the morning of the same day", "10:00", new Date(at("23:30")), 60],
])("a meeting that passes midnight keeps its length when it moves to %s", (_, clock, day, minutes) => {
  // The start is 23:30 on the 9th, and `setCustomEnd` puts the end at 00:30 on the 10th. Moving
  // the start to 10:00 must also bring the end's day back to the 9th.
  const draft = Object.assign(newDraft(at("23:26")), { topic: "周会", duration: CUSTOM_END });
  setCustomEnd(draft);
  setStart(draft, day, clock);
  const checked = checkAppointInfo(draft, at("09:00"));
  const { beginTime = 0, endTime = 0 } = "param" in checked ? checked.param : {};
  expect([DateFormat(beginTime * 1000, "d hh:mm"), endTime - beginTime]).toEqual([
    `${day.getDate()} ${clock}`,
    minutes * 60,
  ]);
});

test("a proposed start that was not changed follows the clock", () => {
  const draft = Object.assign(newDraft(at("14:21")), { topic: "周会" });
  suggestStart(draft, at("14:26"));
  expect(checkAppointInfo(draft, at("14:26"))).toMatchObject({ param: { beginTime: seconds("14:30") } });
  Object.assign(draft, { duration: CUSTOM_END, endTime: "16:00" });
  // The start moves to 14:55 while the chosen end stays, so here the meeting gets shorter, unlike
  // with `setStart`.
  suggestStart(draft, at("14:51"));
  expect(draft).toMatchObject({ startTime: "14:55", endTime: "16:00" });
});

test("a change saved at once keeps the invited people, without those who were removed", () => {
  const member = (userId: string, memberFlag: number) => ({ userId, name: `n${userId}`, memberFlag });
  const meeting = {
    topic: "周会",
    description: "",
    beginTime: seconds("10:00"),
    endTime: seconds("11:30"),
    reminderTime: 77,
    creator: "1",
    mvIdList: ["9"],
    attach_list: [],
    members: [member("1", 1), member("2", 1), member("3", 9), member("4", 5)],
  } as unknown as Meeting;
  // Person 1 is the creator, and the flags 9 and 5 each share a bit with `GONE`, so only person 2
  // stays. Guest 9 is marked as an outer user, which leads back to `mv_idlist`.
  const draft = draftOf(meeting);
  expect(draft).toMatchObject({ startTime: "10:00", endTime: "11:30", duration: CUSTOM_END });
  expect(checkAppointInfo(draft, at("09:00"))).toMatchObject({ param: { userIds: ["2"], mv_idlist: ["9"] } });
});
