import { ref } from "vue";
import type { UpdateOutcome } from "../../bridge/hostRequests.ts";
import { ipcInvoke } from "../../bridge/pageHelpers.ts";
import { customizationConfig } from "../../common/customizationConfig.ts";
import { WindowType } from "../../common/windowConfig.ts";
import { agrees, appHelper, ask } from "./appHelper.ts";
import { mayLeave } from "./closing.ts";
import { error } from "./log.ts";
import { i18n, t } from "./translator.ts";

/** "failed": the package could not be checked. */
type Outcome = UpdateOutcome | "failed";

const reasons: Record<Exclude<Outcome, "taken" | "replaced">, () => string> = {
  spoilt: () => t("安装包不完整或已被改动，已将其删除。请重新下载。"),
  unchecked: () => t("组织没有提供此安装包的校验值，无法确认它是否安全，因此没有打开。安装包在已打开的文件夹中。"),
  noInstaller: () => t("系统中没有安装软件包的程序。安装包在已打开的文件夹中，可以自行安装。"),
  refused: () => t("系统的安装程序没有接受安装包。安装包在已打开的文件夹中，可以自行安装。"),
  failed: () => t("网络不可用，请稍后再试"),
};

/** Where an update cannot be installed, people go on with this version, even if the update is required. */
export const tellFailure = () => ipcInvoke("invoke_window_with_type", WindowType.main, "updateHasFailed");

/** Passes a downloaded package to the desktop's installer and ends the client. Failures are shown. */
export function useInstalling() {
  const isInstalling = ref(false);

  /** Answers nothing when the person has cancelled, and "replaced" when a newer version has to be downloaded first. */
  async function install(version: string): Promise<Outcome | undefined> {
    const { appName } = customizationConfig[i18n.locale];
    const message = t("你的{a}正在运行，是否关闭后安装？", { a: appName });
    if (!(await agrees({ message, buttons: [t("取消"), t("立即安装")] }))) return undefined;
    if (!(await mayLeave())) return undefined;

    isInstalling.value = true;
    const outcome = await ipcInvoke("install_update", version).catch((cause): Outcome => {
      error(`[upgrade] ${cause}`);
      return "failed";
    });
    if (outcome === "taken") {
      appHelper.quit();
      return outcome;
    }
    isInstalling.value = false;
    if (outcome === "replaced") return outcome;
    tellFailure(); // at once, because the window may be closed together with the message
    await ask({ type: "warning", title: t("提示"), message: reasons[outcome](), buttons: [t("确定")] });
    return outcome;
  }

  return { isInstalling, install };
}
