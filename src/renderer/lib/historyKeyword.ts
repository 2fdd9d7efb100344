import { useWindowNews } from "./listening.ts";
import { getItem, setItem } from "./userSetting.ts";
import { windowManager } from "./windowManager.ts";

/** Brings the word into a new window. An open one hears it as a message. */
const KEPT = "history:message_key";

export async function openHistoryWith(keyword: string): Promise<void> {
  if (keyword) await setItem(KEPT, keyword, true);
  await windowManager.showHistoryWin(keyword);
}

/** For the message manager. Each word is heard once. */
export function useHistoryKeyword(hear: (keyword: string) => void): void {
  function take(keyword: string | undefined): void {
    if (!keyword) return;
    setItem(KEPT, "");
    hear(keyword);
  }

  getItem(KEPT, true).then(take);
  useWindowNews("history", take);
}
