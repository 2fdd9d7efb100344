/*
 * Builds the record that opens the meeting's program from a meeting and the options of the entry.
 * Codes that are numbers in the meeting become names by their place in a list, and a code without
 * a name leaves its field out. It asks nothing and changes neither argument; `launchMeetingApp` in
 * `meetingUtils.ts` sends the result.
 */
import type { Meeting, MeetingLaunchRecord } from "../../../bridge/meetings.ts";
import { UserType } from "../../../common/codes/user.ts";

/** How somebody comes into a meeting. */
export const EnterType = { createNew: 0, enterNew: 1 } as const;

/**
 * `enter_type` is a place in `ENTER_TYPES`, so 1 becomes "EnterNew". `isOpenVideo` can only turn
 * video off: the record asks for video when the meeting has it as well.
 */
export interface EnterOptions {
  enter_type: number;
  isOpenVideo: boolean;
}

// The names that the meeting program knows. Their place in each list is the number.
const ENTER_TYPES = ["CreateNew", "EnterNew", "EnterOld", "JsapiNew", "ConferenceAdd"];
/**
 * The order must not change, because the number is the index: 1 gives "InProgress", while 100
 * gives undefined and so no `status` field.
 */
const STATUSES = ["Waiting", "InProgress", "Finished", "Timeout", "Quit", "ReadyToProgress", "Fake_Progress"];
const ANSWERS = ["Unknow", "Accept", "NotSure", "Refuse"];
/**
 * The undefined holds place 0, so that 1 gives "SilentOpen" and 2 gives "SilentClose". Mode 0
 * sends no `default_silent_mode`.
 */
const SILENT_MODES = [undefined, "SilentOpen", "SilentClose"];
const MEETING_TYPES = ["Unknow", "StartNow", "StartFuture"];
const REMINDER_TYPES = ["None", "BeforeEvent"];

/** A field with the name of a value. Without a name there is no field. */
const named = <Field extends string>(field: Field, name: string | undefined) =>
  (name === undefined ? {} : { [field]: name }) as { [Name in Field]?: string };

type Member = Meeting["members"][number] & { corpany?: unknown; userType?: number };
/**
 * Both conditions must hold. A `corpany` that is null or empty still counts as present, since only
 * undefined is excluded.
 */
const isFromMessenger = ({ corpany, userType }: Member) => corpany !== undefined && userType === UserType.kOuterUser;

/**
 * People for whom `isFromMessenger` holds are missing from `userids` but stay in
 * `meeting_info.members`. `Number` lets both 1 and true count as video.
 */
export function launchRecordOf(meeting: Meeting, { enter_type, isOpenVideo }: EnterOptions): MeetingLaunchRecord {
  const { members } = meeting;
  return {
    sub_window_type: "VoipConference",
    open_video: Number(meeting.isOpenVideo) === 1 && isOpenVideo,
    hide_video: false,
    ...named("enter_type", ENTER_TYPES[enter_type]),
    room_id: meeting.voipGroupid || "",
    conversationid: meeting.conversationId,
    userids: members.filter((member) => !isFromMessenger(member)).map(({ userId }) => userId),
    conference_info: {
      meeting_info: {
        meeting_id: meeting.meetingId,
        topic: meeting.topic,
        ...named("status", STATUSES[meeting.meetingStatus]),
        begin_time: meeting.beginTime,
        end_time: meeting.endTime,
        creator: meeting.creator,
        members: members.map(({ userId, status, memberFlag, name, avatarLocalPath }) => ({
          user_id: userId,
          ...named("status", ANSWERS[status]),
          member_flag: memberFlag,
          mivora_input_name: "",
          name,
          local_avatar: avatarLocalPath,
        })),
        description: meeting.description,
        ...named("default_silent_mode", SILENT_MODES[meeting.silentMode]),
        default_video_mode: meeting.isOpenVideo,
        voipbuffer: meeting.voipbuffer,
        create_time: meeting.createTime,
        update_time: meeting.updateTime,
        reminder_time: meeting.reminderTime,
        ...named("meeting_type", MEETING_TYPES[meeting.meetingType]),
        ...named("reminder_type", REMINDER_TYPES[meeting.reminderType]),
        real_begin_time: meeting.realBeginTime,
        voip_groupid: meeting.voipGroupid,
        real_end_time: meeting.realEndTime,
        is_from_tovm: meeting.isFromTovm,
        conversation_id: meeting.conversationId,
        new_converstion_id: meeting.newConversationId,
        start_now_sub_type: meeting.startNowSubType,
        start_feature_sub_type: meeting.startFeatureSubType,
        mv_idlist: meeting.mvIdList ?? [],
        tovm_meeting_data_type: 1,
        summary_flag: 0,
        initiator: "",
        corp_app_id: 0,
      },
      sdkbuffer: "",
      all_mute: false,
    },
    is_fast_enter_meeting: false,
    mivora_code: "",
  };
}
