/** The cloud drive and its documents. */
export interface DriveCommands {
  "cabora/getCaboraStatus": { args: void | object; data: { isOpen: boolean } };
  /** What the organisation calls the two. */
  "cabora/getCustomName": { args: void | object; data: void; beside: { caboraName: string; notaroName: string } };
}
