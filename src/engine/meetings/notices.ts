import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MeetingContent } from "../../bridge/message.ts";
import { GONE, MeetingAppoingType } from "../../common/codes/meeting.ts";
import { ContentType } from "../../common/codes/message.ts";
import { WorkbenchAppId } from "../../common/workbench.ts";
import type { Change } from "../data/organisation.ts";
import { sayAsApp } from "../workbench/speaking.ts";
import { type MeetingId, storedMeetings } from "./records.ts";

const { MAShowTypeMissCall, MAShowTypeAttachAdd, MAShowTypeAttachDel } = MeetingAppoingType;

/**
 * Sends these people a card of the meeting, in their conversation with the meeting application. It is no news for
 * `author`, who has caused it.
 */
export function notify(
  change: Change,
  id: MeetingId,
  people: readonly UserId[],
  type: MeetingAppoingType,
  author?: UserId,
): void {
  const [meeting] = storedMeetings(change, [id]);
  if (!meeting || people.length === 0) return;
  const members = change.rows<{ memberId: UserId; memberName: string; memberFlag: number }>`
    SELECT person AS memberId, name AS memberName, flag AS memberFlag
    FROM meeting_people JOIN people ON people.id = person
    WHERE meeting = ${id} AND flag & ${GONE} = 0 ORDER BY place`;
  const { name, avatar } = change.row<{ name: string; avatar: string }>`
    SELECT name, avatar FROM people WHERE id = ${meeting.creator}`!;
  const isVideo = meeting.isVideo === 1;
  const content: MeetingContent = {
    contentType: kindOf(type, isVideo),
    meetingId: String(id),
    meetingTitle: meeting.topic, // pages add what has happened, in the reader's language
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
  };
  const wording = { creator: { text: "{name}", person: meeting.creator } };
  const cards = sayAsApp(change, WorkbenchAppId.KELVOMeetingAppId, people, content, wording);
  for (const [at, message] of cards.entries()) {
    change.run`INSERT INTO meeting_cards (meeting, message) VALUES (${id}, ${message})`;
    if (author && people[at] === author) {
      change.run`
        INSERT INTO marks (message, person, is_heard) SELECT number, ${author}, 1 FROM messages WHERE id = ${message}`;
    }
  }
}

/** Updates the state of the meeting in all cards that were sent of it. */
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
