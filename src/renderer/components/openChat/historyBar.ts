import { reactive } from "vue";

/** Whether past messages stand beside the open chat, in the place of its members. */
export const historyBar = reactive({ isOpen: false, isHeldBack: false });

export function toggleHistoryBar(): void {
  if (!historyBar.isHeldBack) historyBar.isOpen = !historyBar.isOpen;
}
