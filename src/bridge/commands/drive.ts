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

/** Contents of the drive. Refused when the organisation has no drive. */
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
  /** The file shares the message's bytes, and stays when the message is deleted. */
  "cabora/saveFileToCabora": { args: Folder & DriveSaving; data: void; beside: Told };
  /** The code is 0 or a `DocumentRefusal`. */
  "cabora/saveDocToCabora": { args: Folder & { docId: string; shareCode: string }; data: void; beside: Told };
  "cabora/openCaboraEx": { args: { spaceId: string; destId: string; fileId: string }; data: void };

  /** `category` 0: the documents opened last. */
  "cabora/fetchNotaroList": { args: { category: number }; data: void; beside: { docItems: NotaroDocItem[] } };
  "cabora/searchNotaro": { args: { category: number; key: string }; data: void; beside: { docItems: NotaroDocItem[] } };
  "cabora/createNotaro": { args: void | object; data: void; beside: Told };
  "cabora/getZoqDocDefaultStorePath": { args: void | object; data: { path: string } };
  /** `folder_path`: the drive's name, ":", and the names of the folders from the space down, joined by "/". */
  "cabora/setZoqDocDefaultStorePath": { args: { folder_id: string; folder_path: string }; data: void };

  /** The answer's `message` is the JSON text of `{ documents: NotaroDocItem[], files: { fileId }[] }`. */
  "cabora/parseClipboradMessage": { args: { clipboradMessage: string }; data: void; beside: Told };
  "cabora/tryHandleScheme": { args: { url: string }; data: void };
  "cabora/kelvo_caboraShortcut": { args: void | object; data: void };
  "cabora/kelvo_notaroShortcut": { args: void | object; data: void };
}

/** Answers to questions of the drive's program. Empty lists mean that the person has cancelled. */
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
  /**
   * Answers a request for access. `buttonKey` is the key of the chosen button or level, `appInfo` the message's
   * `clientId`.
   */
  "cabora/notaroShare": {
    args: { msgId: MessageId; taskId: string; buttonKey: string; appInfo: string };
    data: void;
    beside: Told;
  };
  "cabora/notaroSession": { args: void | object; data: { sid: string; skey: string; vid: string; corpId: string } };
  /** Asks whether the drive is on. A change comes as the push "cabora/caboraStateChange". */
  "cabora/syncCorpApp": { args: void | object; data: void };
  "cabora/getCaboraStatus": { args: void | object; data: { isOpen: boolean } };
  /** Refused where the drive has no program. */
  "cabora/kelvo_checkCaboraInstalled": { args: void | object; data: void };
  /** The organisation's names for drive and documents. */
  "cabora/getCustomName": { args: void | object; data: void; beside: { caboraName: string; notaroName: string } };
  /** What a message needs to carry a file of the drive. `dfsStoreId` becomes the message's `fileId`. */
  "cabora/fetchForwardInfo": {
    args: { fileId: string };
    data: { name: string; size: number; storeId: string; dfsStoreId: string; encryKey: string };
  };
  /** Takes only addresses of documents and drive files on the organisation's server. */
  "cabora/openCaboraLink": { args: { url: string; discussId?: string; conversationId?: string }; data: void };
  /** A page that shows the file without a download. Refused when the organisation has none. */
  "conversation/getPreviewFileUrl": { args: { fileId: string }; data: { result: string } };

  // For the drive's own program, where there is one.

  "cabora/openCabora": { args: void; data: void };
  "cabora/openNotaro": { args: void; data: void };
  /** The drive's program starts with the system when this client does. */
  "cabora/syncCaboraAutoStartState": { args: void; data: void };
  "cabora/kelvo_notifyLogout": { args: void; data: void };
  /** The window in which a document was talked about is closed. */
  "cabora/kelvo_onDiscussWindowClose": { args: { conversationId: string; docId?: string }; data: void };
  /** The window was minimised: the document's page then offers to open it again. */
  "cabora/kelvo_onDiscussWindowHide": {
    args: { docId: string; conversationName: string; conversationId: string };
    data: void;
  };
}
