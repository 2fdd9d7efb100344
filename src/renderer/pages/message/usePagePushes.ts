import { appHelper } from "../../lib/appHelper.ts";
import { corpConfig } from "../../lib/corpConfig.ts";
import { usePushes } from "../../lib/listening.ts";
import { isAdminMsg } from "../../lib/message/kinds.ts";
import { t } from "../../lib/translator.ts";
import { useContact } from "../../store/modules/Contact.ts";

/** Handles the effects of pushes that do not concern lists, which the store updates. */
export function usePagePushes(): void {
  usePushes(({ eventName, eventData }) => {
    if (eventName === "message/receiveEnd" && eventData.messages.some(isAdminMsg)) readSettingsAgain();
    if (eventName === "message/messageFileShouldDownload") askForDownload();
  });
}

/** A message of the administration may mean that settings have changed. */
async function readSettingsAgain(): Promise<void> {
  await corpConfig.updateCorpConfig();
  await useContact().getNameRules();
}

function askForDownload(): void {
  const message = t("需要下载该文件后才能执行转发、收藏、转存操作");
  appHelper.getContext().$dialog.show({ title: t("提示"), message, showClose: true, buttons: [t("确定")] });
}
