import { request } from "../../../bridge/ipcBridge.ts";
import { VoipRoomMemberStatus as Status } from "../../../common/codes/meeting.ts";
import { agrees, ask } from "../../lib/appHelper.ts";
import { t } from "../../lib/translator.ts";
import { joinCall, type RunningCall } from "../call/enteredRoom.ts";

/** After a computer has slept, the others have gone on without it, or have given up. */
export async function tellDropped(call: RunningCall): Promise<void> {
  const { code, memberList = [] } = await request("voip/getCurrentRoom", { roomId: call.roomId });
  const goesOn = code === 0 && memberList.some(({ status }) => status === Status.kEnterStatus);
  if (!goesOn) {
    await ask({ title: t("提示"), message: t("连接中断，通话已结束。"), buttons: [t("确定")] });
    return;
  }
  const message = t("连接中断，你已离开通话。其他人仍在通话中。");
  if (await agrees({ message, buttons: [t("取消"), t("重新加入")] })) await joinCall(call);
}
