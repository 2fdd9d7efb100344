export interface UtilsCommands {
  "utils/abortTask": { args: { taskId: number | string }; data: void };
  /** For the host, which lets pages use the person's downloads and the files of their messages. */
  "utils/lookUpPath": { args: { path: string }; data: { downloadFolder: string; isOfMessage: boolean } };
  /** Puts the address that people elsewhere reach in the place of the organisation's inner one. */
  "utils/replaceAdminIpOrDomainForExternal": { args: { url: string }; data: void; beside: { url: string } };
}
