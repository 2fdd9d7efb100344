import { onScopeDispose, reactive, ref } from "vue";
import type { HotKeyAction, HotKeys } from "../../../bridge/hotKeys.ts";
import { ipcInvoke, ipcSend } from "../../../bridge/pageHelpers.ts";
import type { InstallationSettings } from "../../../bridge/settings.ts";
import { isReservedHotKey, pressedHotKey } from "../../lib/hotKeys.ts";
import { released } from "../../lib/keyboard.ts";
import { t } from "../../lib/translator.ts";
import { getWith, setWith } from "../../lib/userSetting.ts";
import { defaultHotKeys } from "../../lib/windowTool.ts";

const actions = Object.keys(defaultHotKeys) as HotKeyAction[];

type SendKey = InstallationSettings["sendMessageKey"];

/** The keys that work in every program, and the key that sends a message. */
export function useHotKeys() {
  const titles: Record<HotKeyAction, string> = {
    screenShot: t("截屏"),
    openMainWindow: t("打开主面板"),
    focusSearch: t("激活搜索"),
  };
  const rows = reactive(actions.map((editkey) => ({ editkey, title: titles[editkey], hotKey: "", isConflict: false })));
  type Row = (typeof rows)[number];
  /** The row that records the next keys. */
  const recording = ref<Row>();
  const sendKey = ref<SendKey>("1");

  async function load(): Promise<void> {
    sendKey.value = (await getWith("sendMessageKey")) === "2" ? "2" : "1";
    await bind(await storedKeys());
  }

  /** Binds the keys again, because other programs may have taken or released some. */
  async function bind(hotKeys: HotKeys): Promise<void> {
    for (const row of rows) row.hotKey = hotKeys[row.editkey] ?? "";
    const { conflictInfo } = await ipcInvoke("bindUserSettingHotKeys", { hotKeys });
    for (const row of rows) row.isConflict = conflictInfo[row.editkey] === true || isReservedHotKey(row.hotKey);
  }

  /** Starts or ends recording. Meanwhile this window also gets the client's own shortcuts. */
  function record(row?: Row): void {
    if (recording.value === row) return;
    recording.value = row;
    ipcSend("holdHotKeys", row !== undefined);
  }

  function pressed(event: KeyboardEvent): void {
    const row = recording.value;
    if (!row || event.repeat) return;
    if (["Tab", "Escape"].includes(event.key) && !isCommand(event)) {
      record(); // Tab moves the focus, and Escape takes back the click
      return;
    }
    const isCleared = ["Delete", "Backspace"].includes(event.key) && !event.shiftKey && !isCommand(event);
    const keys = isCleared ? "" : pressedHotKey(event);
    if (keys === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    take(row, keys, released(event));
  }

  /**
   * Keys that are taken are shown with a mark, and the old ones stay in use. New ones work as soon as they are released:
   * held keys repeat, and would act already.
   */
  async function take(row: Row, hotKey: string, isReleased: Promise<boolean>): Promise<void> {
    row.hotKey = hotKey;
    row.isConflict = isReservedHotKey(hotKey);
    if (row.isConflict) return;
    const { isOk } = await ipcInvoke("tryBindUserSettingHotKey", { editkey: row.editkey, hotKey });
    row.isConflict = !isOk;
    if (!isOk) return;
    const kept = (await getWith("hotKeys", true)) ?? {};
    await setWith("hotKeys", { ...kept, [row.editkey]: hotKey, [`${row.editkey}_set`]: 1 });
    if (hotKey && (await isReleased) && recording.value === row) record();
  }

  async function setSendKey(key: SendKey): Promise<void> {
    sendKey.value = key;
    ipcSend("changedSendMsgKey", key); // not after storing it: this window may be closed before
    await setWith("sendMessageKey", key);
  }

  async function restore(): Promise<void> {
    record();
    await Promise.all([bind(defaultHotKeys), setSendKey("1"), setWith("hotKeys", { ...defaultHotKeys })]);
  }

  /** Ends recording when the person clicks elsewhere. A click on another row then starts it again. */
  const endRecording = () => record();

  addEventListener("keydown", pressed, { capture: true });
  addEventListener("click", endRecording, { capture: true });
  addEventListener("blur", endRecording);
  onScopeDispose(() => {
    removeEventListener("keydown", pressed, { capture: true });
    removeEventListener("click", endRecording, { capture: true });
    removeEventListener("blur", endRecording);
    record();
  });

  return { rows, recording, sendKey, load, record, setSendKey, restore };
}

const isCommand = ({ ctrlKey, altKey, metaKey }: KeyboardEvent) => ctrlKey || altKey || metaKey;

/** The stored keys without those that the person has removed. */
async function storedKeys(): Promise<HotKeys> {
  const stored = (await getWith("hotKeys", true)) ?? {};
  return Object.fromEntries(
    actions.map((action) => [action, stored[action] || (stored[`${action}_set`] ? "" : defaultHotKeys[action])]),
  );
}
