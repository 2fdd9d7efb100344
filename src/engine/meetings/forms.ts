/*
 * Turns what a client has sent about an appointment into typed values, or throws a refusal. The
 * record forms settle the shape first, so that the rules between fields can compare numbers and
 * lengths. Attachments come last, because they are looked up in the organisation's stored files.
 */
import type { UserId } from "../../bridge/ids.ts";
import type { Appointment, MeetingAttachment } from "../../bridge/meetings.ts";
import { ReminderType } from "../../common/codes/meeting.ts";
import {
  LONGEST_MEETING_REMARK,
  LONGEST_MEETING_TOPIC,
  MOST_INVITED_TO_MEETING,
  MOST_MEETING_ATTACHMENTS,
} from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { PlainRefusal } from "../answers.ts";
import type { Reader } from "../data/database.ts";
import { amount, type Form, list, oneOf, optional, record, text, truth, Unfit } from "../forms.ts";
import { storedFile } from "../message/files.ts";

/**
 * Seconds before the beginning: with 900, a meeting at 10:00 is announced at 9:45. Other numbers
 * are refused.
 */
const REMINDERS = [0, 300, 900, 3600, 86400] as const;

const file = record({ file_id: text(200), file_name: text(1000), size: amount });
const attachment = record<MeetingAttachment>({
  tarnfile: optional(file),
  tarnvideo: optional(file),
  image: optional(text(200)),
  file_name: text(1000),
  size: amount,
});

const appointment = record<Appointment>({
  topic: text(LONGEST_MEETING_TOPIC),
  remark: text(LONGEST_MEETING_REMARK),
  beginTime: amount,
  endTime: amount,
  reminderType: oneOf(ReminderType.None, ReminderType.BeforeEvent),
  reminderTime: oneOf(...REMINDERS),
  userIds: list(text<UserId>()),
  isVideo: truth,
  mv_idlist: list(text<UserId>()),
  // Passed on unchecked here. checkedAppointment hands it to checkedAttachments, which must run
  // before the list is used.
  attach_list: (given) => given as MeetingAttachment[],
});

/** Checks what somebody has filled in. The refusal has a text for them. */
export function checkedAppointment(organisation: Reader, given: unknown, now: number): Appointment {
  const read = fitting(appointment, given);
  if (read.topic.trim() === "") throw new PlainRefusal(i18n.t("请输入会议主题"));
  // The page has no seconds: "now" may be up to a minute ago.
  if (read.beginTime < now - 60) throw new PlainRefusal(i18n.t("开始时间不可早于当前时间"));
  // Equal times are refused too.
  if (read.endTime <= read.beginTime) throw new PlainRefusal(i18n.t("开始时间不能大于结束时间"));
  // Entries are counted, not distinct people: somebody in both lists counts twice.
  if (read.userIds.length + read.mv_idlist.length > MOST_INVITED_TO_MEETING) {
    throw new PlainRefusal(i18n.t("选择失败，参与人不可超过{a}人", { a: MOST_INVITED_TO_MEETING }));
  }
  return { ...read, attach_list: checkedAttachments(organisation, read.attach_list) };
}

/** Checks that the files were uploaded, and leaves out fields that only the client needs. */
export function checkedAttachments(organisation: Reader, given: unknown): MeetingAttachment[] {
  const attachments = fitting(list(attachment), given);
  if (attachments.length > MOST_MEETING_ATTACHMENTS)
    throw new PlainRefusal(i18n.t("最多可添加{a}个附件", { a: MOST_MEETING_ATTACHMENTS }));
  for (const { tarnfile, tarnvideo, image } of attachments) {
    // The image is itself an id, while the other two are records that hold one. Exactly one of the
    // three must be given.
    const ids = [tarnfile?.file_id, tarnvideo?.file_id, image].filter((id) => id !== undefined);
    // The length is tested first, so ids[0] exists when the file is looked up.
    if (ids.length !== 1 || !storedFile(organisation, ids[0]!)) throw new PlainRefusal(i18n.t("上传失败"));
  }
  return attachments;
}

function fitting<Value>(form: Form<Value>, given: unknown): Value {
  try {
    return form(given);
  } catch (error) {
    // A wrong shape becomes a refusal without a text. Other errors pass through unchanged.
    if (error instanceof Unfit) throw new PlainRefusal();
    throw error;
  }
}
