import { readonly, ref } from "vue";
import type { InstallationSettings } from "../../bridge/settings.ts";
import { getWith } from "./userSetting.ts";

const withControl = ref(false);
/** True: Ctrl+Enter sends, and Enter begins a new line. */
export const sendsWithControl = readonly(withControl);

export function takeSendKey(key: InstallationSettings["sendMessageKey"] | undefined): void {
  withControl.value = key === "2";
}

/** To be awaited before anybody can write: Enter would send what was meant to go on, or the other way round. */
export async function loadSendKey(): Promise<void> {
  takeSendKey(await getWith("sendMessageKey"));
}
