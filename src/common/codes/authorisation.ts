import type { ValueOf } from "../valueOf.ts";

/** Purposes of an authorisation. */
export const AUTH_TYPE = {
  voip: "voip",
  remote: "remote",
  meeting: "meeting",
  external: "external",
  remoteAssist: "remoteAssist",
  live: "live",
  cloud: "cloud",
} as const;
export type AuthType = ValueOf<typeof AUTH_TYPE>;
