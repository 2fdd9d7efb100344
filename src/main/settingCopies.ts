import { toMegabytes } from "../common/downloadSize.ts";
import type { NativeBridge } from "./nativeBridge.ts";
import type { HostSettings } from "./settingsDocument.ts";
import { sharedObject } from "./sharedObject.ts";

/**
 * Keeps copies of settings that the engine stores, so that host and pages can read them without asking it. This is not
 * left to the page that changes a setting, because it may be closed before it gets the answer.
 */
export function keepSettingCopies(
  { onPageCommand }: Pick<NativeBridge, "onPageCommand">,
  { setItem }: Pick<HostSettings, "setItem">,
): void {
  onPageCommand("profile/OperationGeneralSetting", ({ operation }, { code, data }) => {
    if (operation === "get" || code !== 0) return undefined;
    return setItem("OperationGeneralSetting", { ...data, autoDownloadSize: toMegabytes(data.autoDownloadSize) });
  });
  onPageCommand("profile/OperationMessageSetting", (_, { code, data }) => {
    if (code !== 0) return undefined;
    return Promise.all([
      setItem("isShowTips", data.isShowTips),
      setItem("isShowMsgSummary", data.isShowSummary),
      setItem("containExternalImportantContact", data.containExternalImportantContact),
    ]);
  });
  onPageCommand("profile/OperationImportantContacts", (_, { code, data }) => {
    if (code === 0) sharedObject.importantUserIds = data.userIdList;
  });
}
