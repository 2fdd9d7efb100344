import { request } from "../../../../bridge/ipcBridge.ts";
import { toast } from "../../../lib/appHelper.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { t } from "../../../lib/translator.ts";

/**
 * Finds a meeting by the code in a link. If there is none, or the person may not join, a message says so and `found` is
 * not called.
 */
export function findMeeting(meetingCode: string, found: (meetingId: string) => void): void {
  $permission.checkPermission({ action: $permission.ACTION.meeting }, async (permission) => {
    if (permission.code !== $permission.CODE.success) return;
    const { code, data } = await request("meeting/fetchMeetingInfoByCode", { code: meetingCode });
    if (code === 0 && data.meetingId) found(data.meetingId);
    else toast(t("获取会议信息失败"));
  });
}
