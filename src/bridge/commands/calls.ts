import type { VoipRoomType } from "../../common/codes/call.ts";
import type { ConversationId, UserId } from "../ids.ts";

export interface Invitation {
  invitorId: UserId;
  roomId: string;
  conversationId: ConversationId;
}

/** Calls and meetings. */
export interface CallCommands {
  /** Why the person cannot take a call now; empty when no meeting is in the way. */
  "meeting/checkMeetingStatus": { args: void | object; data: void; beside: { message: string } };
  "meeting/fetchMeetingInfoByCode": { args: { code: string }; data: { meetingId: string } };
  /** Refused when it is not open. */
  "voip/getCurrentRoom": {
    args: { roomId?: string | number };
    data: void;
    beside: { roomType: VoipRoomType; name: string; pvConference?: { presenterId: UserId } };
  };
  /** Also for a room that is closed already: the program ends only after the answer. */
  "voip/closeVoipRoom": { args: { roomId: string | number; reason: 1; talkSecends?: number | "" }; data: void };
}
