import { reactive, ref } from "vue";
import type { NativeResult } from "../../../bridge/native.ts";
import { toast } from "../../lib/appHelper.ts";
import { reasonOf } from "../../lib/reasonOf.ts";

/** A check box that shows each click at once. What is stored shows again when the last click is refused. */
export function useStoredBox(store: (on: boolean) => Promise<NativeResult>) {
  const isOn = ref(false);
  let stored = false;
  let underWay = 0;

  function settle(on: boolean): void {
    stored = on;
    if (underWay === 0) isOn.value = stored;
  }

  /** Answers whether the change was stored. */
  async function set(on: boolean): Promise<boolean> {
    isOn.value = on;
    underWay++;
    const answer = await store(on);
    underWay--;
    settle(answer.code === 0 ? on : stored);
    if (answer.code !== 0) toast(reasonOf(answer));
    return answer.code === 0;
  }

  return reactive({ isOn, set, /** For a value that was read. */ settle });
}
