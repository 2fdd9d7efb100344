import type { Component } from "vue";
import type { WindowRoute } from "../../common/windowConfig.ts";

export type WindowPages = Partial<Record<WindowRoute, () => Promise<{ default: Component }>>>;

/** What a window from the pool can show. A page is given `params`, the record that its window was asked for with. */
export const windowPages: WindowPages = {
  emotionPicker: () => import("../components/emotionPicker/EmotionPickerWindow.vue"),
  loginSetting: () => import("../pages/login/loginSetting/LoginSettingPage.vue"),
  tipsWin: () => import("../components/tipsWin/TipsWin.vue"),
};
