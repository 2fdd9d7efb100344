/*
 * Gives the drive's requests typed functions, each of which packs its arguments into one object
 * and sends it over the bridge. Nothing is checked, cached or retried here, and the answer is
 * returned as it comes. The method name is also the part of the channel after "cabora/", so
 * renaming a method means keeping the channel string as it is.
 */
import type { MessageId } from "../../../bridge/ids.ts";
import { request } from "../../../bridge/ipcBridge.ts";

/** Requests to the drive. Callers check the code of each answer. */
export const caboraIpc = {
  getCustomName: () => request("cabora/getCustomName"),
  syncCaboraAutoStartState: () => request("cabora/syncCaboraAutoStartState"),
  openCabora: () => request("cabora/openCabora"),
  openNotaro: () => request("cabora/openNotaro"),
  // The discussion and the conversation are optional: `openNotaroMsg` gives both for a document
  // with a `mainid`, and a plain link is opened by its url alone.
  openCaboraLink: (url: string, discussId?: string, conversationId?: string) =>
    request("cabora/openCaboraLink", { url, discussId, conversationId }),
  // `openPlace` sends empty texts for the ids that a notice lacks.
  openCaboraEx: (spaceId: string, destId: string, fileId: string) =>
    request("cabora/openCaboraEx", { spaceId, destId, fileId }),
  tryHandleScheme: (url: string) => request("cabora/tryHandleScheme", { url }),
  // The spelling belongs to the channel and to the field name, and `clipboard.ts` uses the same
  // one.
  parseClipboradMessage: (clipboradMessage: string) => request("cabora/parseClipboradMessage", { clipboradMessage }),

  fetchSpaces: () => request("cabora/fetchSpaces"),
  fetchDirectory: (spaceId: string, directoryId: string) => request("cabora/fetchDirectory", { spaceId, directoryId }),
  createDir: (name: string, spaceId: string, fatherId: string) =>
    request("cabora/createDir", { name, spaceId, fatherId }),
  fetchForwardInfo: (fileId: string) => request("cabora/fetchForwardInfo", { fileId }),
  saveFileToCabora: (spaceId: string, fatherId: string, messageId: MessageId, fileId: string) =>
    request("cabora/saveFileToCabora", { spaceId, fatherId, messageId, fileId }),
  // Refusals are told by `server_code` and `data.isPermissionOk`, not by `code` alone.
  checkCaboraFilePermission: (storeId: string) => request("cabora/checkCaboraFilePermission", { storeId }),
  // Its answer decides which of two windows `turnToApplyPermission` opens.
  caboraFileApplyInfo: (storeId: string) => request("cabora/caboraFileApplyInfo", { storeId }),
  sendFileApplyPermission: (storeId: string, reason: string) =>
    request("cabora/sendFileApplyPermission", { storeId, reason }),

  fetchNotaroList: (category: number) => request("cabora/fetchNotaroList", { category }),
  searchNotaro: (category: number, key: string) => request("cabora/searchNotaro", { category, key }),
  createNotaro: () => request("cabora/createNotaro"),
  // Four plain texts in a row: the compiler does not notice when two are swapped.
  saveDocToCabora: (spaceId: string, fatherId: string, docId: string, shareCode: string) =>
    request("cabora/saveDocToCabora", { spaceId, fatherId, docId, shareCode }),
  notaroShare: (msgId: MessageId, taskId: string, buttonKey: string, appInfo: string) =>
    request("cabora/notaroShare", { msgId, taskId, buttonKey, appInfo }),
  notaroSession: () => request("cabora/notaroSession"),
  getZoqDocDefaultStorePath: () => request("cabora/getZoqDocDefaultStorePath"),
  kelvo_checkCaboraInstalled: () => request("cabora/kelvo_checkCaboraInstalled"),
  kelvo_caboraShortcut: () => request("cabora/kelvo_caboraShortcut"),
  kelvo_notaroShortcut: () => request("cabora/kelvo_notaroShortcut"),
  // The parameter names become the field names of the message, hence the underscores.
  setZoqDocDefaultStorePath: (folder_id: string, folder_path: string) =>
    request("cabora/setZoqDocDefaultStorePath", { folder_id, folder_path }),
};
