import type { LogoutPushCode } from "../common/codes/user.ts";
import type { DocumentStroke, SharedDocument, VoipMember } from "./commands/calls.ts";
import type { TypingStatus } from "./commands/conversation.ts";
import type { MessageRestrictions } from "./commands/setting.ts";
import type { ConversationRecord } from "./conversation.ts";
import type { DriveOrders, DriveQuestion, DriveRequest, ScreenPoint } from "./drive.ts";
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
  /** How many bytes were transferred when the current interval of measurement began, and its length in ms. */
  currentTransferBaseValue: number;
  transferTime: number;
  /** The number of progress reports so far. */
  progressCounter: number;
  isP2p: boolean;
  isSuccess: boolean;
}

export interface MemberChange {
  /** The room of the call. A person who is called may be in another one. */
  roomId?: string;
  /** 1: people are called, 2: the room is closed, 3: a camera, 4: a microphone, 5: somebody came or left. */
  eventType: 1 | 2 | 3 | 4 | 5;
  /** Always complete. */
  memberList: VoipMember[];
}

/** Pixels of the screen, independent of its scale. */
export interface ScreenRect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface ContactRequest {
  show_pt?: ScreenPoint;
  /** People who are in the meeting already. */
  immutable_selected_user_ids: UserId[];
  allow_multiple_selection?: boolean;
  /** Candidates for the new host. */
  additional_user_ids?: UserId[];
}

type DriveRequests = { [Name in DriveQuestion]: DriveRequest<Name> };

/** Every push that pages can get, with its data. Pages choose by the name. */
export interface Pushes extends MediaPushes, DriveRequests, DriveOrders {
  "network/change": { isNetworkReachable: boolean };
  "voip/voipCaptureVideo": {
    code: 0;
    data: { width: number; height: number; userId: string; imageData: Uint8Array; zoom: number };
  };
  "voip/voipCaptureAudio": { code: 0; data: { voiceData: Uint8Array } };
  /** Opens an address of the drive in a browser window of the client. */
  "cabora/caboraOpenUrl": { data: { url: string } };
  /** After each sign-in, and when the organisation switches the drive on or off. */
  "cabora/caboraStateChange": { data: { isOpen: boolean } };
  // Calls and remote help. Pushes with a code have their data as JSON text.

  /** `data`: an `Invitation`. */
  "voip/invite": { code?: 0; data?: string };
  /** `data`: a `MemberChange`. */
  "voip/memberChange": { code: number; data?: string | MemberChange };
  /** The call has ended while this person was still being called. */
  "voip/roomClearWithId": { roomId: string };
  /** This person has answered the call on another device. */
  "voip/roomHasHandle": { roomId: string };
  "voip/roomInviteTimeOut": { roomId: string };
  /** In a call of two, the other person has switched their camera on or off, which does the same here. */
  "voip/transferToAudio": { isCameraOn: boolean };
  /** Somebody's connection has become weak. */
  "voip/networkChanged": { isSelf: boolean; networkTips: string };
  /** A group call has begun, ended, or changed its members. */
  "meeting/bannerDidUpdated": Nothing;
  "voip/shareDesktopStart": { userId: UserId };
  "voip/shareDesktopEnd": Nothing;
  /** The other computer's screen cannot be received any more, or its person has declined to show it. */
  "voip/assistFetchDataFailed": { isDeclined?: boolean };
  "voip/assistOperationsDidReceived": Nothing;
  /** The other computer shows its screen, but takes no mouse and keys. */
  "voip/assistOperationsRefused": Nothing;

  // Documents in a call: to the person who presents.

  /** Bytes. */
  "voip/docShareUploadProgress": { current: number; total: number };
  "voip/docShareUploadFinish": Nothing;
  "voip/docShareConvertFinish": { topic: string; pageCount: number };
  /** 12: cannot be opened, 41: upload failed, 45: too large, 46: somebody else is presenting. */
  "voip/docShareError": { code: number; data: { message: string } };

  // Documents in a call: to all others.

  "voip/docShareStarted": SharedDocument;
  "voip/docShareStopped": Nothing;
  "voip/docShareJumpToPage": { pageIndex: number };
  "voip/docShareDrawLine": DocumentStroke & { userId: UserId };
  /** To the client that has asked for the pages: absolute paths, in the order of the pages. */
  "voip/docSharePageDownloadFinished": { images: { pageIndex: number; path: string }[] };

  /** Sent after every change of these meetings. */
  "meeting/update": { meetingIdList: string[] };
  /** Sent to the client that uploads an attachment. */
  "meeting/kelvo_uploadAttachFileProcess": { file_path: string; percent: number };

  // Questions of the meeting program to the person. The answer is a command of the same name, with the same `r_data`.

  "meeting/kelvo_viewProfile": { vid: string; show_pt?: ScreenPoint };
  "meeting/kelvo_showSelectWindow": { options?: { device_rc?: ScreenRect }; r_data?: unknown };
  "meeting/kelvo_selectContacts": { options?: ContactRequest; r_data?: unknown };
  "meeting/kelvo_selectConversations": { device_rc?: ScreenRect; text_toast: string; r_data?: unknown };
  /** There is no summary yet. */
  "meeting/kelvo_showMeetingSummary": { device_rc?: ScreenRect; text_toast: string };

  "meeting/onMemberChange": { code: number; data?: unknown };

  /** With a code other than 0 the sign-in failed, and `data` says why. */
  "profile/finishLogining": { code: number; loginUserId?: UserId; data?: LoginResult };
  // Sign-in by phone. With `code` 4 the network has failed.
  "profile/qrcodeLogin": { code?: number; imagePath?: string };
  "profile/qrcodeDownloadFail": { code: number; data?: { message?: string } };
  /** Somebody has scanned the code. Their picture may follow in a second push. */
  "profile/qrcodeCheck": { userId: UserId; userName: string };
  "profile/qrcodeCheckAvator": { imagePath: string };
  "profile/qrcodeRefuse": Nothing;
  /** The code has expired. */
  "profile/refreshLoginQrcode": Nothing;
  /** The session of this client has ended. */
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
  /** Somebody tries to reach this person by a service that this person has not authorised. */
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
  /** After how many seconds without input somebody counts as away. */
  "profile/autoResumeMobilePushConfigDidChange": { result: number };
  /** Each entry has one person. 1: online, 2: offline, others: away. */
  "users/onlineStatusChange": { usersStatus: Record<UserId, number>[] };
  "config/loginNewDevice": { loginNewDevice: boolean };
  "config/nameClassPriorityChanged": Nothing;
  "config/watermarkUpdate": Nothing;
  "config/restrictedMessageType": MessageRestrictions;
  /** 0: no restriction, 1: outer network, others: inner network. */
  "config/netStatus": { netStatus: number };

  /** Applications, their groups or icons, or this person's rights to them have changed. */
  "workbench/appChange": Nothing;
  "workbench/appHiddenStateChanged": Nothing;
  /** The proxy for web pages has changed. */
  "workbench/smartPrxoyPortHasUpdateNotification": Nothing;
  /** The icons of the application with a tab of its own have been downloaded. */
  "workbench/TabIconDownLoadFinish": Nothing;

  /** The organisation offers or demands a newer client. */
  "setting/clientUpgrade": VersionData;
  "setting/hasNewVersion": VersionData;
  // The download of a newer client.
  "download/upgradePackageStart": Nothing;
  /** The id by which "utils/abortTask" stops the download. */
  "download/upgradePackageTask": { taskId: number };
  /** In thousandths. */
  "download/upgradePackage": { process: number };
  "download/upgradePackageFinish": { isOk: boolean; version: string };

  /** This client's store could not be read. It was set aside, and the client starts with a new one. */
  "storage/dataDamaged": Nothing;
  /** The organisation's file was replaced by a copy, which is used after a restart. */
  "storage/organisationReplaced": Nothing;

  /** One conversation in each push. A folder comes in a push of its own. */
  "conversation/update": { conversations: ConversationRecord[] };
  /** The conversations used last. `isLongList`: there are so many more that reading them takes a while. */
  "conversation/initBatchUpdate": { conversations: ConversationRecord[]; isLongList?: boolean };
  /** `data` is JSON text; its `result` is the number of sticker packages. */
  "conversation/needDownloadEmotion": { data: string };
  "conversation/setCollected": { conversations: ConversationRecord[] };
  /** An application was decided or has expired: its message has changed. */
  "conversation/sysMessageUpdate": MessageRecord;
  /** Too much has changed to be told in single pushes: all lists have to be read again. */
  "conversation/reload": Nothing;
  "conversation/batchMessagesDidDelete": { conversationId: ConversationId };
  "conversation/memberTypingStatusDidChange": {
    conversationId: ConversationId;
    userId: UserId;
    typeStatus: TypingStatus;
  };

  // All messages of one push belong to one conversation, and the oldest comes first.

  "message/sending": { messages: MessageRecord[] };
  /** With a code other than 0 the transfer was refused or cancelled. `data` is JSON text with the same messages. */
  "message/sendEnd": { messages: MessageRecord[]; code?: number; data?: string };
  "message/sendFailed": { messages: MessageRecord[] };
  "message/receiveEnd": { messages: MessageRecord[] };
  "message/didRevoked": { messages: MessageRecord[] };
  "message/didDelete": { messageIds: MessageId[] };
  /** 0: a voice message was heard. 1: the numbers of readers have changed. */
  "message/changeMessageState": { conversationId: ConversationId; messageIdList: MessageId[]; msgtype: 0 | 1 };
  /** A file that was sent directly can only be forwarded when it is on this disk. */
  "message/messageFileShouldDownload": Nothing;
  "message/readRecieptModeChanged": { kReadReceiptMode: boolean };
  "message/approvedPermission": { messages: MessageRecord[] };

  // Transfers of files, to the client that runs them.

  /** A folder is packed before it is uploaded. */
  "file/onCompressStart": FileTransfer;
  "file/onCompressProgress": FileTransfer;
  "file/onCompressFinished": FileTransfer;
  "file/onUploadStart": FileTransfer;
  "file/onUploadProgress": FileTransfer;
  "file/onUploadFinished": FileTransfer;
  "file/onDownloadStart": FileTransfer;
  "file/onDownloadProgress": FileTransfer;
  "file/onDownloadFinished": FileTransfer;
  /** Sent when the safety check begins, and again with its result. `isSend`: 0 for an upload, 1 for a download. */
  "file/fileCheckState": FileFindings & { messageId: MessageId; isSend: 0 | 1 };

  // Sent after each sign-in, in this order.
  "initialData/conversationDidBeginLoading": Nothing;
  "initialData/conversationDidEndLoading": Nothing;
  "initialData/messageDidBeginLoading": Nothing;
  "initialData/messageDidEndLoading": Nothing;

  // Pushes from page to page.

  "corpConfig/updateKey": { key: string | number; data: unknown };
  "corpConfig/allUpdate": Nothing;
  /** The person's name was verified: web pages may be waiting for it. */
  "renderSync/verifyRealName": Nothing;
  "renderSync/updateMsgKvsBroadcast": MsgKvsUpdate;
  /** The person has added a favourite, or removed this one. */
  "renderSync/favourites": { removed?: string };
  "renderSync/update_conversation_name": { conversationId: ConversationId; conversationName: string };
  /** Newer records of people, which replace those in each window. */
  "customevent/updateUserPool": { users: Partial<Record<UserId, UserRecord>> };
  "customevent/watermarkUpdate": Nothing;
  /** Whether nobody is at the machine. */
  "customevent/awayChange": { isAway: boolean };
  /** Names and pictures of these people have to be drawn again. */
  "customevent/userUpdated": { users: Partial<Record<UserId, UserRecord>> };
}
