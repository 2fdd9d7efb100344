/*
 * Packs the client's logs into a file and hands that file on to chats or to a folder. A caller
 * first awaits `pack` for the path and then gives it to one of the three `to...` functions. They
 * share one line of text, `tip`, which reports progress and results and may clear itself after a
 * while.
 */
import { ref } from "vue";
import type { ConversationId } from "../../../bridge/ids.ts";
import { ipcGetCurrentWinId, ipcInvoke, ipcSend } from "../../../bridge/pageHelpers.ts";
import type { ChatTarget } from "../../../bridge/relayedMessages.ts";
import { manifest } from "../../../common/manifest.ts";
import { ask } from "../../lib/appHelper.ts";
import { isExternalConv } from "../../lib/conversation/rules.ts";
import { ipcWriteLog } from "../../lib/log.ts";
import { getFileFilters } from "../../lib/message/fileTexts.ts";
import { t } from "../../lib/translator.ts";
import { chooseChats } from "../../store/chatChoice.ts";

const FILE_ASSISTANT = "FILEASSIST" as ConversationId;
const FAILED_FOR_MS = 3000;
const DONE_FOR_MS = 2000;

/** Sends the client's logs to colleagues or to the person's own files, or saves them in a folder. */
export function useLogs() {
  const tip = ref("");
  const isPacking = ref(false);
  let hiding: ReturnType<typeof setTimeout> | undefined;

  // Without `forMs` the text stays until the next call. The old timer is stopped first, or it
  // would wipe a newer text: a failure shown for 3000 ms and a new attempt after 1000 ms would
  // lose its progress text 2000 ms later.
  function tell(text: string, forMs?: number): void {
    clearTimeout(hiding);
    tip.value = text;
    if (forMs) hiding = setTimeout(() => tell(""), forMs);
  }

  // Gives `undefined` both after a failure and when packing is already under way; in the second
  // case the tip is left alone.
  async function pack(): Promise<string | undefined> {
    if (isPacking.value) return undefined;
    isPacking.value = true;
    tell(t("正在压缩日志，请稍候 ..."));
    try {
      const path = await ipcInvoke("packLogs");
      tell("");
      return path;
    } catch (error) {
      ipcWriteLog(`[about] the logs are not packed: ${error}`);
      tell(t("生成日志失败，请重试"), FAILED_FOR_MS);
      return undefined;
    } finally {
      isPacking.value = false;
    }
  }

  /** The main window sends them, because this one may be closed before they have arrived. */
  async function send(targets: ChatTarget[], path: string): Promise<void> {
    // The window's id is awaited before anything is sent.
    ipcSend("sendLogMessage", targets, path, await ipcGetCurrentWinId());
  }

  async function toColleagues(path: string): Promise<void> {
    const chats = await chooseChats({ title: t("发送给同事"), option: { filterDismissedGroup: true } });
    if (chats.length === 0) return;
    // One external chat stops the whole sending, so the other chosen chats get nothing either.
    if (chats.some(isExternalConv)) {
      await ask({ title: t("提示"), message: t("暂不支持发送日志到外部聊天"), buttons: [t("确定")] });
      return;
    }
    send(
      chats.map(({ conversationId }) => ({ conversationId })),
      path,
    );
  }

  async function toFolder(path: string): Promise<void> {
    // The time is in seconds with the milliseconds as a fraction: 1700000000123 gives
    // `_LOG_1700000000.123.zip`.
    const name = `${manifest.name}_LOG_${Date.now() / 1000}.zip`;
    const { filePath } = await ipcInvoke("show_save_dailog", {
      defaultPath: name,
      filters: getFileFilters(name),
    });
    if (!filePath) return;
    // Both outcomes are turned into a tip here, so a failed copy does not reject `toFolder`.
    await ipcInvoke("copy_file", path, filePath).then(
      () => tell(t("保存成功"), DONE_FOR_MS),
      () => tell(t("保存失败"), FAILED_FOR_MS),
    );
  }

  return {
    tip,
    isPacking,
    pack,
    toColleagues,
    toFileAssistant: (path: string) => send([{ conversationId: FILE_ASSISTANT }], path),
    toFolder,
  };
}
