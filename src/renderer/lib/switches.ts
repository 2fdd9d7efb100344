import { type CorpConfigKey, FeatureSwitchKey } from "../../common/codes/organisation.ts";
import { MOST_IN_GROUP } from "../../common/limits.ts";
import { type CorpConfigValue, corpConfig } from "./corpConfig.ts";

/** A setting of the organisation, from the main window's cache. */
export function getSwitch<Key extends CorpConfigKey>(key: Key): Promise<CorpConfigValue<Key>> {
  return corpConfig.get(key);
}

/** Reads the setting again from the engine, if this is the main window. */
export async function forceGetSwitch<Key extends CorpConfigKey>(key: Key): Promise<CorpConfigValue<Key>> {
  await corpConfig.updateCorpConfig(key);
  return corpConfig.get(key);
}

/** How many members a group can have. */
export async function getChatMaxCount(): Promise<number> {
  return (await getSwitch(FeatureSwitchKey.supportMaxChatCount)) ? MOST_IN_GROUP.large : MOST_IN_GROUP.inside;
}
