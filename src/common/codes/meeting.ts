import type { ValueOf } from "../valueOf.ts";

/** How long a meeting rings at each of its people. */
export const MEETING_RINGS_FOR_MS = 45_000;

/** State of a member in a call or meeting. `ExitReason` says why somebody has left. */
export const VoipRoomMemberStatus = { kNoneStatus: 0, kWaitStatus: 1, kEnterStatus: 2, kExitStatus: 3 } as const;
export type VoipRoomMemberStatus = ValueOf<typeof VoipRoomMemberStatus>;

export const MeetingStatus = {
  Waiting: 0,
  InProgress: 1,
  Finished: 2,
  /** Its time has passed and it was never begun. */
  Timeout: 3,
  /** Cancelled. */
  Quit: 4,
  /** Its time has come, but nobody is there. */
  ReadyToProgress: 5,
  Fake_Progress: 100,
} as const;
export type MeetingStatus = ValueOf<typeof MeetingStatus>;

/** Reasons for a notice about a meeting. */
export const MeetingAppoingType = {
  MAShowTypeCreate: 1,
  MAShowTypeNotify: 2,
  MAShowTypeMissCall: 3,
  MAShowTypeQuit: 4,
  MAShowTypeUpdate: 5,
  MAShowTypeRemove: 6,
  MAShowTypeAdd: 8,
  MAShowTypeAttachAdd: 9,
  MAShowTypeAttachDel: 10,
} as const;
export type MeetingAppoingType = ValueOf<typeof MeetingAppoingType>;

const MeetingMisscallAppiontShowType = {
  EM_MA_SHOW_TYPE_MISSCALL_TIMER: 1,
  EM_MA_SHOW_TYPE_MISSCALL_NOTIMER: 2,
  EM_MA_SHOW_TYPE_DELAY_CALL: 3,
  EM_MA_SHOW_TYPE_PRESIDENT_MISS_CALL: 4,
} as const;

export const ReminderType = { None: 0, BeforeEvent: 1 } as const;
export type ReminderType = ValueOf<typeof ReminderType>;

export const MeetingType = { Unknow: 0, StartNow: 1, StartFuture: 2 } as const;
export type MeetingType = ValueOf<typeof MeetingType>;

/** Bits that describe a member of a meeting. */
export const MemberFlag = {
  AppointMember: 1,
  VoipMember: 2,
  ForbidInRoom: 4,
  AppointDeleted: 8,
  VoipEnterMember: 16,
} as const;
/** Flags of people who were removed from a meeting. */
export const GONE = MemberFlag.ForbidInRoom | MemberFlag.AppointDeleted;

export const SilentMode = { SilentOpen: 1, SilentClose: 2 } as const;
export type SilentMode = ValueOf<typeof SilentMode>;

const PVControlType = {
  kUnknow: 0,
  kOpenMic: 1,
  kCloseMic: 2,
  kOpenCamera: 3,
  kCloseCamera: 4,
  kOpenAllMute: 5,
  kCloseMeeting: 6,
  kForceRemove: 7,
  kCloseAllMute: 8,
  kChangePresenter: 9,
  kPresenterPushStart: 10,
  kForceAllMute: 11,
  kForceAllMuteCancel: 12,
  kAdminRejectApply: 13,
  E_PVCT_ADMIN_AGREE_APPLY: 14,
  E_PVCT_FORCE_ALL_CAMERA_MUTE: 15,
  E_PVCT_FORCE_ALL_CAMERA_MUTE_CANCEL: 16,
  E_PVCT_FORCE_ALL_EQUIPMENT_MUTE: 17,
  E_PVCT_FORCE_ALL_EQUIPMENT_MUTE_CANCEL: 18,
} as const;

/** Why somebody did not come into a room, or left it. */
export const ExitReason = {
  kNone: 0,
  kREJECT_HANGSUP: 1,
  kREJECT_WAITE_TIMEOUT_SVR: 2,
  kREJECT_NORMAL_CALLING: 3,
  kREJECT_SINGLE_VOIP: 4,
  kREJECT_MULITI_VOIP_TALKING: 5,
  kREJECT_MULITI_VOIP_WAITING: 6,
  kREJECT_WAITE_TIMEOUT_CLIENT: 7,
  kREJECT_MULITI_VOIP_CREATING: 8,
  kREJECT_BLACK: 9,
  kAddBusy: 10,
  kAddLOGOUT: 11,
  kRejectSystemNotSupport: 12,
  kRejectMVVOIP: 13,
  kQUIT_HANGSUP: 100,
  kQUIT_NORMAL_CALL: 101,
  kQUIT_ENGINE_START_FAIL: 102,
  kQUIT_ENGINE_TALK_ERROR: 103,
  kQUIT_HELLO_TIMEOUT: 104,
  kQUIT_DEVICE_START_FAIL: 105,
  kQUIT_DEVICE_AUDIO_INTERRUPT: 106,
  kQUIT_DEVICE_SYSCALL_RESTART_FAIL: 107,
  kQUIT_SYSCALL_HOLD_TIMEOUT: 108,
  kQUIT_EXCEPTION: 109,
  kQUIT_CREATERESP_CLIENTID_NOTEQU: 110,
  kQUIT_ENTERRESP_ROMMINFO_NOTEQU: 111,
  kQUIT_ENGINE_CHECKIN_TIMEOUT: 112,
  kQUIT_ENGINE_TALK_BROKEN: 113,
  kQUIT_ENGINE_NETWORK_ERR: 114,
  kQUIT_ENGINE_INITIALIZE_ERR: 115,
  kQUIT_RESP_RELAYSVR_EMPTY: 116,
  kQUIT_CLIENT_HELLO_TIMEOUT: 117,
  kQUIT_MOBILE_UNBIND: 118,
  kQUIT_OUTCALL_TIMEOUT: 119,
  kQUIT_FORCE_ROOMCLOSE: 120,
  kQUIT_BEHANGUP: 200,
  kQUIT_OFFLINE: 201,
  kQUIT_CALLER_TIMEOUT: 202,
  kQUIT_DETECT_OTHER_QUIT: 203,
  kQUIT_DETECT_OTHER_REJECT: 204,
  kCANCEL_HANGSUP: 1000,
  kCANCEL_CREATE_TIMEOUT: 1001,
  kMeetingForceRoomClose: 1002,
  kMeetingForceExitRoom: 1003,
  kMeetingVersionFail: 1004,
  kMeetingExitInitial: 1005,
  kMeetingPresenterCancel: 1006,
  kUnknow: 5000,
  kBusy: 5001,
  kOldVersion: 5002,
  kLogout: 5003,
  kExternalFail: 5004,
  kNotSupportRemoteAssist: 5005,
  kSVR_WAIT_TIMEOUT: 10002,
} as const;
export type ExitReason = ValueOf<typeof ExitReason>;

/** What somebody has answered to an invitation. */
export const MemberStatus = { Unknow: 0, Accept: 1, NotSure: 2, Refuse: 3 } as const;
export type MemberStatus = ValueOf<typeof MemberStatus>;

export default {
  VoipRoomMemberStatus,
  MeetingStatus,
  MeetingAppoingType,
  MeetingMisscallAppiontShowType,
  ReminderType,
  MeetingType,
  MemberFlag,
  SilentMode,
  PVControlType,
  ExitReason,
  MemberStatus,
};
