import type { Appointment } from "../src/bridge/meetings.ts";
import { LIN } from "./chatting.ts";

/** Markup that would add an element if it were not escaped. */
export const HOSTILE = "<img src=x>";

const now = () => Math.floor(Date.now() / 1000);

/** A meeting with Lin that begins in an hour. */
export const appointment = (changes: Partial<Appointment> = {}): Appointment => ({
  topic: HOSTILE,
  remark: HOSTILE,
  beginTime: now() + 3600,
  endTime: now() + 7200,
  isVideo: true,
  reminderType: 1,
  reminderTime: 900,
  userIds: [LIN],
  mv_idlist: [],
  attach_list: [],
  ...changes,
});
