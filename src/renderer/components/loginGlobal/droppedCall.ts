/*
 * Asks for the current state of the room before telling the person about the lost connection. If
 * others are still in it, the person may rejoin, through the meeting's own entry when there is a
 * `meetingId` and through `joinCall` otherwise. If not, a notice with a single button ends the
 * matter.
 */
import { request } from "../../../bridge/ipcBridge.ts";
import type { MainWindowMessages } from "../../../bridge/mainWindowMessages.ts";
import { VoipRoomMemberStatus as Status } from "../../../common/codes/meeting.ts";
import { agrees, ask } from "../../lib/appHelper.ts";
import { t } from "../../lib/translator.ts";
import { EnterType } from "../../store/meetings/launchRecord.ts";
import { enterMeeting } from "../../store/meetings/meetingUtils.ts";
import { joinCall } from "../call/enteredRoom.ts";

/** Says that the person was removed from a call, as after the computer has slept. */
export async function tellDropped(call: MainWindowMessages["droppedFromCall"][0]): Promise<void> {
  const { roomId, meetingId, isVideo } = call;
  const { code, memberList = [] } = await request("voip/getCurrentRoom", { roomId });
  // A failed request counts as an ended call, so rejoining is offered only when the answer shows
  // somebody who has entered.
  const goesOn = code === 0 && memberList.some(({ status }) => status === Status.kEnterStatus);
  if (!goesOn) {
    const message = meetingId ? t("连接中断，你已离开会议。") : t("连接中断，通话已结束。");
    await ask({ title: t("提示"), message, buttons: [t("确定")], isExpected: false });
    return;
  }
  const message = meetingId
    ? t("连接中断，你已离开会议。其他人仍在会议中。")
    : t("连接中断，你已离开通话。其他人仍在通话中。");
  if (!(await agrees({ message, buttons: [t("取消"), t("重新加入")], isExpected: false }))) return;
  if (meetingId) await enterMeeting(meetingId, { enter_type: EnterType.enterNew, isOpenVideo: isVideo });
  else await joinCall(call);
}
