import type { UserId } from "../../bridge/ids.ts";
import type { Meeting, MeetingMemberInfo } from "../../bridge/meetings.ts";
import { MemberFlag, ReminderType, SilentMode, VoipRoomMemberStatus } from "../../common/codes/meeting.ts";
import type { Context } from "../context.ts";
import type { Reader } from "../data/database.ts";
import { pictureFile } from "../profile/pictures.ts";

export type MeetingId = number;

export interface StoredMeeting {
  id: MeetingId;
  creator: UserId;
  type: Meeting["meetingType"];
  topic: string;
  remark: string;
  isVideo: 0 | 1;
  status: Meeting["meetingStatus"];
  begins: number;
  ends: number;
  hasBegun: number;
  hasEnded: number;
  created: number;
  updated: number;
  reminder: number;
  guests: string;
  attachments: string;
  room: string;
}

interface StoredMember extends Omit<MeetingMemberInfo, "avatarLocalPath" | "isAttend"> {
  meeting: MeetingId;
  avatar: string;
  isAttend: 0 | 1;
}

/** In the order of `ids`. Unknown ones are left out. */
export function storedMeetings(organisation: Reader, ids: readonly MeetingId[]): StoredMeeting[] {
  return organisation.rows<StoredMeeting>`
    SELECT meetings.id, creator, meetings.type, topic, remark, is_video AS isVideo, status, begins, ends, has_begun AS hasBegun,
      has_ended AS hasEnded, created, updated, reminder, guests, attachments, room
    FROM json_each(${JSON.stringify(ids)}) AS asked CROSS JOIN meetings ON meetings.id = asked.value
    ORDER BY asked.key`;
}

export function meetingRecords(
  context: Pick<Context, "organisation" | "dataDir">,
  ids: readonly MeetingId[],
): Meeting[] {
  const { organisation } = context;
  const members = organisation.rows<StoredMember>`
    SELECT meeting, meeting_people.person AS userId, people.name, avatar, answer AS status, took_part AS isAttend,
      flag | CASE WHEN call_members.status = ${VoipRoomMemberStatus.kEnterStatus} THEN ${MemberFlag.VoipMember} ELSE 0 END
        AS memberFlag
    FROM json_each(${JSON.stringify(ids)}) AS asked
    CROSS JOIN meetings ON meetings.id = asked.value
    CROSS JOIN meeting_people ON meeting = meetings.id
    JOIN people ON people.id = meeting_people.person
    LEFT JOIN call_members ON call_members.room = meetings.room AND call_members.person = people.id
    ORDER BY meeting, meeting_people.place`;
  const byMeeting = Map.groupBy(members, ({ meeting }) => meeting);
  return storedMeetings(organisation, ids).map((stored) => ({
    meetingId: String(stored.id),
    topic: stored.topic,
    description: stored.remark,
    remark: stored.remark,
    meetingStatus: stored.status,
    meetingType: stored.type,
    isVideo: stored.isVideo === 1,
    isOpenVideo: stored.isVideo,
    silentMode: SilentMode.SilentClose,
    beginTime: stored.begins,
    endTime: stored.ends,
    realBeginTime: stored.hasBegun,
    realEndTime: stored.hasEnded,
    createTime: stored.created,
    updateTime: stored.updated,
    creator: stored.creator,
    members: (byMeeting.get(stored.id) ?? []).map(({ meeting, avatar, isAttend, ...member }) => ({
      ...member,
      avatarLocalPath: pictureFile(context, avatar),
      isAttend: isAttend === 1,
    })),
    mvIdList: JSON.parse(stored.guests),
    reminderType: stored.reminder > 0 ? ReminderType.BeforeEvent : ReminderType.None,
    reminderTime: stored.reminder,
    voipGroupid: stored.room,
    voipbuffer: "",
    conversationId: "",
    newConversationId: "",
    startNowSubType: 0,
    startFeatureSubType: 0,
    isFromTovm: false,
    attach_list: JSON.parse(stored.attachments),
  }));
}

/** The meeting to which this room belongs. */
export function meetingIn(context: Pick<Context, "organisation" | "dataDir">, room: string): Meeting | undefined {
  const held = context.organisation.row<{ id: MeetingId }>`SELECT id FROM meetings WHERE room = ${room}`;
  return held && meetingRecords(context, [held.id])[0];
}
