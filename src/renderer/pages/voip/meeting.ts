/*
 * Helpers that count who is present in a meeting and put questions to the person, in this window
 * or through the main one.
 */
import { request } from "../../../bridge/ipcBridge.ts";
import type { MainWindowTask } from "../../../bridge/meetings.ts";
import { ipcInvokeCurrentWindow } from "../../../bridge/pageHelpers.ts";
import { VoipRoomMemberStatus } from "../../../common/codes/meeting.ts";
import { MOST_IN_CALL } from "../../../common/limits.ts";
import { agrees } from "../../lib/appHelper.ts";
import { t } from "../../lib/translator.ts";
import type { CallState } from "./callState.ts";

/* Functions that only meetings have. */

type Room = Pick<CallState, "meeting" | "plist">;

/**
 * Invited people and those who have left do not count; the signed-in person does, once entered.
 */
const presentIn = ({ plist }: Room) =>
  plist.filter(({ status }) => status === VoipRoomMemberStatus.kEnterStatus).length;

export const isFull = (call: Room): boolean => presentIn(call) >= MOST_IN_CALL;

/**
 * One present member means that nobody else is there. A call without a meeting gives false,
 * however few are in it.
 */
export const isLastInMeeting = (call: Room): boolean => call.meeting !== undefined && presentIn(call) < 2;

export const agreesToLeave = (): Promise<boolean> =>
  agrees({ message: t("会议中没有其他人，确定离开吗？"), buttons: [t("取消"), t("离开会议")], showMask: false });

/** Has the main window ask the person something, above this window. */
export async function askPerson({ meeting }: Room, task: MainWindowTask): Promise<void> {
  // Without a meeting, nothing is sent.
  const over = await ipcInvokeCurrentWindow("getBounds");
  if (meeting) await request("meeting/askPerson", { meetingId: meeting.id, task, over, scale: devicePixelRatio });
}
