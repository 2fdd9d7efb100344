import type { LogoutPushCode } from "../common/codes/user.ts";
import type { DocumentStroke, SharedDocument, VoipMember } from "./commands/calls.ts";
import type { TypingStatus } from "./commands/conversation.ts";
import type { MessageRestrictions } from "./commands/setting.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { DriveQuestion, DriveRequest, DriveWishes } from "./drive.ts";
import type { ConversationId, MessageId, UserId } from "./ids.ts";
import type { MediaPushes } from "./media.ts";
import type { FileFindings, MessageRecord } from "./message.ts";
import type { MsgKvsUpdate } from "./pageMessage.ts";
import type { DepartmentChain, DepartmentId, UserRecord } from "./people.ts";
import type { LoginResult, LoginTypeRecord } from "./signIn.ts";
import type { VersionData } from "./update.ts";

type Nothing = Record<string, never>;

export interface FileTransfer {
  messageId: MessageId | "";
  fileId: string;
  /** Bytes. */
  current: number;
  total: number;
  /** What was done when the measured interval began, and that interval's length in ms. */
  currentTransferBaseValue: number;
  transferTime: number;
  /** Reports so far. */
  progressCounter: number;
  isP2p: boolean;
  isSuccess: boolean;
}

export interface MemberChange {
  /** Whoever is rung for one room may be in another. */
  roomId?: string;
  /** 1 people were rung, 2 the room is closed, 3 a camera, 4 a voice, 5 somebody came or left. */
  eventType: 1 | 2 | 3 | 4 | 5;
  /** Always everybody. */
  memberList: VoipMember[];
}

/** In pixels of the screen, whatever its scale. */
export interface ScreenRect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface ScreenPoint {
  positionX: number;
  positionY: number;
}

export interface ContactRequest {
  show_pt?: ScreenPoint;
  /** They are in the meeting already. */
  immutable_selected_user_ids: UserId[];
  allow_multiple_selection?: boolean;
  /** One of these becomes the new host. */
  additional_user_ids?: UserId[];
}

type DriveRequests = { [Name in DriveQuestion]: DriveRequest<Name> };

/** Every event that pages can get, with its payload. A page filters by name. */
export interface Pushes extends MediaPushes, DriveRequests, DriveWishes {
  "network/change": { isNetworkReachable: boolean };
  "voip/voipCaptureVideo": {
    code: 0;
    data: { width: number; height: number; userId: string; imageData: Uint8Array; zoom: number };
  };
  "voip/voipCaptureAudio": { code: 0; data: { voiceData: Uint8Array } };
  /** Something of the drive is to be shown in a browser window of the client. */
  "cabora/caboraOpenUrl": { data: { url: string } };
  /** After each sign-in, and when the organisation switches the drive on or off. */
  "cabora/caboraStateChange": { data: { isOpen: boolean } };
  // Of calls and remote help. What has a code carries its data as JSON text.

  /** `data`: an `Invitation`. */
  "voip/invite": { code?: 0; data?: string };
  /** `data`: a `MemberChange`. */
  "voip/memberChange": { code: number; data?: string | MemberChange };
  /** The call ended while this person was still ringing. */
  "voip/roomClearWithId": { roomId: string };
  /** This person has answered on another device. */
  "voip/roomHasHandle": { roomId: string };
  "voip/roomInviteTimeOut": { roomId: string };
  /** The other side of a call between two has closed or opened its camera, and with it this one. */
  "voip/transferToAudio": { isCameraOn: boolean };
  /** Somebody's connection got weak. */
  "voip/networkChanged": { isSelf: boolean; networkTips: string };
  /** The call that runs in a conversation has begun, ended, or has other people in it. */
  "meeting/bannerDidUpdated": Nothing;
  "voip/shareDesktopStart": { userId: UserId };
  "voip/shareDesktopEnd": Nothing;
  /** The other side's screen can no longer be had. */
  "voip/assistFetchDataFailed": Nothing;
  "voip/assistOperationsDidReceived": Nothing;

  // Of a document in a call, to whoever presents it.

  /** Bytes. */
  "voip/docShareUploadProgress": { current: number; total: number };
  "voip/docShareUploadFinish": Nothing;
  "voip/docShareConvertFinish": { topic: string; pageCount: number };
  /** 12 cannot be opened, 41 was not uploaded, 45 is too large, 46 somebody else presents. */
  "voip/docShareError": { code: number; data: { message: string } };

  // To everybody else.

  "voip/docShareStarted": SharedDocument;
  "voip/docShareStopped": Nothing;
  "voip/docShareJumpToPage": { pageIndex: number };
  "voip/docShareDrawLine": DocumentStroke & { userId: UserId };
  /** To whoever asked for pages: absolute paths, by rising index. */
  "voip/docSharePageDownloadFinished": { images: { pageIndex: number; path: string }[] };

  /** After every change of these meetings. */
  "meeting/update": { meetingIdList: string[] };
  /** To the client that uploads an attachment. */
  "meeting/kelvo_uploadAttachFileProcess": { file_path: string; percent: number };

  // What the meeting program wants of the person. Its `r_data` comes back with the answer, a command of the same name.

  "meeting/kelvo_viewProfile": { vid: string; show_pt?: ScreenPoint };
  "meeting/kelvo_showSelectWindow": { options?: { device_rc?: ScreenRect }; r_data?: unknown };
  "meeting/kelvo_selectContacts": { options?: ContactRequest; r_data?: unknown };
  "meeting/kelvo_selectConversations": { device_rc?: ScreenRect; text_toast: string; r_data?: unknown };
  /** There is none yet. */
  "meeting/kelvo_showMeetingSummary": { device_rc?: ScreenRect; text_toast: string };

  "meeting/onMemberChange": { code: number; data?: unknown };

  /** With a code other than 0 the sign-in failed, and `data` says why. */
  "profile/finishLogining": { code: number; loginUserId?: UserId; data?: LoginResult };
  // Of a sign-in by phone. `code`: 4 is the network.
  "profile/qrcodeLogin": { code?: number; imagePath?: string };
  "profile/qrcodeDownloadFail": { code: number; data?: { message?: string } };
  /** Somebody has scanned the code. Their picture may follow. */
  "profile/qrcodeCheck": { userName: string };
  "profile/qrcodeCheckAvator": { imagePath: string };
  "profile/qrcodeRefuse": Nothing;
  /** The code has run out. */
  "profile/refreshLoginQrcode": Nothing;
  /** The session of this client has ended, for whatever cause. */
  "profile/logoutOkEnd": { reason: LogoutPushCode; reasonTip: string };
  "profile/adminServerConfigRefresh": { loginType: LoginTypeRecord; lastLoginType: LoginTypeRecord };
  /** At most 200 people. */
  "profile/usersUpdateEnd": { users: UserRecord[] };
  "profile/queryedLocalUserInfo": { departmentInfos: { userId: UserId; allDepartmentInfo: DepartmentChain[] }[] };
  "profile/organizationProcess": { code: number; syncBigOrganizationProcess: number };
  "profile/organizationUpdateEnd": {
    needReloadTree: boolean;
    isLimitDisplayOrganization: boolean;
    departmentIdList: DepartmentId[];
  };
  "profile/OtherUnitLoadStatusNotify": {
    unit_department: { departmentId: DepartmentId };
    status: number;
    percent: number;
  };
  "profile/frequentContactsListChange": Nothing;
  "profile/frequentDepartmentListChange": Nothing;
  "profile/externalListChange": Nothing;
  "profile/applyUserChange": { unreadCount: number };
  "profile/saasServiceGetKeySucceedNoti": Nothing;
  "profile/authSaasServiceSuccessNoti": Nothing;
  /** Somebody tries to reach this person by a service that they have not authorised. */
  "profile/loginToUseSaasServiceNoti": {
    messages: {
      /** 1 meeting, 2 call, 3 contact outside, 4 remote assistance */
      iconType: number;
      sender: UserId;
      tipsTitle: string;
      /** Absolute path, or empty. */
      avatorUrl: string;
      tipsType: string;
      meetingId: string;
    }[];
    meetingId: string;
  };
  "profile/restStateChange": { isResting: boolean };
  /** Seconds without input after which somebody counts as away. */
  "profile/autoResumeMobilePushConfigDidChange": { result: number };
  /** One person in each entry. 1 online, 2 offline, others away. */
  "users/onlineStatusChange": { usersStatus: Record<UserId, number>[] };
  "config/loginNewDevice": { loginNewDevice: boolean };
  "config/nameClassPriorityChanged": Nothing;
  "config/watermarkUpdate": Nothing;
  "config/restrictedMessageType": MessageRestrictions;
  /** 0 no restriction, 1 the outer network, others the inner one. */
  "config/netStatus": { netStatus: number };

  /** Applications, their groups or pictures, or this person's rights to them. */
  "workbench/appChange": Nothing;
  "workbench/appHiddenStateChanged": Nothing;
  /** Web pages have another way to their servers from now on. */
  "workbench/smartPrxoyPortHasUpdateNotification": Nothing;
  /** The pictures of the application that has a tab of its own are on this machine now. */
  "workbench/TabIconDownLoadFinish": Nothing;

  /** A client that is older than the organisation wants it to be. */
  "setting/clientUpgrade": VersionData;
  "setting/hasNewVersion": VersionData;
  // Of the package that this client downloads.
  "download/upgradePackageStart": Nothing;
  /** For "utils/abortTask". */
  "download/upgradePackageTask": { taskId: number };
  /** Per mille. */
  "download/upgradePackage": { process: number };
  "download/upgradePackageFinish": { isOk: boolean; version: string };

  /** This client's store cannot be read: it has been set aside, and the client begins anew. */
  "storage/dataDamaged": Nothing;
  /** The organisation's file was away and has come back as a copy: a new start opens that. */
  "storage/organisationReplaced": Nothing;

  /** One conversation in each push; a client's own folder comes in a push of its own too. */
  "conversation/update": { conversations: ConversationRecord[] };
  /** Those used last. `isLongList`: there are so many more that reading them takes a while. */
  "conversation/initBatchUpdate": { conversations: ConversationRecord[]; isLongList?: boolean };
  /** `data` is JSON: as `result` the number of sticker packages. */
  "conversation/needDownloadEmotion": { data: string };
  "conversation/setCollected": { conversations: ConversationRecord[] };
  /** The message of an application that was decided, or has run out. */
  "conversation/sysMessageUpdate": MessageRecord;
  /** So much has changed that all lists are to be read again. */
  "conversation/reload": Nothing;
  "conversation/batchMessagesDidDelete": { conversationId: ConversationId };
  "conversation/memberTypingStatusDidChange": {
    conversationId: ConversationId;
    userId: UserId;
    typeStatus: TypingStatus;
  };

  // The messages of one push are all of one conversation, the oldest first.

  "message/sending": { messages: MessageRecord[] };
  /** With a code other than 0 the transfer was refused or stopped; `data` is JSON text with the same messages. */
  "message/sendEnd": { messages: MessageRecord[]; code?: number; data?: string };
  "message/sendFailed": { messages: MessageRecord[] };
  "message/receiveEnd": { messages: MessageRecord[] };
  "message/didRevoked": { messages: MessageRecord[] };
  "message/didDelete": { messageIds: MessageId[] };
  /** 0: voice heard. 1: other read counts. */
  "message/changeMessageState": { conversationId: ConversationId; messageIdList: MessageId[]; msgtype: 0 | 1 };
  /** A file that was handed over directly cannot be passed on while it is not on this disk. */
  "message/messageFileShouldDownload": Nothing;
  "message/readRecieptModeChanged": { kReadReceiptMode: boolean };
  "message/approvedPermission": { messages: MessageRecord[] };

  // To the client that transfers.

  /** A folder is packed before its upload. */
  "file/onCompressStart": FileTransfer;
  "file/onCompressProgress": FileTransfer;
  "file/onCompressFinished": FileTransfer;
  "file/onUploadStart": FileTransfer;
  "file/onUploadProgress": FileTransfer;
  "file/onUploadFinished": FileTransfer;
  "file/onDownloadStart": FileTransfer;
  "file/onDownloadProgress": FileTransfer;
  "file/onDownloadFinished": FileTransfer;
  /** Once when the safety check begins, and once with what it has found. `isSend`: 0 an upload, 1 a download. */
  "file/fileCheckState": FileFindings & { messageId: MessageId; isSend: 0 | 1 };

  // After each sign-in, in this order.
  "initialData/conversationDidBeginLoading": Nothing;
  "initialData/conversationDidEndLoading": Nothing;
  "initialData/messageDidBeginLoading": Nothing;
  "initialData/messageDidEndLoading": Nothing;

  // Pages tell each other.

  "corpConfig/updateKey": { key: string | number; data: unknown };
  "corpConfig/allUpdate": Nothing;
  /** For web pages that have waited for it. */
  "renderSync/verifyRealName": Nothing;
  "renderSync/updateMsgKvsBroadcast": MsgKvsUpdate;
  /** Somebody has kept something, or removed this. */
  "renderSync/favourites": { removed?: string };
  "renderSync/update_conversation_name": { conversationId: ConversationId; conversationName: string };
  /** These records take the place of those that windows have. */
  "customevent/updateUserPool": { users: Partial<Record<UserId, UserRecord>> };
  "customevent/watermarkUpdate": Nothing;
  /** Names and pictures are to be drawn again. */
  "customevent/userUpdated": { users: Partial<Record<UserId, UserRecord>> };
}
