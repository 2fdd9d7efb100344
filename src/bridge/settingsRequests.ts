import type { SettingsDocument } from "./settings.ts";

/**
 * Changes of the settings document. The host holds the document and applies the changes one after the other, so that
 * windows do not overwrite each other's.
 */
export interface SettingsRequests {
  /**
   * Answers the document. With `reload` it is read from the store again, after all changes that are still being
   * written.
   */
  read_user_setting: { args: [reload?: boolean]; answer: SettingsDocument };
  change_user_setting: { args: [change: SettingsChange]; answer: void };
}

export type SettingsChange =
  /** A value of the installation. */
  | { of: "installation"; key: string; value: unknown }
  | { of: "installation"; key: string; remove: true }
  /** An item of the person who signed in last. */
  | { of: "user"; key: string; value: unknown }
  | { of: "user"; key: string; remove: true }
  /** All items of that person. */
  | { of: "user"; value: Record<string, unknown> }
  | { of: "user"; remove: true };
