import type { CaboraApplyInfo, CaboraItem, CaboraSpace, NotaroDocItem } from "../drive.ts";

type Folder = { spaceId: string; fatherId: string };

/** What lies in the drive. Only its own program knows: without one, each of these is refused. */
export interface DriveContentCommands {
  "cabora/fetchSpaces": { args: void | object; data: void; beside: { items: CaboraSpace[] } };
  "cabora/fetchDirectory": {
    args: { spaceId: string; directoryId: string };
    data: void;
    beside: { items: CaboraItem[]; notaroDefaultStoreId: string };
  };
  "cabora/createDir": { args: Folder & { name: string }; data: void; beside: { item: CaboraItem } };
  "cabora/saveFileToCabora": { args: Folder & { messageId: number | string; fileId: string }; data: void };
  "cabora/saveDocToCabora": { args: Folder & { docId: string; shareCode: string }; data: void };
  "cabora/openCaboraEx": { args: { spaceId: string; destId: string; fileId: string }; data: void };
  "cabora/caboraFileApplyInfo": { args: { storeId: string }; data: CaboraApplyInfo };
  "cabora/sendFileApplyPermission": { args: { storeId: string; reason: string }; data: CaboraApplyInfo };

  "cabora/fetchNotaroList": { args: { category: number }; data: void; beside: { docItems: NotaroDocItem[] } };
  "cabora/searchNotaro": { args: { category: number; key: string }; data: void; beside: { docItems: NotaroDocItem[] } };
  "cabora/createNotaro": { args: void | object; data: void };
  "cabora/notaroShare": {
    args: { msgId: number | string; taskId: string; buttonKey: string; appInfo: string };
    data: void;
  };
  "cabora/notaroSession": { args: void | object; data: { sid: string; skey: string; vid: string; corpId: string } };
  "cabora/getZoqDocDefaultStorePath": { args: void | object; data: { path: string } };
  "cabora/setZoqDocDefaultStorePath": { args: { folder_id: string; folder_path: string }; data: void };

  /** The answer's `message` is the JSON text of the copied documents and files. */
  "cabora/parseClipboradMessage": { args: { clipboradMessage: string }; data: void };
  "cabora/tryHandleScheme": { args: { url: string }; data: void };
}

/** The cloud drive and its documents. */
export interface DriveCommands extends DriveContentCommands {
  /** `server_code` is 0 or a `DriveRefusal`. */
  "cabora/checkCaboraFilePermission": {
    args: { storeId: string };
    data: { isPermissionOk: boolean };
    beside: { server_code: number };
  };
  "cabora/syncCorpApp": { args: void | object; data: void };
  "cabora/getCaboraStatus": { args: void | object; data: { isOpen: boolean } };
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
}
