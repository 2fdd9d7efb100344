export interface ApplicationCommands {
  "application/monitorApplicationProcess": { args: { applicationProcessID: number }; data: void };
  "application/releaseLibrary": { args: void; data: void };
  /** The program ends on this answer: it comes when everything is stored. */
  "application/terminate": { args: void; data: void };
}
