import { onMounted, readonly, ref } from "vue";
import { useWindowMessage } from "../../../lib/listening.ts";
import { getItem } from "../../../lib/userSetting.ts";

/** Whether own messages are shown on the left, by the person's settings. */
export function useIsLeft() {
  const isLeft = ref(false);
  onMounted(async () => {
    isLeft.value = (await getItem("OperationGeneralSetting"))?.isLeftBubleMode === true;
  });
  useWindowMessage("ipc:isLeftBubleMode", (isOn) => {
    isLeft.value = isOn;
  });
  return readonly(isLeft);
}
