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
