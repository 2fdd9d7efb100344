import type { VoipRoomType } from "../common/codes/call.ts";
import type { VoipRoom } from "./commands/calls.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { ConversationId, UserId } from "./ids.ts";
import type { UserRecord } from "./people.ts";

/** Whoever the engine has no record of goes by the room's name. */
type Inviter = UserRecord | { name: string; avatarLocalPath: string };

/** Calls the others, or shows a call that the person has entered already. */
export type CallParams = CallToBegin | EnteredCall | EnteredMeeting;

interface CallToBegin {
  convId: ConversationId;
  meetingType: VoipRoomType;
  /** Everybody in the call, also the one who begins it. Absent in a single chat. */
  userIds?: UserId[];
  /** The window has room for more than two. */
  isMulti?: boolean;
}

interface EnteredCall {
  roomId: string;
  roomType: VoipRoomType;
  isMulti?: boolean;
  /** A video call was answered by voice. */
  isChangeToVoice?: boolean;
}

/** People meet as in a call of many. */
export interface EnteredMeeting extends EnteredCall {
  meeting: { id: string; topic: string; isMuted: boolean };
}

export interface CallInvitation {
  currentRoomInfo: VoipRoom;
  initiator: Inviter;
}

export interface MeetingInvitation {
  roomData: VoipRoom;
  userInfo: Inviter;
  isInitiator: boolean;
}

export interface RemoteInvitation extends CallInvitation {
  roomData: VoipRoom;
  currentConversation: ConversationRecord | undefined;
}

/** Waits for the other side: 2 asks to control, 3 to be controlled, 1 has accepted either. */
export type RemoteCalling =
  | { type: 2 | 3; currUserInfo: Partial<UserRecord>; currentConversation: ConversationRecord }
  | {
      type: 1;
      roomId: string;
      roomType: VoipRoomType;
      /** Of whoever has asked. */
      currUserInfo: Inviter;
      userName: string;
      currentConversation: ConversationRecord;
    };

/** 2 controls, 3 is controlled. */
export interface RemoteSession<Type extends 2 | 3> {
  type: Type;
  roomId: string;
  /** Of the other side. */
  userName: string;
  userInfo: UserRecord;
}
