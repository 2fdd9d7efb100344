/** A server for testing. */
export interface TestEnvironment {
  dockerId: string;
  name: string;
  desc: string;
}

export interface UtilsCommands {
  "utils/getDocker": { args: Record<string, never>; data: { dockerList: TestEnvironment[] } };
  "utils/getCurrentDocker": { args: Record<string, never>; data: { docker: Partial<TestEnvironment> } };
  /** Without a server the engine returns to its own. */
  "utils/setDocker": { args: Partial<TestEnvironment>; data: void };
  /** Whether the desktop's clock shows 12 or 24 hours. */
  "utils/getTimeformat": { args: void; data: { timeformat: "12h" | "24h" } };
  "utils/abortTask": { args: { taskId: number | string }; data: void };
  /** For the host, which lets pages use only the person's downloads and the files of their messages. */
  "utils/lookUpPath": { args: { path: string }; data: { downloadFolder: string; isOfMessage: boolean } };
  /** Replaces the organisation's inner address by the one that works outside. */
  "utils/replaceAdminIpOrDomainForExternal": { args: { url: string }; data: void; beside: { url: string } };
}
