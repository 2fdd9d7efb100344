import type { VoipRoomType } from "../../common/codes/call.ts";
import type { ConversationId, UserId } from "../ids.ts";
import type { RemoteOperation } from "../media.ts";
import type { Meeting } from "../meetings.ts";

export interface Invitation {
  invitorId: UserId;
  roomId: string;
  conversationId: ConversationId;
}

/** Pages copy every field of this into their own record, so it must have no others. */
export interface VoipMember {
  userId: UserId;
  /** 1 rings, 2 is in the room, 3 has left or never came. */
  status: 1 | 2 | 3;
  /** 0 until the person has left. 1 refused, 2 did not answer, 100 hung up, 5001 was busy, 5003 is not signed in. */
  exitReason: number;
  isOpenVideo: boolean;
  /** Has the same value as `isOpenVideo`. */
  video: boolean;
  /** The microphone is off, or the person is silent. */
  mute: boolean;
  /** The kind of device. From 1406 on its picture is in portrait format. */
  platform: number;
  isPstn: false;
  isInsyscall: false;
}

export interface VoipRoom {
  roomId: string;
  roomType: VoipRoomType;
  /** The name of the creator, the group or the meeting. */
  name: string;
  conversationId: ConversationId;
  creatorId: UserId;
  /** Everybody who was ever invited. */
  memberList: VoipMember[];
  /** In a call of two: the other person's kind of device. Above 32 its picture is in landscape format. */
  otherDevice: number;
  pvConference: { presenterId: UserId | "" };
  /** Only for the room of a meeting. */
  meeting?: Meeting;
}

/** A running group call, as the chat shows it. */
export interface VoipBanner {
  meetingId: string;
  /** False when the person who asks is in the call. */
  isShow: boolean;
  isMeeting: boolean;
  isVideo: boolean;
  roomId: string;
  creatorId: UserId;
  voipBuffer: string;
  voipMeetingBarTips: string;
}

/** A point of a page, in 1/10000 of its width and height. */
export interface DocumentPoint {
  x: number;
  y: number;
}

export interface DocumentStroke {
  color: string;
  lines: { start: DocumentPoint; end: DocumentPoint }[];
  /** The line is finished. */
  complete?: true;
}

export interface SharedDocument {
  topic: string;
  shareUserId: UserId;
  pageCount: number;
}

/** Some pages have the id as a number. */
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
  /** Also calls again people who have left. */
  "voip/voipAddMember": { args: { userIds: UserId[]; roomId: RoomId }; data: void };
  /** Refused when no group call is running there. */
  "voip/checkVoipMeetingBar": { args: { conversationId: ConversationId }; data: VoipBanner };

  // Sound and pictures. Codes 163 to 171 name the fault of a device.

  "voip/mute": { args: { mute: boolean }; data: void };
  "voip/openAudio": { args: { isEnd: boolean }; data: void };
  /** With `isScreenShare` the camera is only paused. */
  "voip/openVideo": { args: { isEnd: boolean; isScreenShare?: true }; data: void };
  /** This client is ready for the sound and pictures of the others. */
  "voip/pullVoipStream": { args: { userIds: UserId[]; needVideo: boolean } | { voipType: 2 | 3 }; data: void };
  "voip/setSpeaker": { args: { speakerOn: boolean }; data: void };
  /** 0 to 100. */
  "voip/setSpeakerVolume": { args: { volume: number }; data: void };
  "voip/videoSwitchLocalToBig": { args: { localToBig: boolean }; data: void };

  // Presenting: one person at a time shows a screen or a document.

  "voip/startShareDesktop": { args: { appName: "" }; data: void };
  "voip/endShareDesktop": { args: void | object; data: void };
  /** Refused while nobody else presents a screen. */
  "voip/getDesktopSharer": { args: void | object; data: { userId: UserId } };
  "voip/captureScreen": { args: { drawMouse: boolean; end: boolean }; data: void };
  /** Uploads the document and makes pictures of its pages. The others are not told yet. */
  "voip/docShareFromFile": { args: { filePath: string }; data: void };
  "voip/startShareDoc": { args: { topic: string }; data: void };
  "voip/stopShareDoc": { args: void | object; data: void };
  /** Refused while nobody else presents a document. */
  "voip/getDocShareInfo": { args: void | object; data: SharedDocument };
  /** Page numbers from 0; both are included. The pages come as a push. */
  "voip/docShareDownloadPage": { args: { startIndex: number; endIndex: number }; data: void };
  "voip/docShareJumpToPage": { args: { pageIndex: number }; data: void };
  "voip/docShareDrawLine": { args: DocumentStroke & { pageIndex: number }; data: void };

  // Remote help: only the person who controls may send these.

  "voip/sendRemoteAssistOperations": { args: { operations: RemoteOperation[] }; data: void };
  "voip/sendRemoteAssistQuality": { args: { isLowQuality: boolean }; data: void };
}
