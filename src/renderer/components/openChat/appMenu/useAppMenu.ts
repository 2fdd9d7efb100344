import { computed, watch } from "vue";
import type { ConversationId } from "../../../../bridge/ids.ts";
import { getAppIdFromAppConv } from "../../../lib/conversation/rules.ts";
import { usePushes } from "../../../lib/listening.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { useWorkbench } from "../../../store/modules/Workbench.ts";

/** The menu of the application whose conversation is open; empty for other conversations. */
export function useAppMenu(conversationId: () => ConversationId) {
  const store = useMessage();
  const workbench = useWorkbench();
  const appId = computed(() => getAppIdFromAppConv({ conversationId: conversationId() }));
  const menu = computed(() => workbench.corpAppInfoMap[appId.value]?.menu ?? []);

  /** The stored menu is shown at once and then replaced, because applications change their menus at any time. */
  async function renew(): Promise<void> {
    if (!appId.value) return;
    const id = conversationId();
    const app = await workbench.getCorpAppInfo({ appId: appId.value, isForeReload: true });
    if (!app) return;
    store.beforeUpdateConvKvs({ conversationId: id, kvs: { appInfo: { ...app, appId: String(app.appId) } } });
  }
  watch(appId, renew, { immediate: true });
  usePushes(({ eventName }) => {
    if (eventName === "workbench/appChange") renew();
  });

  return { appId, menu };
}
