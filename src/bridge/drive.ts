import type { ConversationId, MessageId, UserId } from "./ids.ts";

/** What a person may do in a space, or with a file or document. */
export type CaboraAuth =
  0 /* unknown */ | 1 /* download */ | 2 /* edit */ | 3 /* manage */ | 4 /* look */ | 255 /* nothing */;

export interface CaboraSpace {
  /** Also the id of its root folder. */
  spaceId: string;
  name: string;
  auth: CaboraAuth;
  /** Not 0 when it is pinned. */
  topTime: number;
  /** The position in the list; 100000 is the first. */
  pos: number;
}

export interface CaboraItem {
  /** Ends with "_d" for a folder, "_w2" for a text document, "_e2" for a sheet. */
  fileId: string;
  spaceId: string;
  /** At the top of a space this is the id of the space. */
  fatherId: string;
  name: string;
  /** 1: a folder, 2: anything else. */
  fileType: number;
  size: number;
  /** Time of the last change in seconds, and who made it. */
  mtime: number;
  updateUserName: string;
  /** These three are only set for an online document. */
  docId: string;
  shareCode: string;
  docUrl: string;
}

export interface NotaroDocItem {
  docId: string;
  /** 0 text, 1 spreadsheet. */
  docType: number;
  docTitle: string;
  creatorId: number;
  creatorName?: string;
  /** Seconds. */
  openTimeStamp: number;
  shareCode: string;
  url: string;
}

export interface CaboraApplyInfo {
  fileId: string;
  name: string;
  /** With a title, the person can ask for access. */
  applyInitInfo: { iconUrl: string; title: string; description: string; btnText: string; applyReason: string };
  /** With tips, the person has already asked for access. */
  applyTipInfo: { navTitle: string; iconUrl: string; applyTips: string; applyDesc: string };
}

/** A file of a message that is saved to the drive. */
export interface DriveSaving {
  messageId: MessageId;
  /** The id of a video, or the address of a picture. */
  fileId: string;
}

export interface ScreenPoint {
  positionX: number;
  positionY: number;
}

/**
 * Questions of the drive's program to the person, by the name of the push. The answer is a command with the same name.
 */
export interface DriveQuestions {
  /** People to mention in a document. With `type` "auth" whole departments can be chosen too. */
  "cabora/kelvo_selectContacts": {
    asked: Partial<ScreenPoint> & { selectedContacts: UserId[]; type: string };
    answer: { selectedUserIds: UserId[]; selectedDepartmentIds: string[]; selectedConversationIds: [] };
  };
  /** People to share something with. */
  "cabora/kelvo_selectContactsForMVDrive": {
    asked: Partial<ScreenPoint> & { disabledUserIds: UserId[]; title?: string };
    answer: { selectedUserIds: UserId[]; selectedDepartmentIds: string[] };
  };
  /** Chats to which several documents are sent. */
  "cabora/kelvo_forwardDocumentsToKelvo": { asked: object; answer: { selectedConversations: string[] } };
  /**
   * Chats to which one document is sent, or in which it is discussed. `from` "headerbar": the person has clicked at the
   * top of its page.
   */
  "cabora/kelvo_showForwardDialogForNotaros": {
    asked: ScreenPoint & { from: string; docId: string; title?: string };
    answer: { selectedConversations: string[] };
  };
}

export type DriveQuestion = keyof DriveQuestions;

/** The push as it came. It goes back as `request_data`, by which the program knows the question. */
export interface DriveRequest<Name extends DriveQuestion = DriveQuestion> {
  data: DriveQuestions[Name]["asked"] & { requestId: string };
}

/** A chat that did not get everything. */
export interface MissedChat {
  conversationId: ConversationId;
  reason: string;
}

/** What the drive's program wants to have shown. It gets no answer. */
export interface DriveOrders {
  "cabora/kelvo_closeDiscussWindow": { data: { docId?: string; conversationId?: string } };
  /** Like closing, but the program is told that each window was minimised. */
  "cabora/kelvo_hideDiscussWindow": { data: { docId?: string; conversationId?: string } };
  "cabora/kelvo_openDiscussWindow": {
    data: ScreenPoint & { isBottomRightPosition: boolean; conversationId: string; docId: string };
  };
  "cabora/kelvo_openDiscussWindows": {
    data: ScreenPoint & { isBottomLeftPosition: boolean; docId: string; conversationIds: string[] };
  };
  /** Ignored by this client. */
  "cabora/kelvo_openDiscussWindowWithUser": { data: unknown };
  "cabora/kelvo_showToast": { data: { message: string; missed?: MissedChat[] } };
  "cabora/kelvo_viewProfile": { data: Partial<ScreenPoint> & { vid: string } };
}
