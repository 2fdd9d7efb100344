import type {
  CaboraApplyInfo,
  CaboraItem,
  CaboraSpace,
  DriveQuestion,
  DriveQuestions,
  DriveRequest,
  DriveSaving,
  NotaroDocItem,
} from "../drive.ts";
import type { MessageId } from "../ids.ts";

type Folder = { spaceId: string; fatherId: string };
/** Shown to the person when the code is not 0. */
type Told = { message: string };

/** What lies in the drive. Only its own program knows: without one, each of these is refused. */
export interface DriveContentCommands {
  "cabora/fetchSpaces": {
    args: void | object;
    data: void;
    /** Capacities in bytes. */
    beside: {
      items: CaboraSpace[];
      notaroDefaultStoreId: string;
      corpUseCapacity: number;
      corpMaxCapacity: number;
      member_use_capacity: number;
      member_max_capacity: number;
    };
  };
  "cabora/fetchDirectory": {
    args: { spaceId: string; directoryId: string };
    data: void;
    beside: Told & { items: CaboraItem[]; notaroDefaultStoreId: string };
  };
  "cabora/createDir": { args: Folder & { name: string }; data: void; beside: { item: CaboraItem } };
  /** Copies no bytes, and outlives the message. */
  "cabora/saveFileToCabora": { args: Folder & DriveSaving; data: void; beside: Told };
  /** Codes besides 0: a `DocumentRefusal`. */
  "cabora/saveDocToCabora": { args: Folder & { docId: string; shareCode: string }; data: void; beside: Told };
  "cabora/openCaboraEx": { args: { spaceId: string; destId: string; fileId: string }; data: void };

  /** `category` 0: those that were opened last. */
  "cabora/fetchNotaroList": { args: { category: number }; data: void; beside: { docItems: NotaroDocItem[] } };
  "cabora/searchNotaro": { args: { category: number; key: string }; data: void; beside: { docItems: NotaroDocItem[] } };
  "cabora/createNotaro": { args: void | object; data: void; beside: Told };
  "cabora/getZoqDocDefaultStorePath": { args: void | object; data: { path: string } };
  /** `folder_path`: name of the drive, ":", and the names from the space down, with "/" between them. */
  "cabora/setZoqDocDefaultStorePath": { args: { folder_id: string; folder_path: string }; data: void };

  /** The answer's `message` is the JSON text of `{ documents: NotaroDocItem[], files: { fileId }[] }`. */
  "cabora/parseClipboradMessage": { args: { clipboradMessage: string }; data: void; beside: Told };
  "cabora/tryHandleScheme": { args: { url: string }; data: void };
  "cabora/kelvo_caboraShortcut": { args: void | object; data: void };
  "cabora/kelvo_notaroShortcut": { args: void | object; data: void };
}

/** What somebody has chosen for the drive's program. Empty lists: they have cancelled. */
type DriveAnswers = {
  [Name in DriveQuestion]: {
    args: DriveQuestions[Name]["answer"] & { request_data: DriveRequest<Name> };
    data: void;
  };
};

/** The cloud drive and its documents. */
export interface DriveCommands extends DriveContentCommands, DriveAnswers {
  /** `server_code` is 0 or a `DriveRefusal`. */
  "cabora/checkCaboraFilePermission": {
    args: { storeId: string };
    data: { isPermissionOk: boolean; message: string };
    beside: { server_code: number };
  };
  "cabora/caboraFileApplyInfo": { args: { storeId: string }; data: CaboraApplyInfo };
  "cabora/sendFileApplyPermission": { args: { storeId: string; reason: string }; data: CaboraApplyInfo };
  /** Answers a request for access. `buttonKey`: that of the chosen level or button; `appInfo`: the message's `clientId`. */
  "cabora/notaroShare": {
    args: { msgId: MessageId; taskId: string; buttonKey: string; appInfo: string };
    data: void;
    beside: Told;
  };
  "cabora/notaroSession": { args: void | object; data: { sid: string; skey: string; vid: string; corpId: string } };
  /** Pushes "cabora/caboraStateChange" when the organisation has switched the drive meanwhile. */
  "cabora/syncCorpApp": { args: void | object; data: void };
  "cabora/getCaboraStatus": { args: void | object; data: { isOpen: boolean } };
  /** Refused where the drive has no program. */
  "cabora/kelvo_checkCaboraInstalled": { args: void | object; data: void };
  /** What the organisation calls the two. */
  "cabora/getCustomName": { args: void | object; data: void; beside: { caboraName: string; notaroName: string } };
  /** What a message needs to carry a file of the drive. `dfsStoreId` becomes the message's `fileId`. */
  "cabora/fetchForwardInfo": {
    args: { fileId: string };
    data: { name: string; size: number; storeId: string; dfsStoreId: string; encryKey: string };
  };
  /** Takes only addresses of documents and drive files on the organisation's server. */
  "cabora/openCaboraLink": { args: { url: string; discussId?: string; conversationId?: string }; data: void };
  /** Where a file can be read without downloading it. Refused where the organisation has no such page. */
  "conversation/getPreviewFileUrl": { args: { fileId: string }; data: { result: string } };

  // For the drive's own program, where there is one.

  "cabora/openCabora": { args: void; data: void };
  "cabora/openNotaro": { args: void; data: void };
  /** It starts with the system when this client does. */
  "cabora/syncCaboraAutoStartState": { args: void; data: void };
  "cabora/kelvo_notifyLogout": { args: void; data: void };
  /** The window in which a document was talked about is closed. */
  "cabora/kelvo_onDiscussWindowClose": { args: { conversationId: string; docId?: string }; data: void };
  /** It is minimised: the document's page offers to open it again. */
  "cabora/kelvo_onDiscussWindowHide": {
    args: { docId: string; conversationName: string; conversationId: string };
    data: void;
  };
}
