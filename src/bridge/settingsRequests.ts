import type { SettingsDocument } from "./settings.ts";

/**
 * Changes of the settings document. The host holds the one live document and applies each change to it
 * in the order of arrival, so two windows never overwrite each other.
 */
export interface SettingsRequests {
  /** Reads the document; with `reload` again from the store, after every change still on its way there. */
  read_user_setting: { args: [reload?: boolean]; answer: SettingsDocument };
  change_user_setting: { args: [change: SettingsChange]; answer: void };
}

export type SettingsChange =
  /** A key of the document itself. */
  | { of: "installation"; key: string; value: unknown }
  | { of: "installation"; key: string; remove: true }
  /** An item of the person who signed in last. */
  | { of: "user"; key: string; value: unknown }
  | { of: "user"; key: string; remove: true }
  /** The whole personal object. */
  | { of: "user"; value: Record<string, unknown> }
  | { of: "user"; remove: true };
