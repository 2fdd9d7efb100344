import type { MessageId, UserId } from "../../bridge/ids.ts";
import type { MeetingContent } from "../../bridge/message.ts";
import { MeetingStatus, MeetingType, MemberFlag, MemberStatus } from "../../common/codes/meeting.ts";
import type { Writer } from "../data/database.ts";

const ID = 830415;

/** The meeting to which the sample's meeting cards belong. It is over, for one that is to come would call real people. */
export function addSampleMeeting(organisation: Writer): void {
  const cards = organisation.rows<{ id: MessageId; room: string; content: string }>`
    SELECT id, room, content FROM messages WHERE kind IN (95, 99) AND content ->> '$.meetingId' = ${String(ID)}`;
  if (cards.length === 0) return;
  const { theme, remark, creatorId, meetingBeginTime, meetingEndTime }: MeetingContent = JSON.parse(cards[0]!.content);
  organisation.run`
    INSERT INTO meetings (id, creator, type, topic, remark, is_video, status, begins, ends, has_begun, has_ended, created, updated, reminder, guests, attachments)
    VALUES (${ID}, ${creatorId}, ${MeetingType.StartFuture}, ${theme}, ${remark}, 1, ${MeetingStatus.Finished},
      ${meetingBeginTime}, ${meetingEndTime}, ${meetingBeginTime}, ${meetingEndTime}, ${meetingBeginTime - 86400}, ${meetingBeginTime - 86400}, 900, '[]', '[]')`;
  const invited = cards.map(({ room }) => room.split("@")[1] as UserId);
  for (const [place, person] of [...new Set([creatorId, ...invited])].entries()) {
    organisation.run`
      INSERT INTO meeting_people (meeting, person, place, answer, flag, took_part)
      VALUES (${ID}, ${person}, ${place}, ${MemberStatus.Accept}, ${MemberFlag.AppointMember}, 1)`;
  }
  for (const card of cards) organisation.run`INSERT INTO meeting_cards (meeting, message) VALUES (${ID}, ${card.id})`;
}

/** In older files it was still to come. It is called off there, unless somebody has made it a meeting of their own. */
export const sampleMeetingCalledOff = `
  UPDATE meetings SET status = ${MeetingStatus.Quit}
    WHERE id = ${ID} AND status = ${MeetingStatus.Waiting} AND updated = created;
  UPDATE messages SET content = json_set(content, '$.meetingStatus', ${MeetingStatus.Quit})
    WHERE id IN (SELECT message FROM meeting_cards JOIN meetings ON meetings.id = meeting
      WHERE meeting = ${ID} AND status = ${MeetingStatus.Quit});`;
