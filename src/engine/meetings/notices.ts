import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MeetingContent } from "../../bridge/message.ts";
import { GONE, MeetingAppoingType } from "../../common/codes/meeting.ts";
import { ContentType } from "../../common/codes/message.ts";
import { WorkbenchAppId } from "../../common/workbench.ts";
import type { Change } from "../data/organisation.ts";
import { sayAsApp } from "../workbench/speaking.ts";
import { type MeetingId, storedMeetings } from "./records.ts";

const { MAShowTypeMissCall, MAShowTypeAttachAdd, MAShowTypeAttachDel } = MeetingAppoingType;

/** Tells these people by a card in their conversation with the meeting application. */
export function notify(change: Change, id: MeetingId, people: readonly UserId[], type: MeetingAppoingType): void {
  const [meeting] = storedMeetings(change, [id]);
  if (!meeting || people.length === 0) return;
  const members = change.rows<{ memberId: UserId; memberName: string; memberFlag: number }>`
    SELECT person AS memberId, name AS memberName, flag AS memberFlag
    FROM meeting_people JOIN people ON people.id = person
    WHERE meeting = ${id} AND flag & ${GONE} = 0 ORDER BY place`;
  const { name, avatar } = change.row<{ name: string; avatar: string }>`
    SELECT name, avatar FROM people WHERE id = ${meeting.creator}`!;
  const isVideo = meeting.isVideo === 1;
  const content = (reader: UserId): MeetingContent => ({
    contentType: kindOf(type, isVideo),
    meetingId: String(id),
    meetingTitle: headingOf(type, reader === meeting.creator ? "" : name, isVideo, meeting.reminder),
    theme: meeting.topic,
    creator: name,
    creatorId: meeting.creator,
    creatorAvatorUrl: avatar,
    remark: meeting.remark,
    isVideo,
    meetingBeginTime: meeting.begins,
    meetingEndTime: meeting.ends,
    meetingMembers: members,
    meetingMvIdList: JSON.parse(meeting.guests),
    attach_list: JSON.parse(meeting.attachments),
    meetingStatus: meeting.status,
    meetingAppoingType: type,
  });
  for (const reader of people) {
    const [message] = sayAsApp(change, WorkbenchAppId.KELVOMeetingAppId, [reader], content(reader));
    change.run`INSERT INTO meeting_cards VALUES (${id}, ${message!})`;
  }
}

/** All cards of a meeting show how it stands now. */
export function rewriteCards(change: Change, id: MeetingId): void {
  const cards = change.rows<{ id: MessageId }>`
    UPDATE messages SET content = json_set(content, '$.meetingStatus', (SELECT status FROM meetings WHERE id = ${id}))
    WHERE id IN (SELECT message FROM meeting_cards WHERE meeting = ${id}) RETURNING id`;
  if (cards.length > 0) change.announce("messagesRewritten", { ids: cards.map((card) => card.id) });
}

function kindOf(type: MeetingAppoingType, isVideo: boolean): MeetingContent["contentType"] {
  if (type === MAShowTypeAttachAdd || type === MAShowTypeAttachDel) return ContentType.kVoipMeetingAttach;
  if (type === MAShowTypeMissCall) {
    return isVideo ? ContentType.kVoipMeetingVideoMisscallCard : ContentType.kVoipMeetingMisscallCard;
  }
  return isVideo ? ContentType.kVoipMeetingVideoTextCard : ContentType.kVoipMeetingTextCard;
}

function headingOf(type: MeetingAppoingType, creator: string, isVideo: boolean, reminder: number): string {
  const kind = isVideo ? "视频会议" : "语音会议";
  switch (type) {
    case MeetingAppoingType.MAShowTypeNotify:
      return `${kind}将在${leadTime(reminder)}后开始`;
    case MAShowTypeMissCall:
      return `未接听的${kind}邀请`;
    case MeetingAppoingType.MAShowTypeQuit:
      return `${kind}已取消`;
    case MeetingAppoingType.MAShowTypeUpdate:
      return `${kind}信息已修改`;
    case MeetingAppoingType.MAShowTypeRemove:
      return `你已被移出${kind}`;
    case MAShowTypeAttachAdd:
      return `${kind}添加了附件`;
    case MAShowTypeAttachDel:
      return `${kind}删除了附件`;
    default:
      return creator ? `${creator}邀请你参加${kind}` : `你预约了${kind}`;
  }
}

function leadTime(seconds: number): string {
  if (seconds >= 86400) return "一天";
  return seconds >= 3600 ? `${seconds / 3600}小时` : `${seconds / 60}分钟`;
}
