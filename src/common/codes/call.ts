import type { ValueOf } from "../valueOf.ts";

export const VoipRoomType = {
  kSingleVideoType: 1,
  kSingleVoiceType: 2,
  kMultiVideoType: 3,
  kMultiVoiceType: 4,
  kRemoteAssistAsk: 5,
  kRemoteAssistInvite: 6,
  kConference: 7,
  kConferenceVideo: 8,
} as const;
export type VoipRoomType = ValueOf<typeof VoipRoomType>;

/** Why a call cannot begin. */
export const VoipErrorType = {
  kMultiTerminalTalking: 34,
  kSendMessageYouNotOtherFriend: 6,
  kSendMessageOtherNotYourFriend: 61,
  /** The same. Only some engines answer it. */
  kNotYourContact: 60,
  kSendMessageYouCloseExt: 62,
  kSendMessageOtherCloseExt: 63,
} as const;
export type VoipErrorType = ValueOf<typeof VoipErrorType>;

/** Results of a call in the message that records it. */
export const PVMergeSingleRecordType = {
  kSingle_Record_Cancel: 1,
  kSingle_Record_Reject: 2,
  kSingle_Record_Missed: 3,
  kSingle_Record_Accept: 4,
  kSingle_Record_Finish: 5,
} as const;
export type PVMergeSingleRecordType = ValueOf<typeof PVMergeSingleRecordType>;

/** Why a camera, a microphone or the screen cannot be used. */
export const DeviceError = {
  /** No failure: nothing had to be changed. */
  kUnchanged: 162,
  kCameraMissing: 163,
  kCameraRefused: 164,
  kCameraBusy: 165,
  kCameraFailed: 167,
  kMicrophoneMissing: 168,
  kMicrophoneRefused: 169,
  kMicrophoneFailed: 170,
  /** The machine has no camera or microphone. */
  kNoDevice: 171,
  /** The desktop has asked which screen others may see, and has given none. */
  kNoScreenGiven: 172,
} as const;
export type DeviceError = ValueOf<typeof DeviceError>;

/** Why a document cannot be presented. */
export const DocumentShowError = {
  unreadable: 12,
  notUploaded: 41,
  tooLarge: 45,
  /** Somebody else presents a screen or a document. */
  somebodyPresents: 46,
} as const;
