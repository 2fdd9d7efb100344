import { onScopeDispose } from "vue";
import { ipcSend } from "../../../../bridge/pageHelpers.ts";
import { toggleHistoryBar } from "../../../components/openChat/historyBar.ts";
import { Event } from "../../../lib/event.ts";
import { isForInputMethod } from "../../../lib/keyboard.ts";
import { explainRefusal } from "../../../lib/reasonOf.ts";
import { topDialog } from "../../../lib/topLayer.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import { openFirst, openLast, openNextUnread } from "../../../store/switching/steps.ts";

const toggleHistory = () => toggleHistoryBar({ takesKeys: true });
const focusSearch = () => Event.$emit("focusSearch");

const ACTIONS: Record<string, () => void> = {
  "Alt+KeyS": focusSearch,
  "Meta+Alt+ArrowUp": () => openNextUnread(-1),
  "Meta+Alt+ArrowDown": () => openNextUnread(1),
  "Alt+Home": openFirst,
  "Alt+End": openLast,
  "Alt+KeyH": toggleHistory,
  "Alt+KeyD": removeOpenConversation,
  "Alt+KeyC": () => ipcSend("hideMainWindow"),
};

/** Shortcuts of the page, wherever the focus is. */
export function useKeys(isInFront: () => boolean): void {
  function pressed(event: KeyboardEvent): void {
    const { ctrlKey, metaKey, altKey, shiftKey, code, key, repeat } = event;
    if (shiftKey || isForInputMethod(event)) return;
    const keys = [ctrlKey && "Ctrl", metaKey && "Meta", altKey && "Alt", code.startsWith("Key") ? code : key];
    const action = ACTIONS[keys.filter(Boolean).join("+")];
    if (!action || !isInFront() || topDialog()) return;
    event.preventDefault();
    event.stopPropagation();
    // A held key must not open and close the bar again and again.
    if (!repeat || action !== toggleHistory) action();
  }
  addEventListener("keydown", pressed, { capture: true });
  onScopeDispose(() => removeEventListener("keydown", pressed, { capture: true }));
}

async function removeOpenConversation(): Promise<void> {
  const store = useMessage();
  const id = store.currentConversationId;
  if (id) await explainRefusal(store.removeConversation(id));
}
