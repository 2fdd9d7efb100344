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

/** What somebody was invited to who has not allowed it yet. */
export const CloudService = { meeting: 1, call: 2, outsideContact: 3, remoteAssistance: 4 } as const;
export type CloudService = ValueOf<typeof CloudService>;
