import type { AskedDialog } from "../bridge/dialog.ts";
import type { Notice } from "../bridge/native.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";
import type { Failure } from "../common/trouble.ts";
import { damagedText } from "../fileSystem/damage.ts";
import { showLastWords } from "../shell/desktopDialogs.ts";

/**
 * Tells the person why the client ends. A client that was started from the desktop has no console, so the desktop shows
 * it in a box.
 */
export function tellFailure(failure: Failure, isWatchedByPerson: boolean): void {
  const name = customizationConfig[i18n.locale].appName;
  const advice = adviceOn(failure, name);
  console.error(`${advice}\n${failure.reason}`);
  process.exitCode = 1;
  if (isWatchedByPerson) showLastWords(name, `${advice}\n\n${failure.reason.split("\n")[0]}`);
}

/** What the person can do about it. The advice to start the client again is given only where the cause is unknown. */
function adviceOn({ trouble, path = "" }: Failure, name: string): string {
  if (trouble === "diskFull") return i18n.t("磁盘空间不足，{a}无法启动。请清理磁盘后重试", { a: name });
  if (path && trouble === "damaged") return damagedText(path);
  if (path && trouble === "newer")
    return i18n.t("{a}由更新版本的{b}保存。请安装新版本的{b}后重试", { a: path, b: name });
  if (path && trouble === "missing") {
    return i18n.t("找不到{a}。请确认其所在的磁盘已连接，或将该文件放回原处后重试", { a: path });
  }
  if (path && trouble === "inUse") return i18n.t("{a}正被其他程序使用，请关闭该程序后重试", { a: path });
  if (path && trouble === "unusable") {
    return i18n.t("无法读写{a}。请检查该文件及其所在文件夹的权限；如果该位置被其他内容占用，请将其移走", { a: path });
  }
  return i18n.t("程序无法继续运行，请重新启动{a}", { a: name });
}

/** The notice after a start that the client has made by itself: the person has seen all windows close and open. */
export function restartNotice(): Notice {
  return {
    title: i18n.t("{a}遇到问题，已重新启动", { a: customizationConfig[i18n.locale].appName }),
    text: i18n.t("草稿和未发送的消息都已保留"),
  };
}

/**
 * The dialog after a damaged store was replaced: settings may have changed, and the person may have to sign in again.
 */
export function repairDialog(damagedStore: string): AskedDialog {
  const message = i18n.t(
    "本地数据曾损坏，现已修复。部分设置可能恢复默认，也可能需要重新登录；消息和草稿不受影响。原文件保留为：",
  );
  const buttons = [i18n.t("确定")];
  return { title: i18n.t("提示"), message: `${message}\n${damagedStore}`, buttons, isExpected: true };
}
