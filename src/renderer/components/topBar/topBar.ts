import { reactive } from "vue";
import { ipcOn } from "../../../bridge/pageHelpers.ts";
import type { TopBarConfig } from "../../../bridge/windowEvent.ts";
import { WindowType } from "../../../common/windowConfig.ts";

export interface TopBarState extends Required<Omit<TopBarConfig, "showMax" | "showMin" | "showAlwaystop">> {
  theme: "light" | "gray";
  title: string;
  showMinBtn: boolean;
  showMaxBtn: boolean;
  showAlwaystopBtn: boolean;
}

/** The state of the title bar. It only changes by messages of the page, which the host sends back. */
export function createTopBar(address: string, appName: string): TopBarState {
  const state = reactive<TopBarState>({
    theme: "light",
    title: appName,
    showTopBar: true,
    showMinBtn: true,
    showMaxBtn: true,
    showMiniBtn: false,
    showAlwaystopBtn: false,
    blackMode: false,
    selfClose: false,
  });
  if (address.includes("login")) applyType(state, WindowType.login);

  ipcOn("hideTopBar", () => {
    state.showTopBar = false;
  });
  ipcOn("setTopMaxAndMini", () => {
    state.showMinBtn = false;
    state.showMaxBtn = false;
  });
  ipcOn("setTopBarWithType", (type) => applyType(state, type));
  ipcOn("setTopBarWithConfig", (config) => applyConfig(state, config));
  ipcOn("onThemeGray", () => {
    state.theme = "gray";
  });
  ipcOn("updateWinTitle", (title) => {
    state.title = (title ?? "").replace(/\s+/g, " "); // texts written by people may have several lines
  });
  return state;
}

function applyType(state: TopBarState, type: WindowType): void {
  const isPlain = type === WindowType.login || type === WindowType.setting;
  state.showTopBar = type !== WindowType.home && type !== WindowType.capture;
  state.showMinBtn = !isPlain;
  state.showMaxBtn = !isPlain;
  state.selfClose = type === WindowType.browser;
  if (type === WindowType.login) state.title = "";
}

function applyConfig(state: TopBarState, config: TopBarConfig): void {
  const { showTopBar, showMax = true, showMin = true, showAlwaystop = false } = config;
  const { showMiniBtn = false, blackMode = false, selfClose = false } = config;
  Object.assign(state, { showTopBar, showMiniBtn, blackMode, selfClose });
  Object.assign(state, { showMaxBtn: showMax, showMinBtn: showMin, showAlwaystopBtn: showAlwaystop });
}
