import { request } from "../../bridge/ipcBridge.ts";
import { FeatureSwitchKey } from "../../common/codes/organisation.ts";

/** Read receipts are asked for by a command of their own. */
type Switch = Exclude<FeatureSwitchKey, "isReadReceiptMode">;

/** What the organisation has set: yes or no for most switches. One that the engine refuses is off. */
export async function getSwitch(key: Switch): Promise<boolean | number | string> {
  const { code, data } = await request("features/switch", { key });
  return code === 0 && data.data;
}

/** How many members a group can have. */
export async function getChatMaxCount(): Promise<number> {
  return (await getSwitch(FeatureSwitchKey.supportMaxChatCount)) ? 5000 : 2000;
}
