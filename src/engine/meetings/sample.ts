import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MeetingContent } from "../../bridge/message.ts";
import { MeetingStatus, MeetingType, MemberFlag, MemberStatus } from "../../common/codes/meeting.ts";
import type { Writer } from "../data/database.ts";

/** The meeting to which the sample's meeting cards belong. */
export function addSampleMeeting(organisation: Writer): void {
  const cards = organisation.rows<{ id: MessageId; room: string; content: string }>`
    SELECT id, room, content FROM messages WHERE kind IN (95, 99) AND content ->> '$.meetingId' = '830415'`;
  if (cards.length === 0) return;
  const { theme, remark, creatorId, meetingBeginTime, meetingEndTime }: MeetingContent = JSON.parse(cards[0]!.content);
  const id = 830415;
  organisation.run`
    INSERT INTO meetings (id, creator, type, topic, remark, is_video, status, begins, ends, created, updated, reminder, guests, attachments)
    VALUES (${id}, ${creatorId}, ${MeetingType.StartFuture}, ${theme}, ${remark}, 1, ${MeetingStatus.Waiting},
      ${meetingBeginTime}, ${meetingEndTime}, ${meetingBeginTime - 86400}, ${meetingBeginTime - 86400}, 900, '[]', '[]')`;
  const invited = cards.map(({ room }) => room.split("@")[1] as UserId);
  for (const [place, person] of [...new Set([creatorId, ...invited])].entries()) {
    const answer = person === creatorId ? MemberStatus.Accept : MemberStatus.Unknow;
    organisation.run`
      INSERT INTO meeting_people (meeting, person, place, answer, flag)
      VALUES (${id}, ${person}, ${place}, ${answer}, ${MemberFlag.AppointMember})`;
  }
  for (const card of cards) organisation.run`INSERT INTO meeting_cards (meeting, message) VALUES (${id}, ${card.id})`;
}
