import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";

/** Text about a damaged file that all clients share. No client may replace it, so the person has to. */
export function damagedText(file: string): string {
  const { appName } = customizationConfig[i18n.locale];
  return i18n.t("{a}已损坏。请在退出{b}后用备份替换该文件；没有备份时将其移走，下次启动会新建一个", {
    a: file,
    b: appName,
  });
}
