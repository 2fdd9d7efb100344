import { toast } from "../../../lib/appHelper.ts";
import { $permission } from "../../../lib/permission/permission.ts";
import { reasonOf } from "../../../lib/reasonOf.ts";
import { requestInTime } from "../../../lib/requestInTime.ts";
import { t } from "../../../lib/translator.ts";

/**
 * Finds a meeting by the code in a link. If there is none, or the person may not join, a message says so and `found` is
 * not called.
 */
export function findMeeting(meetingCode: string, found: (meetingId: string) => void): void {
  $permission.checkPermission({ action: $permission.ACTION.meeting }, async (permission) => {
    if (permission.code !== $permission.CODE.success) return;
    const answer = await requestInTime("meeting/fetchMeetingInfoByCode", { code: meetingCode });
    if (answer.code === 0 && answer.data.meetingId) found(answer.data.meetingId);
    else toast(reasonOf(answer, t("获取会议信息失败")));
  });
}
