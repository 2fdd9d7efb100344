import { EXTERNAL_FOLDER } from "../../common/conversationKind.ts";
import { conversation_cache } from "../lib/conversationCache.ts";
import { ACTION, CODE } from "../lib/permission/constant.ts";
import { $permission } from "../lib/permission/permission.ts";
import { useMessage } from "./modules/Message.ts";

/** Where the folder of other companies is open: in the list of chats or in a picker. */
type Place = "chat" | "picker";

/** Enters the folder if the person may. Otherwise the permission check says why not. */
export function enterExternalFolder(place: Place, entered = () => {}): void {
  $permission.checkPermission({ action: ACTION.externalConv }, ({ code }) => {
    if (code !== CODE.success) return;
    const store = useMessage();
    if (store.outerconvs.length === 0) store.fetchOuterConversations();
    store.SET_CURRENT_LEVEL([place, 1]);
    entered();
  });
}

export function leaveExternalFolder(place: Place): void {
  const store = useMessage();
  store.SET_CURRENT_LEVEL([place, 0]);
  store.clearFolderConvRedTips(conversation_cache.getConv(EXTERNAL_FOLDER));
}
