export interface UtilsCommands {
  "utils/abortTask": { args: { taskId: number | string }; data: void };
  /** Puts the address that people elsewhere reach in the place of the organisation's inner one. */
  "utils/replaceAdminIpOrDomainForExternal": { args: { url: string }; data: void; beside: { url: string } };
}
