import { ref } from "vue";
import type { GeneralSetting } from "../../../bridge/settings.ts";
import { toast } from "../../lib/appHelper.ts";
import { type GeneralChange, updateFileDownLoadSetting, updateSettingGenery } from "../../lib/generalSetting.ts";
import { reasonOf } from "../../lib/reasonOf.ts";

/** The person's general settings. If a change is refused, the stored value is shown again. */
export function useGeneralSetting() {
  const setting = ref<GeneralSetting>();
  /** What the engine has, while the next value may be shown already. */
  let known = {} as GeneralSetting;
  let changes = 0;

  /** Values that the person changes during the reading are kept. */
  async function load(): Promise<void> {
    const before = changes;
    const stored = await updateFileDownLoadSetting();
    if (changes !== before) return load();
    if (!stored) return;
    known = stored;
    setting.value = { ...stored };
  }

  /** Answers whether the change was stored. */
  async function change<Key extends keyof GeneralSetting>(
    operation: GeneralChange,
    key: Key,
    value: GeneralSetting[Key],
    inEngine = value,
  ): Promise<boolean> {
    const shown = setting.value;
    if (!shown || shown[key] === value) return true;
    shown[key] = value;
    changes++;
    const answer = await updateSettingGenery(operation, key, inEngine);
    changes++;
    if (answer.code === 0) {
      known[key] = value;
      return true;
    }
    if (shown[key] === value) shown[key] = known[key];
    toast(reasonOf(answer));
    return false;
  }

  return { setting, load, change };
}

export type General = ReturnType<typeof useGeneralSetting>;
