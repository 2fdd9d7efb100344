import { ref } from "vue";
import type { GeneralSetting } from "../../../bridge/settings.ts";
import { toast } from "../../lib/appHelper.ts";
import { type GeneralChange, updateFileDownLoadSetting, updateSettingGenery } from "../../lib/fileSetting.ts";
import { t } from "../../lib/translator.ts";

/** The person's general settings. What is refused goes back to what is stored. */
export function useGeneralSetting() {
  const setting = ref<GeneralSetting>();

  async function load(): Promise<void> {
    setting.value = (await updateFileDownLoadSetting()) ?? setting.value;
  }

  /** Whether it is stored. */
  async function change<Key extends keyof GeneralSetting>(
    operation: GeneralChange,
    key: Key,
    value: GeneralSetting[Key],
    inEngine = value,
  ): Promise<boolean> {
    const shown = setting.value;
    if (!shown || shown[key] === value) return true;
    const before = shown[key];
    shown[key] = value;
    if (await updateSettingGenery(operation, key, inEngine)) return true;
    if (shown[key] === value) shown[key] = before;
    toast(t("操作失败"));
    return false;
  }

  return { setting, load, change };
}

export type General = ReturnType<typeof useGeneralSetting>;
