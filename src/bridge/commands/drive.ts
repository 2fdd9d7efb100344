/** The cloud drive and its documents. */
export interface DriveCommands {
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
