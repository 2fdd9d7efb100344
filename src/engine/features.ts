import type { FeaturesCommands } from "../bridge/commands/features.ts";
import { Refusal } from "./answers.ts";
import type { Handlers } from "./context.ts";

export const features: Handlers<FeaturesCommands> = {
  "features/getValue": ({ key }, { installation }) => {
    const stored = installation.row<{ value: string }>`SELECT value FROM key_values WHERE key = ${key}`;
    return { value: stored?.value ?? "" };
  },

  "features/setValue": ({ key, value }, { installation }) => {
    if (value === '""') installation.run`DELETE FROM key_values WHERE key = ${key}`;
    else installation.run`INSERT OR REPLACE INTO key_values VALUES (${key}, ${value})`;
  },

  "features/switch": ({ key }, { organisation }) => {
    const stored = organisation.row<{ value: string }>`SELECT value FROM switches WHERE key = ${key}`;
    if (!stored) throw new Refusal(1);
    return { data: JSON.parse(stored.value) };
  },
};
