import { reactive } from "vue";

/** Whether past messages stand beside the open chat, in the place of its members. */
export const historyBar = reactive({ isOpen: false, isHeldBack: false, takesKeys: false });

/** Whoever opens it by a key searches by keys. Whoever clicks may only want to read, and write on. */
export function toggleHistoryBar({ takesKeys = false } = {}): void {
  if (historyBar.isHeldBack) return;
  historyBar.isOpen = !historyBar.isOpen;
  historyBar.takesKeys = takesKeys;
}
