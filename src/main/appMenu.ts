/*
 * Builds the application menu as plain data: translated labels, with either a callback that passes
 * a target to open or a role that names a standard action. The result is a snapshot of the locale
 * and the login state at the time of the call, so it has to be built again when either changes.
 */
import type { AppMenuTarget, MenuItem } from "../bridge/menu.ts";
import { customizationConfig } from "../common/customizationConfig.ts";
import { i18n } from "../common/translator.ts";

/** An item of a menu as the host runs it. */
export type HostMenuItem = MenuItem<() => void>;

/** The program's own menu, whichever page is open, in the language of the client at this moment. */
export function buildAppMenu(loggedIn: boolean, open: (target: AppMenuTarget) => void): HostMenuItem[] {
  // Taken off its object, so t has to work without a receiver.
  const { t } = i18n;
  const a = customizationConfig[i18n.locale].appName;
  // Only the preferences depend on the login. The network settings and the help can be opened
  // without one.
  return [
    {
      label: a,
      submenu: [
        { label: t("关于{a}", { a }), click: () => open("about") },
        { label: t("网络设置"), click: () => open("netSetting") },
        { label: t("偏好设置"), accelerator: "Cmd+,", enabled: loggedIn, click: () => open("setting") },
        { type: "separator" },
        { label: t("隐藏{a}", { a }), role: "hide" },
        { label: t("隐藏其他"), role: "hideothers" },
        { label: t("显示所有"), role: "unhide" },
        { type: "separator" },
        { label: t("退出{a}", { a }), role: "quit" },
      ],
    },
    {
      label: t("编辑"),
      submenu: [
        { label: t("撤销"), role: "undo" },
        { label: t("重做"), role: "redo" },
        { type: "separator" },
        { label: t("剪切"), role: "cut" },
        { label: t("复制"), role: "copy" },
        { label: t("粘贴"), role: "paste" },
        { label: t("删除"), role: "delete", enabled: false },
        { type: "separator" },
        { label: t("全选"), role: "selectAll" },
      ],
    },
    { label: t("帮助"), submenu: [{ label: t("帮助与反馈"), click: () => open("helpAndResponse") }] },
  ];
}
