export interface FeaturesCommands {
  /** An absent key reads as the empty text. */
  "features/getValue": { args: { key: string }; data: { value: string } };
  /** `value` is JSON text; the JSON text of the empty text removes the key. */
  "features/setValue": { args: { key: string; value: string }; data: void };
  "features/switch": { args: { key: string }; data: { data: boolean | number | string } };
}
