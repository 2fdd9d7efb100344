export interface ApplicationCommands {
  "application/monitorApplicationProcess": { args: { applicationProcessID: number }; data: void };
  "application/releaseLibrary": { args: void; data: void };
  /** Answers when everything is stored. The program ends after this answer. */
  "application/terminate": { args: void; data: void };
}
