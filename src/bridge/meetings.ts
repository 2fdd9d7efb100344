import type { MeetingStatus, MeetingType, MemberStatus, ReminderType, SilentMode } from "../common/codes/meeting.ts";
import type { UserId } from "./ids.ts";

interface StoredFile {
  file_id: string;
  file_name: string;
  size: number;
}

/** A file of a meeting. Exactly one of `tarnfile`, `tarnvideo` and `image` is set. */
export interface MeetingAttachment {
  tarnfile?: StoredFile;
  tarnvideo?: StoredFile;
  /** The picture's address. */
  image?: string;
  file_name: string;
  size: number;
}

export interface MeetingMemberInfo {
  userId: UserId;
  name: string;
  avatarLocalPath: string;
  status: MemberStatus;
  /** Bits of `MemberFlag`. */
  memberFlag: number;
  /** The person took part. */
  isAttend: boolean;
}

/** Times are in seconds. */
export interface Meeting {
  meetingId: string;
  topic: string;
  /** Both fields hold the remark. */
  description: string;
  remark: string;
  meetingStatus: MeetingStatus;
  meetingType: MeetingType;
  isVideo: boolean;
  /** Both fields say whether it is a video meeting. */
  isOpenVideo: 0 | 1;
  silentMode: SilentMode;
  beginTime: number;
  endTime: number;
  /** 0 until the meeting has begun or ended. */
  realBeginTime: number;
  realEndTime: number;
  createTime: number;
  updateTime: number;
  creator: UserId;
  /** Includes the creator and removed people. */
  members: MeetingMemberInfo[];
  /** People from the consumer messenger. */
  mvIdList: UserId[];
  reminderType: ReminderType;
  /** Seconds between reminder and beginning. */
  reminderTime: number;
  /** The id of the room; empty before the meeting. */
  voipGroupid: string;
  voipbuffer: string;
  conversationId: string;
  newConversationId: string;
  startNowSubType: number;
  startFeatureSubType: number;
  isFromTovm: boolean;
  attach_list: MeetingAttachment[];
}

/** What somebody fills in to book a meeting. */
export interface Appointment {
  topic: string;
  remark: string;
  beginTime: number;
  endTime: number;
  reminderType: ReminderType;
  reminderTime: number;
  /** Without the creator. */
  userIds: UserId[];
  isVideo: boolean;
  mv_idlist: UserId[];
  attach_list: MeetingAttachment[];
}

/** The meeting program gets names where the client has numbers. Values without a name are left out. */
export interface MeetingLaunchRecord {
  sub_window_type: "VoipConference";
  open_video: boolean;
  hide_video: false;
  enter_type?: string;
  room_id: string;
  conversationid: string;
  userids: UserId[];
  conference_info: {
    meeting_info: {
      meeting_id: string;
      topic: string;
      status?: string;
      begin_time: number;
      end_time: number;
      creator: UserId;
      members: {
        user_id: UserId;
        status?: string;
        member_flag: number;
        mivora_input_name: "";
        name: string;
        local_avatar: string;
      }[];
      description: string;
      default_silent_mode?: string;
      default_video_mode: number | boolean;
      voipbuffer: string;
      create_time: number;
      update_time: number;
      reminder_time: number;
      meeting_type?: string;
      reminder_type?: string;
      real_begin_time: number;
      voip_groupid: string;
      real_end_time: number;
      is_from_tovm: boolean;
      conversation_id: string;
      new_converstion_id: string;
      start_now_sub_type: number;
      start_feature_sub_type: number;
      mv_idlist: UserId[];
      tovm_meeting_data_type: 1;
      summary_flag: 0;
      initiator: "";
      corp_app_id: 0;
    };
    sdkbuffer: "";
    all_mute: false;
  };
  is_fast_enter_meeting: false;
  mivora_code: "";
}

/** What a person in a meeting can ask the main window for. */
export type MainWindowTask = { do: "invite" | "host" | "share" } | { do: "card"; person: UserId };

/** Goes back to the program unchanged, with the person's answer. */
export interface ProgramRequest {
  meeting: number;
  purpose: "invite" | "host" | "share";
}
