import { reactive } from "vue";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import type { CallMember } from "../../components/call/members.ts";

/** One window holds one call. */
export interface CallState extends PresentationState {
  /** Whoever is signed in comes first. */
  plist: CallMember[];
  /** 0 until the call has begun. */
  meetingType: VoipRoomType | 0;
  /** Only the window that has begun the call knows it. */
  convId?: ConversationId;
  /** Empty until the room is there. */
  roomId: string;
  /** Of a call there is none. */
  meeting?: { id: string; topic: string; host: UserId | "" };
  /** Somebody else is in. */
  roomStatus: boolean;
  /** How long they have talked. */
  timeStr: string;
  beginTime: number;
  /** The call was begun here. */
  isVoipInitiate: boolean;
  /** Somebody has answered, or said no: nobody has to be rung again. */
  isMemberStatusChange: boolean;
  /** Camera and microphone were opened before anybody came. */
  captureFlag: boolean;
  endFlag: boolean;
  showReinviteAll: boolean;
  offlineFlag: boolean;
  /** A video call between two has fallen back to voice. */
  changeVoice: boolean;
  /** The control bar is in view. */
  winFocus: boolean;
  isVideoOpen: boolean;
  /** The microphone, as far as whoever is signed in wants it. */
  audio: boolean;
  speaker: boolean;
  /** Somebody chooses whom to add. */
  isPicking: boolean;
  hasMvUser: boolean;
  hasOutUser: boolean;
}

/** Belongs to the presentations; the call's own views make room for them by it. */
export interface PresentationState {
  documentShowVisible: boolean;
  screenShowVisible: boolean;
  screenMiniShowVisible: boolean;
  buttonViewVisible: boolean;
  /** Somebody presents a screen. */
  isShareDesktop: boolean;
  /** It is the one of this machine. */
  isScreenShareInitiate: boolean;
  /** "window": somebody else's. */
  screenShowType: "screen" | "window" | "";
  /** Who presents, be it a screen or a document. */
  shareUserId: UserId | "";
  isDocShareInitiate: boolean;
  docShareFileName: string;
  docShareUserName: string;
  /** The camera makes way for the screen, and is to be opened again unless it is closed meanwhile. */
  openScreenAndChangeVideo: boolean;
}

export function createCallState(): CallState {
  return reactive<CallState>({
    plist: [],
    meetingType: 0,
    roomId: "",
    roomStatus: false,
    timeStr: "00:00",
    beginTime: 0,
    isVoipInitiate: false,
    isMemberStatusChange: false,
    captureFlag: false,
    endFlag: false,
    showReinviteAll: false,
    offlineFlag: false,
    changeVoice: false,
    winFocus: true,
    isVideoOpen: false,
    audio: true,
    speaker: true,
    isPicking: false,
    hasMvUser: false,
    hasOutUser: false,

    documentShowVisible: false,
    screenShowVisible: false,
    screenMiniShowVisible: false,
    buttonViewVisible: true,
    isShareDesktop: false,
    isScreenShareInitiate: false,
    screenShowType: "screen",
    shareUserId: "",
    isDocShareInitiate: false,
    docShareFileName: "",
    docShareUserName: "",
    openScreenAndChangeVideo: false,
  });
}

const VIDEO: readonly number[] = [VoipRoomType.kSingleVideoType, VoipRoomType.kMultiVideoType];
const FOR_TWO: readonly number[] = [VoipRoomType.kSingleVideoType, VoipRoomType.kSingleVoiceType];

export const isVideoKind = (kind: number): boolean => VIDEO.includes(kind);
export const isKindForTwo = (kind: number): boolean => FOR_TWO.includes(kind);

export function callKind(isForTwo: boolean, isVideo: boolean): VoipRoomType {
  if (isForTwo) return isVideo ? VoipRoomType.kSingleVideoType : VoipRoomType.kSingleVoiceType;
  return isVideo ? VoipRoomType.kMultiVideoType : VoipRoomType.kMultiVoiceType;
}
