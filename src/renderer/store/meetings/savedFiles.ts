import type { Meeting, MeetingAttachment } from "../../../bridge/meetings.ts";
import { FAILED } from "../../../common/codes/serverError.ts";
import { createQueue } from "../../../common/queue.ts";
import { toast } from "../../lib/appHelper.ts";
import { reasonOf } from "../../lib/reasonOf.ts";
import { requestInTime } from "../../lib/requestInTime.ts";
import { t } from "../../lib/translator.ts";
import { getMeetingDetail } from "./meetingUtils.ts";
import { type AttachmentNews, identityOf } from "./useAttachments.ts";

/**
 * Changes run one after the other, and each reads the stored list first: several files may arrive together, and the
 * view may be closed.
 */
const inTurn = createQueue(1);

/** Whether the change is stored. If not, the person has been told. */
export function saveAttachments(meetingId: string, news: AttachmentNews): Promise<boolean> {
  return inTurn(async () => {
    const meeting = await getMeetingDetail(meetingId);
    const answer = meeting
      ? await requestInTime("meeting/updateMeetingAttach", {
          meeting_id: meetingId,
          attach_list: changed(meeting.attach_list, news),
        })
      : { code: FAILED };
    if (answer.code !== 0) toast(reasonOf(answer, t("附件保存失败")));
    return answer.code === 0;
  });
}

/** The files in a form that somebody has left, with those that were uploaded since it was opened. */
export async function withArrived(chosen: MeetingAttachment[], opened: Meeting): Promise<MeetingAttachment[]> {
  const known = new Set([...opened.attach_list, ...chosen].map(identityOf));
  const now = await inTurn(() => getMeetingDetail(opened.meetingId));
  return [...chosen, ...(now?.attach_list ?? []).filter((file) => !known.has(identityOf(file)))];
}

/** A file that has just been uploaded is found by its path; stored ones have ids. */
function changed(list: readonly MeetingAttachment[], news: AttachmentNews): MeetingAttachment[] {
  if ("arrived" in news) return [...list, news.arrived];
  const { file_id_tempt, ...stored } = news.removed;
  return list.filter((entry) => identityOf(entry) !== identityOf(stored));
}
