import type { MemberStatus } from "../../common/codes/meeting.ts";
import type { Bounds } from "../geometry.ts";
import type { ConversationId, UserId } from "../ids.ts";
import type { Appointment, MainWindowTask, Meeting, MeetingAttachment, MeetingLaunchRecord } from "../meetings.ts";
import type { DepartmentId } from "../people.ts";
import type { ScreenRect } from "../pushes.ts";

/** A refusal may have a text for the person as its data. */
export interface MeetingCommands {
  /** Why the person cannot take a call now; empty when they are in no meeting. */
  "meeting/checkMeetingStatus": { args: void | object; data: void; beside: { message: string } };
  "meeting/createAppointment": { args: Appointment; data: { meetingId: string } };
  "meeting/updateAppointment": { args: Appointment & { meetingId: string }; data: void };
  "meeting/cancelAppointment": { args: { meetingId: string } & Partial<Appointment>; data: void };
  "meeting/startImmediately": { args: { isVideo: boolean; userIds: UserId[]; mv_idlist: UserId[] }; data: Meeting };
  "meeting/detail": { args: { meeting_id: string }; data: Meeting };
  /** With `fetch_type` 2 only those to come and those that run, the latest first; without it all, the newest first. */
  "meeting/list": {
    args: { offset: number; limit: number; fetch_type?: 2 };
    data: { has_more: boolean; meetings: Meeting[] };
  };
  "meeting/operateAppointmentStatus": {
    args: { status: MemberStatus; meetingId: string; isFromTovm: boolean };
    data: Meeting;
  };
  /** An address to be sent to others. It opens the meeting. */
  "meeting/shareUrl": { args: { meetingid: string }; data: { url_ptr: string } };
  /** The meeting behind the code of such an address. From then on the person may see it. */
  "meeting/fetchMeetingInfoByCode": { args: { code: string }; data: { meetingId: string } };
  "meeting/updateMeetingAttach": { args: { meeting_id: string; attach_list: MeetingAttachment[] }; data: void };
  /** Reports its progress by the push "meeting/kelvo_uploadAttachFileProcess". */
  "meeting/uploadAttachFile": {
    args: { file_path: string; file_name: string; file_size: number };
    data: MeetingAttachment;
  };
  /** Enters the meeting. The host opens its window. */
  "meeting/kelvo_startupmeetingapp": { args: MeetingLaunchRecord; data: { roomId: string } };
  /** Has the main window ask the person something for their meeting. */
  "meeting/askPerson": {
    /**
     * `over`: the meeting's window, above which the question is shown. `scale`: pixels for each unit on its display.
     */
    args: { meetingId: string; task: MainWindowTask; over: Bounds; scale: number };
    data: void;
  };

  // Answers to questions of the meeting program.

  "meeting/kelvo_selectContacts": {
    args: {
      selected_user_ids: UserId[];
      selected_department_ids: DepartmentId[];
      /** Nothing was chosen. */
      OnSelectWndClose: boolean;
      r_data?: unknown;
    };
    data: void;
  };
  "meeting/kelvo_selectConversations": {
    args: { user_ids: UserId[]; conv_ids: ConversationId[]; r_data?: unknown };
    data: void;
  };
  "meeting/kelvo_showSelectWindow": {
    args: {
      device_rc: ScreenRect;
      b_cancle: boolean;
      is_desktop?: boolean;
      device_id?: string;
      window_id?: string;
      r_data?: unknown;
    };
    data: void;
  };

  /** Sends the meeting's invitation to groups and people. */
  "message/meetingcard": {
    args: { meetingid: string; conid: ConversationId[]; userid: UserId[]; type: "forward" };
    data: void;
  };
}
