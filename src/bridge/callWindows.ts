import type { VoipRoomType } from "../common/codes/call.ts";
import type { VoipRoom } from "./commands/calls.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { ConversationId, UserId } from "./ids.ts";
import type { UserRecord } from "./people.ts";

/** A person without a record in the engine is known only by the room's name. */
type Inviter = UserRecord | { name: string; avatarLocalPath: string };

/** What the window of a call is opened with: a call to begin, or one that the person has entered. */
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

/** A meeting is shown like a call of many people. */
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

/**
 * The window of somebody who waits for the other side. `type`: 2 asks to control, 3 asks to be controlled, 1 the
 * request was accepted.
 */
export type RemoteCalling =
  | { type: 2 | 3; currUserInfo: Partial<UserRecord>; currentConversation: ConversationRecord }
  | {
      type: 1;
      roomId: string;
      roomType: VoipRoomType;
      /** The person who has asked. */
      currUserInfo: Inviter;
      userName: string;
      currentConversation: ConversationRecord;
    };

/** 2: this person controls the other computer. 3: this computer is controlled. */
export interface RemoteSession<Type extends 2 | 3> {
  type: Type;
  roomId: string;
  /** The name of the other person. */
  userName: string;
  userInfo: UserRecord;
}
