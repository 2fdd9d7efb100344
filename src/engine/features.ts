import type { FeaturesCommands } from "../bridge/commands/features.ts";
import { FeatureSwitchKey } from "../common/codes/organisation.ts";
import { FAILED, Refusal } from "./answers.ts";
import type { Context, Handlers } from "./context.ts";
import { switchValue } from "./data/switches.ts";
import { recall, remember } from "./profile/facts.ts";
import { ownDownloadSettings } from "./profile/settings.ts";
import { updateDownload } from "./setting/updateDownload.ts";

export const features: Handlers<FeaturesCommands> = {
  ...updateDownload,

  "features/getValue": ({ key }, { installation }) => {
    const stored = installation.row<{ value: string }>`SELECT value FROM key_values WHERE key = ${key}`;
    return { value: stored?.value ?? "" };
  },

  "features/setValue": ({ key, value }, { installation }) => {
    if (value === '""') installation.run`DELETE FROM key_values WHERE key = ${key}`;
    else installation.run`INSERT OR REPLACE INTO key_values VALUES (${key}, ${value})`;
  },

  "features/redPointConfig": (order, { installation }) => {
    const shown = recall(installation, "redPoints") ?? [];
    if (order.mode === 1) return { show: shown.includes(order.redPointType) };
    const others = shown.filter((type) => type !== order.redPointType);
    remember(installation, "redPoints", order.show ? [...others, order.redPointType] : others);
    return { show: order.show };
  },

  "features/isOpenWaterMarkingScence": ({ scene }, { organisation }) => {
    const scenes = Number(switchValue(organisation, "watermarkScenes") ?? 0);
    return { result: (scenes & scene) !== 0 };
  },

  "features/switch": ({ key }, context) => {
    const data = ownSwitch(context, key) ?? switchValue(context.organisation, key);
    if (data === undefined) throw new Refusal(FAILED);
    return { data };
  },
};

/** The person's own choice for two switches. The organisation's value is only the default. */
function ownSwitch(context: Context, key: string): boolean | number | undefined {
  if (key === FeatureSwitchKey.isAutoDownload) return ownDownloadSettings(context).isAutoDownload;
  if (key === FeatureSwitchKey.autoDownloadSize) return ownDownloadSettings(context).autoDownloadSize;
  return undefined;
}
