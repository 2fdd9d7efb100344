import { useWindowNews } from "./listening.ts";
import { getItem, setItem } from "./userSetting.ts";
import { windowManager } from "./windowManager.ts";

/** The key under which a new window finds the word. An open window gets it as a message. */
const KEPT = "history:message_key";

export async function openHistoryWith(keyword: string): Promise<void> {
  if (keyword) await setItem(KEPT, keyword, true);
  await windowManager.showHistoryWin(keyword);
}

/** For the message manager. Each word is passed on once. */
export function useHistoryKeyword(hear: (keyword: string) => void): void {
  function take(keyword: string | undefined): void {
    if (!keyword) return;
    setItem(KEPT, "");
    hear(keyword);
  }

  getItem(KEPT, true).then(take);
  useWindowNews("history", take);
}
