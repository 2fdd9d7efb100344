import { reactive } from "vue";
import type { ConversationId, UserId } from "../../../bridge/ids.ts";
import { VoipRoomType } from "../../../common/codes/call.ts";
import type { CallMember } from "../../components/call/members.ts";

/** The state of the window's call. */
export interface CallState extends PresentationState {
  /** The signed-in person comes first. */
  plist: CallMember[];
  /** 0 until the call has begun. */
  meetingType: VoipRoomType | 0;
  /** Only set in the window that has started the call. */
  convId?: ConversationId;
  /** Empty until the room exists. */
  roomId: string;
  /** Only set for a meeting. */
  meeting?: { id: string; topic: string; host: UserId | "" };
  /** Somebody else has joined. */
  roomStatus: boolean;
  /** The duration of the call. */
  timeStr: string;
  beginTime: number;
  /** This person has started the call. */
  isVoipInitiate: boolean;
  /** Somebody has answered or refused, so nobody has to be called again. */
  isMemberStatusChange: boolean;
  /** Camera and microphone are already open before somebody joins. */
  captureFlag: boolean;
  endFlag: boolean;
  /** The room has been left. The window may still say why. */
  isLeft: boolean;
  showReinviteAll: boolean;
  offlineFlag: boolean;
  /** A video call of two has changed to a voice call. */
  changeVoice: boolean;
  /** The control bar is visible. */
  winFocus: boolean;
  isVideoOpen: boolean;
  /** Whether the person wants the microphone to be on. */
  audio: boolean;
  speaker: boolean;
  /** The picker for adding people is open. */
  isPicking: boolean;
  hasMvUser: boolean;
  hasOutUser: boolean;
}

/** The presentation's part of the state, by which the views of the call make room. */
export interface PresentationState {
  documentShowVisible: boolean;
  screenShowVisible: boolean;
  screenMiniShowVisible: boolean;
  buttonViewVisible: boolean;
  /** A screen is being presented. */
  isShareDesktop: boolean;
  /** The presented screen is that of this computer. */
  isScreenShareInitiate: boolean;
  /** "window": the screen of somebody else. */
  screenShowType: "screen" | "window" | "";
  /** The person who presents a screen or a document. */
  shareUserId: UserId | "";
  isDocShareInitiate: boolean;
  docShareFileName: string;
  /** The camera was switched off for the screen, and is switched on again afterwards unless the person closes it. */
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
    isLeft: false,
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
