import type { ConversationId, MessageId, UserId } from "./ids.ts";

/** What a person may do in a space, or with a file or document. */
export type CaboraAuth =
  0 /* unknown */ | 1 /* download */ | 2 /* edit */ | 3 /* manage */ | 4 /* look */ | 255 /* nothing */;

export interface CaboraSpace {
  /** Its root folder goes by the same id. */
  spaceId: string;
  name: string;
  auth: CaboraAuth;
  /** Not 0 when it is pinned. */
  topTime: number;
  /** 100000 comes before all others. */
  pos: number;
}

export interface CaboraItem {
  /** Ends with "_d" for a folder, "_w2" for a text document, "_e2" for a sheet. */
  fileId: string;
  spaceId: string;
  /** The space's id at its top. */
  fatherId: string;
  name: string;
  /** 1 is a folder, 2 all else. */
  fileType: number;
  size: number;
  /** When it was changed last, in seconds, and by whom. */
  mtime: number;
  updateUserName: string;
  /** These three are empty unless it is an online document. */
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
  /** With a title the person may ask for the file. */
  applyInitInfo: { iconUrl: string; title: string; description: string; btnText: string; applyReason: string };
  /** With tips they have asked already. */
  applyTipInfo: { navTitle: string; iconUrl: string; applyTips: string; applyDesc: string };
}

/** Of a message in a chat. */
export interface DriveSaving {
  messageId: MessageId;
  /** Of a video its own id, of a picture its address. */
  fileId: string;
}

interface ScreenPoint {
  positionX: number;
  positionY: number;
}

/** What the drive's program asks of the person, by the name of its push. The answer is a command of the same name. */
export interface DriveQuestions {
  /** To be named in a document. `type` "auth": whole departments too. */
  "cabora/kelvo_selectContacts": {
    asked: Partial<ScreenPoint> & { selectedContacts: UserId[]; type: string };
    answer: { selectedUserIds: UserId[]; selectedDepartmentIds: string[]; selectedConversationIds: [] };
  };
  /** To share something with. */
  "cabora/kelvo_selectContactsForMVDrive": {
    asked: Partial<ScreenPoint> & { disabledUserIds: UserId[]; title?: string };
    answer: { selectedUserIds: UserId[]; selectedDepartmentIds: string[] };
  };
  /** Chats for several documents. */
  "cabora/kelvo_forwardDocumentsToKelvo": { asked: object; answer: { selectedConversations: string[] } };
  /** Chats for one. `from` "headerbar": asked from the top of its page. */
  "cabora/kelvo_showForwardDialogForNotaros": {
    asked: ScreenPoint & { from: string; docId: string };
    answer: { selectedConversations: string[] };
  };
}

export type DriveQuestion = keyof DriveQuestions;

/** The push as it was: it goes back whole as `request_data`, so that the program knows which question is answered. */
export interface DriveRequest<Name extends DriveQuestion = DriveQuestion> {
  data: DriveQuestions[Name]["asked"] & { requestId: string };
}

/** A chat that did not get what was chosen for it. */
export interface MissedChat {
  conversationId: ConversationId;
  reason: string;
}

/** What the drive's program wants shown. Nobody answers. */
export interface DriveWishes {
  "cabora/kelvo_closeDiscussWindow": { data: { docId?: string; conversationId?: string } };
  /** As closing, but each window is told of as minimised. */
  "cabora/kelvo_hideDiscussWindow": { data: { docId?: string; conversationId?: string } };
  "cabora/kelvo_openDiscussWindow": {
    data: ScreenPoint & { isBottomRightPosition: boolean; conversationId: string; docId: string };
  };
  "cabora/kelvo_openDiscussWindows": {
    data: ScreenPoint & { isBottomLeftPosition: boolean; docId: string; conversationIds: string[] };
  };
  /** Nothing comes of it. */
  "cabora/kelvo_openDiscussWindowWithUser": { data: unknown };
  "cabora/kelvo_showToast": { data: { message: string; missed?: MissedChat[] } };
  "cabora/kelvo_viewProfile": { data: Partial<ScreenPoint> & { vid: string } };
}
