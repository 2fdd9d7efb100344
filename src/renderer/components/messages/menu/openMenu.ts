import type { MenuItem } from "../../../../bridge/menu.ts";
import { MessageSource } from "../../../../common/codes/message.ts";
import { FeatureSwitchKey } from "../../../../common/codes/organisation.ts";
import { showMenu } from "../../../lib/contextMenu.ts";
import { isFileExist } from "../../../lib/files.ts";
import { previewFileOnline } from "../../../lib/links/addresses.ts";
import { getMessageFileLocalPath } from "../../../lib/message/files.ts";
import { needShowDownloadProgress } from "../../../lib/message/transferTasks.ts";
import { getSwitch } from "../../../lib/switches.ts";
import { t } from "../../../lib/translator.ts";
import {
  cancelTransfer,
  copyMsgFile,
  downloadMsg,
  openMsg,
  saveMsgAs,
  showMsgInFolder,
} from "../../../store/fileActions.ts";
import { forwardMessages } from "../../../store/forwarding.ts";
import { useMessage } from "../../../store/modules/Message.ts";
import type { Shown } from "../../../store/modules/message/downloading.ts";
import { hideVoiceText, showVoiceText, voiceTextOf } from "../../../store/voiceTexts.ts";
import { type MessageAction, messageMenu, type Scene } from "./messageMenu.ts";

const LABELS: Record<Exclude<MessageAction, "line">, () => string> = {
  open: () => t("打开"),
  download: () => t("下载"),
  cancel: () => t("取消下载"),
  preview: () => t("预览"),
  copy: () => t("复制"),
  forward: () => t("转发"),
  fileSaveAs: () => t("另存为..."),
  openInForder: () => t("打开文件夹"),
  translate: () => t("转文字"),
  unTranslate: () => t("收起文字"),
};

/** Does to a message what somebody has chosen. */
const PERFORM: Record<Exclude<MessageAction, "line">, (shown: Shown) => unknown> = {
  open: openMsg,
  download: downloadMsg,
  cancel: (shown) => cancelTransfer(shown, "download"),
  preview: ({ message }) => previewFileOnline(message),
  copy: copyMsgFile,
  forward: ({ message }) => forwardMessages([message], "oneByOne"),
  fileSaveAs: saveMsgAs,
  openInForder: showMsgInFolder,
  translate: ({ message }) => showVoiceText(message),
  unTranslate: ({ message }) => hideVoiceText(message),
};

/** Shows the menu of a message, if it has one: at the pointer, or at the card when a key has asked for it. */
export function openMessageMenu(event: MouseEvent, shown: Shown, scene: Scene): void {
  if (event.defaultPrevented || messageMenu(shown.message, scene).length === 0) return;
  event.preventDefault();
  const isByKey = event.button !== 2;
  const { left, bottom } = (event.currentTarget as Element).getBoundingClientRect();
  show(shown, scene, isByKey ? { x: Math.round(left), y: Math.round(bottom) } : {});
}

async function show(shown: Shown, scene: Scene, place: { x?: number; y?: number }): Promise<void> {
  const { message, source = MessageSource.main } = shown;
  const task = useMessage().findInFileMsgRetreatmentQueue(message);
  const [isOnDisk, isCheckOn, hasVoiceTexts, isEncrypted] = await Promise.all([
    isFileExist(getMessageFileLocalPath(message)),
    getSwitch(FeatureSwitchKey.isOpenFileCheck),
    getSwitch(FeatureSwitchKey.translateVoiceMenu),
    getSwitch(FeatureSwitchKey.partyencryption3rd),
  ]);
  const isLoading = task?.type === "download" && needShowDownloadProgress(source, message, task);
  const entries = messageMenu(message, scene, {
    ...{ isOnDisk, isLoading, isCheckOn: isCheckOn === true },
    lacksVoiceTexts: !hasVoiceTexts || isEncrypted === true,
    hasTranslated: voiceTextOf(message) !== undefined,
  });
  const items = entries.map(
    ({ action, isEnabled }): MenuItem<() => void> =>
      action === "line"
        ? { type: "separator" }
        : { label: LABELS[action](), enabled: isEnabled, click: () => void PERFORM[action](shown) },
  );
  await showMenu(items, place);
}
