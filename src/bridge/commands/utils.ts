/** A server for tests. */
export interface TestEnvironment {
  dockerId: string;
  name: string;
  desc: string;
}

export interface UtilsCommands {
  "utils/getDocker": { args: Record<string, never>; data: { dockerList: TestEnvironment[] } };
  "utils/getCurrentDocker": { args: Record<string, never>; data: { docker: Partial<TestEnvironment> } };
  /** Without one the engine goes back to its own server. */
  "utils/setDocker": { args: Partial<TestEnvironment>; data: void };
  /** Whether the clock of the desktop has 12 or 24 hours. */
  "utils/getTimeformat": { args: void; data: { timeformat: "12h" | "24h" } };
  "utils/abortTask": { args: { taskId: number | string }; data: void };
  /** For the host, which lets pages use the person's downloads and the files of their messages. */
  "utils/lookUpPath": { args: { path: string }; data: { downloadFolder: string; isOfMessage: boolean } };
  /** Puts the address that people elsewhere reach in the place of the organisation's inner one. */
  "utils/replaceAdminIpOrDomainForExternal": { args: { url: string }; data: void; beside: { url: string } };
}
