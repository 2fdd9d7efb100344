import { reactive } from "vue";

/** Whether the history is shown beside the open conversation, instead of the members. */
export const historyBar = reactive({ isOpen: false, isHeldBack: false, takesKeys: false });

/** Only a key that opens the history moves the focus to its search. After a click, people may want to go on writing. */
export function toggleHistoryBar({ takesKeys = false } = {}): void {
  if (historyBar.isHeldBack) return;
  historyBar.isOpen = !historyBar.isOpen;
  historyBar.takesKeys = takesKeys;
}
