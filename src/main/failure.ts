import type { Notice } from "../bridge/native.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import { showLastWords } from "../shell/desktopDialogs.ts";

export interface Failure {
  reason: string;
  isDiskFull?: boolean;
}

/** Why the client ends against its person's will. Started from the desktop it has no console that anybody reads. */
export function tellFailure({ reason, isDiskFull }: Failure, isWatchedByPerson: boolean): void {
  const name = customizationConfig[i18n.locale].appName;
  const advice = isDiskFull
    ? i18n.t("磁盘空间不足，{a}无法启动。请清理磁盘后重试", { a: name })
    : i18n.t("程序无法继续运行，请重新启动{a}", { a: name });
  console.error(`${advice}\n${reason}`);
  process.exitCode = 1;
  if (isWatchedByPerson) showLastWords(name, `${advice}\n\n${reason.split("\n")[0]}`);
}

/** For whoever has seen the windows go and come back. */
export function restartNotice(): Notice {
  return {
    title: i18n.t("{a}遇到问题，已重新启动", { a: customizationConfig[i18n.locale].appName }),
    text: i18n.t("草稿和未发送的消息都已保留"),
  };
}
