import type { VoipRoomType } from "../../common/codes/call.ts";
import type { ConversationId, UserId } from "../ids.ts";
import type { RemoteOperation } from "../media.ts";
import type { Meeting } from "../meetings.ts";

export interface Invitation {
  invitorId: UserId;
  roomId: string;
  conversationId: ConversationId;
}

/** Pages lay every field of a push over their own record: there must be no other. */
export interface VoipMember {
  userId: UserId;
  /** 1 rings, 2 is in the room, 3 has left or never came. */
  status: 1 | 2 | 3;
  /** 0 until somebody has left. 1 refused, 2 did not answer, 100 hung up, 5001 was busy, 5003 is not signed in. */
  exitReason: number;
  isOpenVideo: boolean;
  /** The same as `isOpenVideo`. */
  video: boolean;
  /** The microphone is closed, or nobody talks. */
  mute: boolean;
  /** From 1406 on the picture stands upright. */
  platform: number;
  isPstn: false;
  isInsyscall: false;
}

export interface VoipRoom {
  roomId: string;
  roomType: VoipRoomType;
  /** Of the creator, the group or the meeting. */
  name: string;
  conversationId: ConversationId;
  creatorId: UserId;
  /** Everybody who was ever invited. */
  memberList: VoipMember[];
  /** Of two people: the other one's kind of device. Above 32 the picture lies. */
  otherDevice: number;
  pvConference: { presenterId: UserId | "" };
  /** Of a meeting's room. */
  meeting?: Meeting;
}

/** A group call that runs in a conversation. */
export interface VoipBanner {
  meetingId: string;
  /** The asking person is not in it. */
  isShow: boolean;
  isMeeting: boolean;
  isVideo: boolean;
  roomId: string;
  creatorId: UserId;
  voipBuffer: string;
  voipMeetingBarTips: string;
}

/** In 1/10000 of the page's width and height. */
export interface DocumentPoint {
  x: number;
  y: number;
}

export interface DocumentStroke {
  color: string;
  lines: { start: DocumentPoint; end: DocumentPoint }[];
  /** The person has let go of the pen. */
  complete?: true;
}

export interface SharedDocument {
  topic: string;
  shareUserId: UserId;
  pageCount: number;
}

/** Some pages know the id as a number. */
type RoomId = string | number;

/** Calls and meetings. */
export interface CallCommands {
  /**
   * Rings these people. `voipType`: 0 voice, 1 video, 2 asks to control the other's desktop, 3 offers the own one.
   * Refused with the codes of `VoipErrorType`.
   */
  "voip/createVoipRoom": {
    args: { conversationId: ConversationId; userIds: UserId[]; voipType: 0 | 1 | 2 | 3; roomId: 0 };
    data: void;
    beside: { roomId: string; roomType: VoipRoomType };
  };
  /** With `reenter` somebody of the conversation joins a group call that runs, invited or not. */
  "voip/enterVoipRoom": {
    args: {
      roomId: RoomId;
      reenter: boolean;
      deviceType: 64;
      isOpenVideo: boolean;
      conversationId?: ConversationId;
      is_from_tovm?: false;
      sdkbuffer?: string;
    };
    data: void;
    beside: { roomType: VoipRoomType };
  };
  "voip/rejectEnterVoipRoom": { args: { reason: 1; roomId: RoomId }; data: void };
  /** Without an id: the room in which this person is. Refused when it is not open. */
  "voip/getCurrentRoom": { args: void | { roomId?: RoomId }; data: void; beside: VoipRoom };
  /** Also for a room that is closed already: the program ends only after the answer. */
  "voip/closeVoipRoom": { args: { roomId: RoomId; reason: 1; talkSecends?: number | "" }; data: void };
  /** Also rings those again who have left. */
  "voip/voipAddMember": { args: { userIds: UserId[]; roomId: RoomId }; data: void };
  /** Refused where no group call runs. */
  "voip/checkVoipMeetingBar": { args: { conversationId: ConversationId }; data: VoipBanner };

  // Sound and pictures. Codes 163 to 171 say what is wrong with a device.

  "voip/mute": { args: { mute: boolean }; data: void };
  "voip/openAudio": { args: { isEnd: boolean }; data: void };
  /** With `isScreenShare` the camera only pauses. */
  "voip/openVideo": { args: { isEnd: boolean; isScreenShare?: true }; data: void };
  /** This client is ready for what the others send. */
  "voip/pullVoipStream": { args: { userIds: UserId[]; needVideo: boolean } | { voipType: 2 | 3 }; data: void };
  "voip/setSpeaker": { args: { speakerOn: boolean }; data: void };
  /** 0 to 100. */
  "voip/setSpeakerVolume": { args: { volume: number }; data: void };
  "voip/videoSwitchLocalToBig": { args: { localToBig: boolean }; data: void };

  // Who presents: one person at a time, a screen or a document.

  "voip/startShareDesktop": { args: { appName: "" }; data: void };
  "voip/endShareDesktop": { args: void | object; data: void };
  /** Refused while nobody else presents a screen. */
  "voip/getDesktopSharer": { args: void | object; data: { userId: UserId } };
  "voip/captureScreen": { args: { drawMouse: boolean; end: boolean }; data: void };
  /** Uploads it and makes pictures of its pages. Nobody else hears of it yet. */
  "voip/docShareFromFile": { args: { filePath: string }; data: void };
  "voip/startShareDoc": { args: { topic: string }; data: void };
  "voip/stopShareDoc": { args: void | object; data: void };
  /** Refused while nobody else presents a document. */
  "voip/getDocShareInfo": { args: void | object; data: SharedDocument };
  /** From 0, both included. The pages come as a push. */
  "voip/docShareDownloadPage": { args: { startIndex: number; endIndex: number }; data: void };
  "voip/docShareJumpToPage": { args: { pageIndex: number }; data: void };
  "voip/docShareDrawLine": { args: DocumentStroke & { pageIndex: number }; data: void };

  // Remote help: only whoever controls may send these.

  "voip/sendRemoteAssistOperations": { args: { operations: RemoteOperation[] }; data: void };
  "voip/sendRemoteAssistQuality": { args: { isLowQuality: boolean }; data: void };
}
