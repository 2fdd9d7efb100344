/** The cloud drive and its documents. */
export interface DriveCommands {
  "cabora/getCaboraStatus": { args: void | object; data: { isOpen: boolean } };
  /** What the organisation calls the two. */
  "cabora/getCustomName": { args: void | object; data: void; beside: { caboraName: string; notaroName: string } };
  /** The drive's own program hears that the person has signed out, where there is one. */
  "cabora/kelvo_notifyLogout": { args: void; data: void };
}
