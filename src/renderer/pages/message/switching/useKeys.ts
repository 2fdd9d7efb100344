import { onScopeDispose } from "vue";
import { ipcSend } from "../../../../bridge/pageHelpers.ts";
import { appHelper } from "../../../lib/appHelper.ts";
import { t } from "../../../lib/translator.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { openFirst, openLast, openNextUnread } from "./steps.ts";

const ACTIONS: Record<string, () => void> = {
  "Meta+Alt+ArrowUp": () => openNextUnread(-1),
  "Meta+Alt+ArrowDown": () => openNextUnread(1),
  "Alt+Home": openFirst,
  "Alt+End": openLast,
  "Alt+KeyD": removeOpenConversation,
  "Alt+KeyC": () => ipcSend("hideMainWindow"),
};

/** The keys of the page, wherever in it the focus is, and also when nothing has it. */
export function useKeys(isInFront: () => boolean): void {
  function pressed(event: KeyboardEvent): void {
    const { ctrlKey, metaKey, altKey, shiftKey, code, key, isComposing } = event;
    if (!altKey || ctrlKey || shiftKey || isComposing) return;
    const action = ACTIONS[`${metaKey ? "Meta+" : ""}Alt+${code.startsWith("Key") ? code : key}`];
    if (!action || !isInFront() || document.querySelector(":modal")) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  }
  addEventListener("keydown", pressed, { capture: true });
  onScopeDispose(() => removeEventListener("keydown", pressed, { capture: true }));
}

async function removeOpenConversation(): Promise<void> {
  const store = useMessage();
  const id = store.currentConversationId;
  if (id && !(await store.removeConversation(id))) appHelper.getContext().$toast({ tips: t("操作失败") });
}
