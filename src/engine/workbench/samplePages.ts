/*
 * Completes three sample applications with start pages or a menu, and has the leave and meeting
 * room sites add their content. It must run after `addSampleApps`, because an UPDATE of a missing
 * application changes nothing and raises no error.
 */
import type { AppMenuItem } from "../../bridge/workbench.ts";
import type { Writer } from "../data/database.ts";
import { lastingAddress } from "../sites/addresses.ts";
import { addSuperiors } from "../sites/leave/requests.ts";
import { addMeetingRooms } from "../sites/meetingRooms/bookings.ts";
import { SampleApp } from "./sampleApps.ts";

const item = (name: string, fields: Partial<AppMenuItem>): AppMenuItem => ({
  name,
  type: 1,
  url: "",
  key: "",
  subButtons: [],
  ...fields,
});

/**
 * The keys have no rows in `app_answers`: `liveApps` passes presses in this application to
 * `attendanceAnswer`, which has to know them.
 */
const attendanceMenu = [
  item("打卡", { key: "clock" }),
  item("考勤记录", { subButtons: [item("本周", { key: "week" }), item("本月", { key: "month" })] }),
  item("更多", {
    subButtons: [
      item("请假申请", { type: 2, url: lastingAddress("leave", "/new") }),
      item("外勤打卡", { type: 8 }), // takes a photo
    ],
  }),
];

/** Adds menus, pages and content to sample applications. */
export function addSamplePages(organisation: Writer): void {
  addSuperiors(organisation);
  addMeetingRooms(organisation);
  organisation.run`UPDATE apps SET home_url = ${lastingAddress("leave", "/")} WHERE id = ${SampleApp.leave}`;
  organisation.run`UPDATE apps SET home_url = ${lastingAddress("rooms", "/")} WHERE id = ${SampleApp.rooms}`;
  organisation.run`UPDATE apps SET menu = ${JSON.stringify(attendanceMenu)} WHERE id = ${SampleApp.attendance}`;
}
