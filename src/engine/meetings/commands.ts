import { randomBytes } from "node:crypto";
import { stat } from "node:fs/promises";
import type { MeetingCommands } from "../../bridge/commands/meetings.ts";
import type { ConversationId } from "../../bridge/ids.ts";
import type { MeetingAttachment } from "../../bridge/meetings.ts";
import { GONE, MeetingAppoingType, MeetingStatus, MeetingType, MemberStatus } from "../../common/codes/meeting.ts";
import { ContentType } from "../../common/codes/message.ts";
import { singleChatOf } from "../../common/conversationKind.ts";
import { customizationConfig } from "../../common/customizationConfig.ts";
import { LARGEST_MEETING_ATTACHMENT, MB } from "../../common/limits.ts";
import { i18n } from "../../common/translator.ts";
import { AnswerWithFields, FAILED, PlainRefusal, Refusal } from "../answers.ts";
import { busyText, meetingRoomOf } from "../calls/meetingRooms.ts";
import type { Context, Handlers } from "../context.ts";
import { othersIn } from "../conversation/creating.ts";
import { objectionTo } from "../conversation/rights.ts";
import { roomOf } from "../conversation/rooms.ts";
import { upload } from "../message/files.ts";
import { send } from "../message/sending.ts";
import { policy } from "../profile/policies.ts";
import { readableName } from "../profile/readableName.ts";
import { addMeeting, changeMeeting, invitedTo, setStatus } from "./changes.ts";
import { checkedAppointment, checkedAttachments } from "./forms.ts";
import { notify } from "./notices.ts";
import { programAnswers } from "./programAnswers.ts";
import { meetingRecords } from "./records.ts";
import { openMeeting, ownMeeting, visibleMeeting } from "./rights.ts";
import { closeRoomOf, enterMeeting, ringPeople, secondsNow } from "./running.ts";
import { tellMeeting } from "./telling.ts";

const { Waiting, InProgress, ReadyToProgress, Quit } = MeetingStatus;
const MOST_IN_ONE_PAGE = 100;
const AN_HOUR = 3600;

export const meetings: Handlers<MeetingCommands> = {
  "meeting/checkMeetingStatus": (_, context) =>
    new AnswerWithFields({ message: busyText(context.organisation, context.me) }, undefined),

  "meeting/createAppointment": (given, context) => {
    const { organisation, me } = context;
    refuseUnlessAllowed(context);
    const now = secondsNow(context.organisation);
    const appointment = checkedAppointment(organisation, given, now);
    othersIn(context, appointment.userIds); // refuses with the names of those who have left since they were chosen
    const id = organisation.commit((change) => {
      const added = addMeeting(change, me, { ...appointment, type: MeetingType.StartFuture, status: Waiting }, now);
      notify(change, added, invitedTo(change, added), MeetingAppoingType.MAShowTypeCreate, me);
      tellMeeting(change, added, now);
      return added;
    });
    return { meetingId: String(id) };
  },

  "meeting/updateAppointment": ({ meetingId, ...given }, context) => {
    const { organisation, me } = context;
    const now = secondsNow(context.organisation);
    organisation.commit((change) => {
      const { status, id } = ownMeeting(change, me, meetingId);
      if (status !== Waiting && status !== ReadyToProgress) throw new PlainRefusal(i18n.t("会议更新失败"));
      const appointment = checkedAppointment(change, given, now);
      // Refuses with the names of those who have left since they were chosen. Who was invited before holds back nothing.
      const invited = new Set(invitedTo(change, id));
      othersIn(
        context,
        appointment.userIds.filter((userId) => !invited.has(userId)),
      );
      // A meeting that is postponed while it rings stops ringing.
      if (status === ReadyToProgress) {
        closeRoomOf(change, id);
        setStatus(change, id, Waiting, now);
      }
      changeMeeting(change, id, appointment, now);
    });
  },

  "meeting/cancelAppointment": ({ meetingId }, context) => {
    const { organisation, me } = context;
    const now = secondsNow(context.organisation);
    organisation.commit((change) => {
      const { status, id } = ownMeeting(change, me, meetingId);
      if (status !== Waiting && status !== ReadyToProgress) throw new PlainRefusal(i18n.t("会议取消失败"));
      const concerned = invitedTo(change, id);
      closeRoomOf(change, id);
      setStatus(change, id, Quit, now);
      notify(change, id, concerned, MeetingAppoingType.MAShowTypeQuit, me);
    });
  },

  "meeting/startImmediately": ({ isVideo, userIds, mv_idlist }, context) => {
    const { organisation, me } = context;
    refuseUnlessAllowed(context);
    const hindrance = busyText(organisation, me);
    if (hindrance) throw new PlainRefusal(hindrance);
    const now = secondsNow(context.organisation);
    // The limit is for what people write themselves, and would cut their names.
    const topic = i18n.t("{a}的会议", { a: readableName(organisation, me, me) });
    const given = checkedAppointment(
      organisation,
      {
        topic: i18n.t("会议"),
        isVideo,
        userIds: userIds.filter((person) => person !== me),
        mv_idlist,
        beginTime: now,
        endTime: now + AN_HOUR,
      },
      now,
    );
    const id = organisation.commit((change) => {
      const added = addMeeting(change, me, { ...given, topic, type: MeetingType.StartNow, status: InProgress }, now);
      change.run`UPDATE meetings SET has_begun = ${now} WHERE id = ${added}`;
      ringPeople(change, added, given.userIds);
      tellMeeting(change, added, now);
      return added;
    });
    return meetingRecords(context, [id])[0]!;
  },

  "meeting/detail": ({ meeting_id }, context) => {
    const { id } = visibleMeeting(context.organisation, context.me, meeting_id);
    return meetingRecords(context, [id])[0]!;
  },

  "meeting/list": ({ offset, limit, fetch_type }, context) => {
    const most = Math.min(Math.max(limit, 0), MOST_IN_ONE_PAGE);
    const found = fetch_type === 2 ? comingMeetings(context, offset, most + 1) : allMeetings(context, offset, most + 1);
    const listed = found.slice(0, most);
    // The first page has the next meetings, in descending order: whoever shows it reverses the list.
    if (fetch_type === 2) listed.reverse();
    return { has_more: found.length > most, meetings: meetingRecords(context, listed) };
  },

  "meeting/operateAppointmentStatus": ({ status, meetingId }, context) => {
    const { organisation, me } = context;
    const now = secondsNow(context.organisation);
    if (!Object.values(MemberStatus).includes(status) || status === MemberStatus.Unknow) throw new Refusal(FAILED);
    const id = organisation.commit((change) => {
      const meeting = openMeeting(change, me, meetingId);
      const answered = change.row`
        UPDATE meeting_people SET answer = ${status} WHERE meeting = ${meeting.id} AND person = ${me} RETURNING person`;
      if (!answered || meeting.status !== Waiting) throw new Refusal(FAILED);
      tellMeeting(change, meeting.id, now);
      return meeting.id;
    });
    return meetingRecords(context, [id])[0]!;
  },

  "meeting/shareUrl": ({ meetingid }, { organisation, me }) => {
    const { id } = openMeeting(organisation, me, meetingid);
    const { code } = organisation.commit(
      (change) =>
        change.row<{ code: string }>`
        UPDATE meetings SET code = coalesce(code, ${randomBytes(12).toString("hex")}) WHERE id = ${id} RETURNING code`!,
    );
    return { url_ptr: `https://${customizationConfig.serviceWebHost}/meeting/${code}` };
  },

  "meeting/fetchMeetingInfoByCode": ({ code }, { organisation, me }) =>
    organisation.commit((change) => {
      const meeting = change.row<{ id: number }>`SELECT id FROM meetings WHERE code = ${String(code)}`;
      if (!meeting) throw new Refusal(FAILED);
      change.run`INSERT OR IGNORE INTO meeting_visitors (meeting, person) VALUES (${meeting.id}, ${me})`;
      return { meetingId: String(meeting.id) };
    }),

  "meeting/updateMeetingAttach": ({ meeting_id, attach_list }, context) => {
    const { organisation, me } = context;
    const attachments = checkedAttachments(organisation, attach_list);
    organisation.commit((change) => {
      const { id, attachments: before } = ownMeeting(change, me, meeting_id);
      const news = newsIn(JSON.parse(before), attachments);
      change.run`UPDATE meetings SET attachments = ${JSON.stringify(attachments)} WHERE id = ${id}`;
      if (news) notify(change, id, invitedTo(change, id), news, me);
      tellMeeting(change, id, secondsNow(context.organisation));
    });
  },

  "meeting/uploadAttachFile": async ({ file_path, file_name }, context) => {
    if ((await stat(file_path)).size > LARGEST_MEETING_ATTACHMENT) {
      throw new PlainRefusal(i18n.t("不可添加超过{a}M的文件", { a: LARGEST_MEETING_ATTACHMENT / MB }));
    }
    const { id, name, size } = await upload(context, file_path, file_name, {
      report: ({ current, total }) => {
        const percent = total > 0 ? Math.floor((100 * current) / total) : 100;
        context.push({ eventName: "meeting/kelvo_uploadAttachFileProcess", eventData: { file_path, percent } });
      },
    });
    return { tarnfile: { file_id: id, file_name: name, size }, file_name: name, size };
  },

  "meeting/kelvo_startupmeetingapp": ({ conference_info, open_video }, context) => {
    enterMeeting(context, conference_info.meeting_info.meeting_id, open_video === true);
    return { roomId: meetingRoomOf(context.organisation, context.me)! };
  },

  "message/meetingcard": ({ meetingid, conid, userid }, context) => {
    share(context, meetingid, [...conid, ...userid.map((person) => singleChatOf(context.me, person))]);
  },

  ...programAnswers(share),
};

function share(context: Context, meetingId: string, conversations: readonly ConversationId[]): void {
  const { organisation, me } = context;
  const { id, topic } = openMeeting(organisation, me, meetingId);
  // All chats are checked before the first one gets the meeting: after a refusal people try again, and nobody may get
  // it twice.
  for (const conversation of conversations) {
    const objection = objectionTo(organisation, me, conversation);
    if (objection) throw new Refusal(FAILED, objection.controlContent);
  }
  for (const conversation of conversations) {
    send(context, conversation, {
      contentType: ContentType.kPersonalFormMeetingStartNow,
      meetingId: String(id),
      msg: topic,
      imageUrl: "",
    });
    organisation.commit((change) => {
      change.run`INSERT OR IGNORE INTO meeting_shares (meeting, room) VALUES (${id}, ${roomOf(conversation, me)})`;
    });
  }
}

function refuseUnlessAllowed({ organisation }: Context): void {
  if (!policy(organisation, "allowsMeetings")) {
    throw new PlainRefusal(i18n.t("管理员已关闭音视频通话功能，无法发起会议，如有疑问请联系管理员"));
  }
}

function allMeetings({ organisation, me }: Context, offset: number, most: number): number[] {
  const found = organisation.rows<{ id: number }>`
    SELECT id FROM meeting_people JOIN meetings ON id = meeting WHERE person = ${me}
    ORDER BY created DESC, id DESC LIMIT ${most} OFFSET ${offset}`;
  return found.map(({ id }) => id);
}

function comingMeetings({ organisation, me }: Context, offset: number, most: number): number[] {
  const found = organisation.rows<{ id: number }>`
    SELECT id FROM meeting_people JOIN meetings ON id = meeting
    WHERE person = ${me} AND flag & ${GONE} = 0 AND status IN (${Waiting}, ${InProgress}, ${ReadyToProgress})
    ORDER BY begins, id LIMIT ${most} OFFSET ${offset}`;
  return found.map(({ id }) => id);
}

/** If attachments were both added and removed, people are told of the added ones. */
function newsIn(before: MeetingAttachment[], now: MeetingAttachment[]): MeetingAppoingType | undefined {
  const idOf = ({ tarnfile, tarnvideo, image }: MeetingAttachment) => tarnfile?.file_id ?? tarnvideo?.file_id ?? image;
  const misses = (some: MeetingAttachment[], others: MeetingAttachment[]) =>
    some.some((one) => !others.some((other) => idOf(other) === idOf(one)));
  if (misses(now, before)) return MeetingAppoingType.MAShowTypeAttachAdd;
  return misses(before, now) ? MeetingAppoingType.MAShowTypeAttachDel : undefined;
}
